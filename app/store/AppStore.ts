import { action, isObservableObject, makeAutoObservable, makeObservable, observableRef, runInAction } from "mobx";
import { Logger, Owner } from "../../base/index.ts";
import { type KbEntity, type KbServices, OrvSdkError, rendererSdk, type UserServices } from "../../sdk/index.ts";
import type { BizEntry, KbList } from "./KbList.ts";
import { formatText } from "../texts/intl.ts";
import { logFailure } from "../uikit/notices/logFailure.ts";
import { toast } from "../uikit/notices/toast.ts";
import { loadCustomData } from "./notes/customStyle.ts";
import { OfflineDocs } from "./notes/OfflineDocs.ts";
import { readKbList } from "./readKbList.ts";
import { UserSettings } from "./settings/UserSettings.ts";
import { CategorySlice } from "./slices/CategorySlice.ts";
import { DisplaySlice } from "./slices/DisplaySlice.ts";
import { FavoritesSlice } from "./slices/FavoritesSlice.ts";
import { MessagesSlice } from "./slices/MessagesSlice.ts";
import { NoteListSlice } from "./slices/NoteListSlice.ts";
import { NoteViewsSlice } from "./slices/NoteViewsSlice.ts";
import { SyncSlice } from "./slices/SyncSlice.ts";
import { TabsSlice } from "./slices/TabsSlice.ts";
import { TemplatesSlice } from "./slices/TemplatesSlice.ts";
import { TreesSlice } from "./slices/TreesSlice.ts";
import type { NoticeHandlers, StoreSlice } from "./StoreSlice.ts";

/** A member of a team, as the server describes them. */
type BizUser = Awaited<ReturnType<UserServices["bizApi"]["getBizMembers"]>>[number];

export type PaneCount = 1 | 2 | 3;

function subscribe(client: UserServices["messageClient"], tables: (NoticeHandlers | undefined)[]): Owner {
  const subscriptions = new Owner();
  for (const [name, handler] of tables.flatMap((table) => Object.entries(table ?? {}))) {
    subscriptions.own(client.on(name, action(handler)));
  }
  return subscriptions;
}

/**
 * The state of one window. The store itself binds the user and the current knowledge base; everything else lives in
 * its slices. Views read members and change them only through actions. Entities are observed as whole values: where
 * a change must show, the record is replaced.
 */
export class AppStore {
  /** Its `account` is replaced in place when the worker has renewed it. */
  user: UserServices | null = null;
  personalKbGuid: string | null = null;
  userSettings: UserSettings | null = null;
  /** True while `setCurrentUser` runs. */
  loading = false;
  /** True from the start of `logout` until the next user is bound. */
  isSignedOut = false;
  /** Its `kb` is replaced in place when the worker has changed it. */
  kb: KbServices | null = null;
  /** True while `setCurrentKb` runs. */
  initializingKb = false;
  kbs: KbList | null = null;
  /** The groups of each team, as the screens of team administration last read them. */
  readonly bizKbs = new Map<string, KbEntity[]>();
  currentBizUsers: BizUser[] = [];
  /** Certificate passwords by knowledge base. In memory only: never store, log or send them. */
  readonly certPasswordMap = new Map<string, string>();
  /** The window shows a single note. */
  isPage = false;
  paneCount: PaneCount = 3;
  /** A view that needs the pane hotkeys for itself sets this false while it is shown. */
  canToggleFullScreenByHotKeys = true;

  readonly sync = new SyncSlice(this);
  readonly display = new DisplaySlice(this);
  readonly category = new CategorySlice(this);
  readonly trees = new TreesSlice(this);
  readonly noteList = new NoteListSlice(this);
  readonly favoriteList = new FavoritesSlice(this);
  readonly messageList = new MessagesSlice(this);
  readonly templates = new TemplatesSlice(this);
  readonly tabs = new TabsSlice(this);
  readonly noteViews = new NoteViewsSlice(this);

  private readonly slices: StoreSlice[] = [
    // The order in which they hear of a notice or of a new user.
    this.sync,
    this.display,
    this.noteList,
    this.category,
    this.trees,
    this.favoriteList,
    this.messageList,
    this.templates,
    this.tabs,
    this.noteViews,
  ];
  private userSubscriptions = new Owner();
  private kbSubscriptions = new Owner();

  constructor() {
    makeAutoObservable<this, "slices" | "userSubscriptions" | "kbSubscriptions">(
      this,
      { user: observableRef, kb: observableRef, slices: false, userSubscriptions: false, kbSubscriptions: false },
      { autoBind: true },
    );
  }

  get isPersonalKb(): boolean {
    return this.checkPersonalKb(this.kb?.kb);
  }

  /** The team of the current knowledge base. */
  get currentBiz(): BizEntry | undefined {
    const bizGuid = this.kb?.kb.bizGuid;
    return bizGuid ? this.kbs?.bizMap.get(bizGuid) : undefined;
  }

  checkPersonalKb(kb: KbEntity | null | undefined): boolean {
    return !!kb && kb.kbGuid === this.user?.account.kbGuid;
  }

  /** @throws OrvSdkError Assert when nobody is signed in. */
  requireUser(): UserServices {
    OrvSdkError.assert(this.user, "no user is signed in");
    return this.user;
  }

  /** @throws OrvSdkError Assert when no knowledge base is current. */
  requireKb(): KbServices {
    OrvSdkError.assert(this.kb, "no current kb");
    return this.kb;
  }

  /** @throws OrvSdkError Assert before the first user is bound. */
  requireSettings(): UserSettings {
    OrvSdkError.assert(this.userSettings, "no user settings");
    return this.userSettings;
  }

  /** Resolves once the main layout can be shown; the personal knowledge base may still be loading then. */
  async setCurrentUser(user: UserServices): Promise<void> {
    this.bindUser(user);
    try {
      await this.refreshKbList();
      const personalKb = await user.getPersonalKbService();
      if (this.user !== user) return;
      await Promise.all([
        loadCustomData(new OfflineDocs(user), personalKb),
        ...this.slices.map(async (slice) => slice.loadUser?.(personalKb)),
      ]);
      if (this.user !== user) return;
      runInAction(() => {
        void this.setCurrentKb(personalKb);
        for (const slice of this.slices) slice.userBound?.();
      });
    } finally {
      // A user bound meanwhile has its own run, which ends the flag.
      if (!this.user || this.user === user) runInAction(() => (this.loading = false));
    }
  }

  /** Resolves when the trees are set and the first note list is asked for. A failure is logged, not passed on. */
  async setCurrentKb(kb: KbServices): Promise<void> {
    this.requireUser();
    this.unregisterKbEvents();
    this.kb = isObservableObject(kb) ? kb : makeObservable(kb, { kb: observableRef });
    this.initializingKb = true;
    this.registerKbEvents();
    try {
      await Promise.all(this.slices.map(async (slice) => slice.loadKb?.(kb)));
    } catch (err) {
      Logger.error(`Failed set current kb, kbGuid: ${kb.kb.kbGuid}, kbName: ${kb.kb.name}`, { err });
    }
    if (this.kb === kb) this.setInitializingKb(false);
  }

  /** Reads the current account again and binds it anew. @param relogin Sign in by token first. */
  async refreshUser(relogin = false): Promise<void> {
    const account = await rendererSdk.accountApi.getCurrentAccount(relogin);
    if (account) logFailure(this.setCurrentUser(rendererSdk.getUserService(account)), "Failed to refresh user");
  }

  /** Takes over the stored account record, and leaves everything else as it is. */
  async reloadAccount(): Promise<void> {
    const { user } = this;
    if (!user) return;
    // By guid: in a browser another page may have made another account the current one.
    const account = await rendererSdk.accountApi.getAccount(user.account.userGuid);
    if (account) runInAction(() => (user.account = account));
  }

  /** Signs the account out. Callers go on with `clear` and leave for the login page. */
  async logout(patienceMs?: number): Promise<void> {
    const { account } = this.requireUser();
    this.isSignedOut = true;
    try {
      await rendererSdk.accountApi.logout(account, false, patienceMs);
      this.sync.stopKeepAliveTimer();
    } catch (err) {
      Logger.error("Failed to logout", { err });
    }
  }

  /** Lists and settings stay until the next user is bound, so that the screen doesn't flicker while it is left. */
  clear(): void {
    for (const slice of this.slices) slice.clear?.();
    this.user = null;
  }

  async refreshKbList(): Promise<void> {
    const user = this.requireUser();
    const kbs = await readKbList(user);
    if (this.user !== user) return;
    runInAction(() => (this.kbs = kbs));
    await this.followKbList(user, kbs);
  }

  /** Asks the server what the user may do where, for when it refuses something. */
  async fetchKbList(): Promise<void> {
    await this.requireUser().kbApi.getKbs(true);
    await this.followServerKbs();
  }

  /** After a sync. Whoever leaves a group by themselves has had their list refreshed by then. */
  private async followServerKbs(): Promise<void> {
    const { user, kbs: before } = this;
    await this.refreshKbList();
    if (this.user !== user || !before) return;
    for (const { kbGuid, name = "" } of before.kbMap.values())
      if (!this.kbs?.getKb(kbGuid)) void toast.warn(formatText("message.kbLost", { name }));
  }

  setInitializingKb(initializing: boolean): void {
    this.initializingKb = initializing;
  }

  setIsPage(isPage: boolean): void {
    this.isPage = isPage;
  }

  /** Asking for the present count brings all three panes back, so that each view command toggles. */
  setPaneCount(count: PaneCount): void {
    this.paneCount = count === this.paneCount ? 3 : count;
  }

  setCanToggleFullScreenByHotKeys(can: boolean): void {
    this.canToggleFullScreenByHotKeys = can;
  }

  setBizGroups(bizGuid: string, groups: KbEntity[]): void {
    this.bizKbs.set(bizGuid, groups);
  }

  getBizGroups(bizGuid: string): KbEntity[] {
    return this.bizKbs.get(bizGuid) ?? [];
  }

  setCurrentBizUsers(users: BizUser[]): void {
    this.currentBizUsers = users;
  }

  /** An empty password removes the entry. */
  setCertPassword(kbGuid: string, password?: string | null): void {
    if (password) this.certPasswordMap.set(kbGuid, password);
    else this.certPasswordMap.delete(kbGuid);
  }

  getCertPassword(kbGuid: string): string | undefined {
    return this.certPasswordMap.get(kbGuid);
  }

  private bindUser(user: UserServices): void {
    this.unregisterUserEvents();
    if (user.account.userGuid !== this.user?.account.userGuid) this.resetUser();
    this.loading = true;
    this.isSignedOut = false;
    this.user = isObservableObject(user) ? user : makeObservable(user, { account: observableRef });
    this.userSettings = new UserSettings(user);
    this.personalKbGuid = user.account.kbGuid;
    this.sync.setLastSync(user.account.lastSync ?? 0);
    this.registerUserEvents();
  }

  private resetUser(): void {
    this.unregisterKbEvents();
    this.kb = null;
    this.kbs = null;
    this.initializingKb = false;
    this.bizKbs.clear();
    this.currentBizUsers = [];
    this.certPasswordMap.clear();
    for (const slice of this.slices) slice.resetUser?.();
  }

  private registerUserEvents(): void {
    const ownNotices: NoticeHandlers = {
      refreshKbList: () => (this.user ? this.followServerKbs() : undefined),
      updateAccount: () => this.reloadAccount(),
      updateKb: ({ data }) => this.reloadKb(data.kbGuid),
    };
    const tables = [ownNotices, ...this.slices.map((slice) => slice.userNotices?.())];
    this.userSubscriptions = subscribe(this.requireUser().messageClient, tables);
  }

  private unregisterUserEvents(): void {
    this.userSubscriptions.dispose();
  }

  private registerKbEvents(): void {
    const tables = this.slices.map((slice) => slice.kbNotices?.());
    this.kbSubscriptions = subscribe(this.requireKb().messageClient, tables);
  }

  private unregisterKbEvents(): void {
    this.kbSubscriptions.dispose();
  }

  /** A new name or role shows at once, and nothing stays on screen of a group that the user is no longer in. */
  private async followKbList(user: UserServices, kbs: KbList): Promise<void> {
    const { kb } = this;
    const lostNotes = this.tabs.openedTabs.flatMap(({ note }) => (note && !kbs.getKb(note.kbGuid) ? note : []));
    const listed = kb && kbs.getKb(kb.kb.kbGuid);
    if (kb && !listed) await this.setCurrentKb(user.getKbService(kbs.personalKb));
    else if (listed?.name !== kb?.kb.name || listed?.userGroup !== kb?.kb.userGroup)
      await this.reloadKb(listed?.kbGuid);
    if (lostNotes.length > 0) await this.tabs.forceCloseNotes(lostNotes);
  }

  private async reloadKb(kbGuid: string | undefined): Promise<void> {
    const { user, kb } = this;
    if (!user || !kb || kb.kb.kbGuid !== kbGuid) return;
    const record = await user.kbApi.getKb(kbGuid);
    if (record && this.kb === kb) runInAction(() => (kb.kb = record));
  }
}
