import { makeAutoObservable } from "mobx";
import { KEY_APP_LOCKED } from "../../../base/index.ts";
import { rendererSdk } from "../../../sdk/index.ts";
import { addMainProcessEventListener } from "../../store/eventBus.ts";
import { KEY_ORV_APP_LOCKER, LocalStore } from "../../store/localStore.ts";
import { hideCustomStyle } from "../../store/notes/customStyle.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { leaveSignedOut } from "../signOut.ts";

/** Keeps the list of the users whose lock is on, which can be read before any user's settings are. */
export function setLockListed(userGuid: string, listed: boolean): void {
  const list = LocalStore.get(KEY_ORV_APP_LOCKER) ?? [];
  if (list.includes(userGuid) === listed) return;
  LocalStore.set(KEY_ORV_APP_LOCKER, listed ? [...list, userGuid] : list.filter((guid) => guid !== userGuid));
}

function isReload(): boolean {
  const [navigation] = performance.getEntriesByType("navigation");
  return navigation instanceof PerformanceNavigationTiming && navigation.type === "reload";
}

/**
 * Whether this window is behind the lock screen. All windows lock and unlock together, through a flag in the local
 * storage, which also lets a window that is opened or reloaded know before it draws anything.
 */
class AppLock {
  isLocked = false;
  /** Goes up with each check that locks, so that a password left half typed is cleared. */
  checkCount = 0;

  constructor() {
    makeAutoObservable(this);
  }

  /** Call before the first render: the main process's first check is not repeated. */
  start(): void {
    const { isDesktopApp, isMainWindow } = window.orvApp;
    // The hidden window that an export is made from must not put the lock screen on paper.
    if (!isDesktopApp || new URLSearchParams(location.search).get("page") === "view") return;
    const check = () => logFailure(this.check(), "Failed to check the app lock");
    addMainProcessEventListener("shouldCheckAppLock", check);
    window.addEventListener("storage", ({ key }) => {
      if (key === KEY_APP_LOCKED) logFailure(this.followFlag(), "Failed to follow the app lock");
    });
    if (LocalStore.get(KEY_APP_LOCKED)) this.setLocked(true);
    // The main process asks once the page has loaded, and by then it could show notes.
    else if (isMainWindow && !isReload()) check();
  }

  /** Lifts the lock from every window. For whoever has given the password, or has signed the user out. */
  release(): Promise<void> {
    LocalStore.remove(KEY_APP_LOCKED);
    return this.followFlag();
  }

  private async check(): Promise<void> {
    const listed = LocalStore.get(KEY_ORV_APP_LOCKER);
    if (!listed?.length) return;
    const account = getAppStore().user?.account ?? (await rendererSdk.accountApi.getCurrentAccount());
    if (!account || !listed.includes(account.userGuid)) return;
    LocalStore.set(KEY_APP_LOCKED, true);
    this.setLocked(true);
  }

  private async followFlag(): Promise<void> {
    if (LocalStore.get(KEY_APP_LOCKED)) return this.setLocked(true);
    const account = await rendererSdk.accountApi.getCurrentAccount();
    if (LocalStore.get(KEY_APP_LOCKED)) return;
    if (!account) {
      // The lock was left by signing out, so what is behind it must never show.
      leaveSignedOut(getAppStore());
      if (!window.orvApp.isMainWindow) return;
    }
    this.setLocked(false);
  }

  private setLocked(locked: boolean): void {
    this.isLocked = locked;
    if (locked) this.checkCount++;
    // They could uncover what is behind the lock screen.
    hideCustomStyle(locked);
    const { appLocker } = window.orvApp.utils;
    logFailure(locked ? appLocker.lockApp() : appLocker.unlockApp(), "Failed to report the app lock");
  }
}

export const appLock = new AppLock();
