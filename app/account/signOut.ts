import type { AppStore } from "../store/AppStore.ts";
import { didUserLogout } from "../store/eventBus.ts";
import { KEY_SIGNED_IN, KEY_SIGNED_OUT, LocalStore } from "../store/localStore.ts";
import { currentRoute, pushRoute } from "../store/route.ts";
import { sendUnsent } from "./sendUnsent.ts";

/** Of a server that doesn't answer. */
const PATIENCE_MS = 5000;

/**
 * Signs the user out and leaves for the login page, with or without a network. The user's other windows end first.
 *
 * @param isCertain The account or its session is gone. Otherwise a running upload or an edited picture calls it off.
 */
export async function signOut(store: AppStore, isCertain = false): Promise<void> {
  if (!(await window.orvApp.windowManager.endOtherWindows(isCertain))) return;
  const answer = (await window.pageEnding?.mayEnd()) ?? "yes";
  if (answer !== "yes" && !isCertain) return;
  const userGuid = store.user?.account.userGuid ?? "";
  const end = Date.now() + PATIENCE_MS;
  if (!isCertain) await sendUnsent(store, PATIENCE_MS);
  // The user may have asked again meanwhile.
  if (!store.user || store.isSignedOut) return;
  await store.logout(Math.max(0, end - Date.now()));
  store.clear();
  LocalStore.set(KEY_SIGNED_OUT, { userGuid, time: Date.now() });
  didUserLogout();
}

/** What a window does whose user was signed out in another one, or replaced there. */
export function leaveSignedOut(store: AppStore): void {
  const { isDesktopApp, isMainWindow, windowManager } = window.orvApp;
  if (isDesktopApp && !isMainWindow) return windowManager.closeWindow();
  store.sync.stopKeepAliveTimer();
  store.clear();
  pushRoute("/login");
}

/** A browser's tabs are windows that nobody can end for the user. Only one user at a time is signed in there. */
export function followSignOuts(store: AppStore): void {
  window.addEventListener("storage", ({ key }) => {
    // As the main window, a tab without the user would send nothing of what closed ones have left. A note's never is that.
    if (key === KEY_SIGNED_IN && currentRoute() === "/login" && !store.isPage) return location.assign("/index.html");
    const userGuid = store.user?.account.userGuid;
    if (!userGuid) return;
    const isSignedOut = key === KEY_SIGNED_OUT && LocalStore.get(key)?.userGuid === userGuid;
    const isReplaced = key === KEY_SIGNED_IN && LocalStore.get(key)?.userGuid !== userGuid;
    if (isSignedOut || isReplaced) leaveSignedOut(store);
  });
}
