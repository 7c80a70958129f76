import { makeAutoObservable } from "mobx";
import { type EventMessageEntity, OrvSdkError } from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { didOfflineStateChanged } from "../eventBus.ts";
import { KEY_LOGIN_AGAIN, LocalStore } from "../localStore.ts";
import type { NoticeHandlers, StoreSlice } from "../StoreSlice.ts";

const KEEP_ALIVE_MS = 600_000;

/** The key in `currentSyncStatus` of the full sync as a whole. */
export const WHOLE_SYNC = "";

/** `progress` is 0 to 100; `error` is the notice that reported the failure, which is in its `data.err`. */
export interface SyncStatus {
  progress?: number;
  error?: EventMessageEntity;
}

interface SingleKbSyncStatus extends SyncStatus {
  kbGuid: string;
  done?: boolean;
}

function endStatus(notice: EventMessageEntity): SyncStatus {
  return notice.data.err ? { error: notice } : { progress: 100 };
}

/** The note's guid, or the title of what belongs to no note. */
function refusalKey({ data }: EventMessageEntity): string {
  return data.docGuid ?? data.title ?? "";
}

/** What the sync worker is doing, as its notices tell, and the timer that keeps it synchronising. */
export class SyncSlice implements StoreSlice {
  /** End of the last full sync without an error, in ms since 1970; 0 means never. */
  lastSync = 0;
  isSyncingAll = false;
  currentSyncingKbGuid: string | null = null;
  /** The full sync under `WHOLE_SYNC`, and each knowledge base that it has finished under its guid. */
  readonly currentSyncStatus = new Map<string, SyncStatus>();
  /** What could not be sent, by `refusalKey`. Each sync tries again, and until it has, its notice stands. */
  readonly refusals = new Map<string, EventMessageEntity>();
  /** The running or last sync of a single knowledge base. */
  currentSyncingSingleKbStatus: SingleKbSyncStatus | null = null;
  /** Note bodies are being downloaded for offline reading. */
  isOfflineData = false;

  private keepAliveTimer: ReturnType<typeof setInterval> | undefined;
  /** Of earlier syncs, by the running one that may repeat them: the full one or, beside it, that of a knowledge base. */
  private readonly oldRefusals = new Map<string, EventMessageEntity[]>();

  constructor(private readonly store: AppStore) {
    const plain = { keepAliveTimer: false, oldRefusals: false } as const;
    makeAutoObservable<this, keyof typeof plain>(this, plain, { autoBind: true });
  }

  isSyncingSingleKb(): boolean {
    return !!this.currentSyncingSingleKbStatus && !this.currentSyncingSingleKbStatus.done;
  }

  isSyncing(): boolean {
    return this.isSyncingAll || this.isSyncingSingleKb();
  }

  /** Asks for a full sync, unless one is running. That of a single knowledge base doesn't take its place. */
  request(): void {
    if (!this.isSyncingAll) this.store.user?.sync();
  }

  setSyncing(syncing: boolean, kbGuid: string | null): void {
    this.isSyncingAll = syncing;
    this.currentSyncingKbGuid = kbGuid;
  }

  setLastSync(time: number): void {
    this.lastSync = time;
  }

  startKeepAliveTimer(): void {
    this.stopKeepAliveTimer();
    this.keepAliveTimer = setInterval(() => this.store.user?.sync(), KEEP_ALIVE_MS);
    // After a long time without a network, the worker's own tries are minutes apart.
    window.addEventListener("online", this.request);
  }

  stopKeepAliveTimer(): void {
    clearInterval(this.keepAliveTimer);
    window.removeEventListener("online", this.request);
  }

  resetUser(): void {
    this.clear();
    this.currentSyncStatus.clear();
    this.refusals.clear();
    this.isOfflineData = false;
  }

  userBound(): void {
    this.startKeepAliveTimer();
  }

  clear(): void {
    this.setSyncing(false, null);
    this.currentSyncingSingleKbStatus = null;
  }

  userNotices(): NoticeHandlers {
    return {
      syncStart: () => {
        this.setSyncing(true, null);
        this.currentSyncStatus.clear();
        this.oldRefusals.set(WHOLE_SYNC, [...this.refusals.values()]);
        this.currentSyncingSingleKbStatus = null;
      },
      syncError: (notice) => {
        this.refusals.set(refusalKey(notice), notice);
      },
      // The account fills the first half of the progress, the personal knowledge base the second.
      syncProgress: ({ data: { progress } }) => {
        if (progress !== undefined) this.currentSyncStatus.set(WHOLE_SYNC, { progress: progress / 2 });
      },
      syncKbStart: ({ data: { kbGuid } }) => {
        if (kbGuid) this.setSyncing(true, kbGuid);
      },
      syncKbProgress: ({ data: { kbGuid, progress } }) => {
        if (kbGuid !== this.store.personalKbGuid || progress === undefined) return;
        this.currentSyncStatus.set(WHOLE_SYNC, { progress: 50 + progress / 2 });
      },
      syncKbEnd: (notice) => {
        if (notice.data.kbGuid) this.currentSyncStatus.set(notice.data.kbGuid, endStatus(notice));
      },
      syncEnd: this.endSync,
      syncOneKbStart: ({ data: { kbGuid } }) => {
        if (!kbGuid) return;
        this.currentSyncingSingleKbStatus = { kbGuid };
        this.oldRefusals.set(
          kbGuid,
          [...this.refusals.values()].filter(({ data }) => data.kbGuid === kbGuid),
        );
      },
      syncOneKbProgress: ({ data: { kbGuid, progress } }) => {
        if (kbGuid && progress !== undefined) this.currentSyncingSingleKbStatus = { kbGuid, progress };
      },
      syncOneKbEnd: (notice) => {
        const { kbGuid, progress } = notice.data;
        if (!kbGuid) return;
        this.currentSyncingSingleKbStatus = { kbGuid, progress, ...endStatus(notice), done: true };
        if (!notice.data.err) this.forgetOldRefusals(kbGuid);
      },
      offlineStart: () => this.setOfflineData(true),
      offlineUpdate: ({ data }) => this.setOfflineData(true, data),
      offlineEnd: () => this.setOfflineData(false),
    };
  }

  private async endSync(notice: EventMessageEntity): Promise<void> {
    const { err } = notice.data;
    this.currentSyncStatus.set(WHOLE_SYNC, endStatus(notice));
    this.setSyncing(false, null);
    if (!err) {
      this.lastSync = Date.now();
      this.forgetOldRefusals(WHOLE_SYNC);
    }
    const { user } = this.store;
    if (err?.code !== OrvSdkError.ServerCode.Password || !user) return;
    // A sign-out ends the session under a running sync. To start over then would wipe the login form while it is used.
    if (this.store.isSignedOut) return;
    // The password was changed elsewhere: the main window starts over at the login page, and the others end.
    const { isDesktopApp, isMainWindow, windowManager } = window.orvApp;
    if (isDesktopApp && !isMainWindow) return windowManager.closeWindow();
    await windowManager.endOtherWindows(true);
    LocalStore.set(KEY_LOGIN_AGAIN, user.account.userGuid);
    await this.store.logout();
    this.store.clear();
    location.assign("/index.html");
  }

  /** What a sync without a failure has not refused again was sent, or is gone. */
  private forgetOldRefusals(sync: string): void {
    for (const notice of this.oldRefusals.get(sync) ?? []) {
      const key = refusalKey(notice);
      const isTried = !this.currentSyncStatus.get(notice.data.kbGuid ?? "")?.error;
      if (isTried && this.refusals.get(key) === notice) this.refusals.delete(key);
    }
  }

  private setOfflineData(active: boolean, progress?: EventMessageEntity["data"]): void {
    if (!this.store.user) return;
    this.isOfflineData = active;
    didOfflineStateChanged(active, progress);
  }
}
