import { computed, makeAutoObservable, observableRef } from "mobx";
import { type DocEntity, OrvSdkError } from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { PaneType, scrollToNote, toggleActivePane } from "../eventBus.ts";
import { locationChain } from "../folders/folderTree.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { closeCancelUpgradeSnackbar } from "../notes/upgradeSnackbar.ts";
import type { NoticeHandlers, StoreSlice } from "../StoreSlice.ts";
import { queryNoteCloseable } from "../tabs/noteCommands.ts";
import { hasEndedWindow } from "../tabs/openingNotes.ts";
import { type PinnedNote, readPinnedNotes, storePins } from "../tabs/pinnedNotes.ts";
import { reloadAllTabNotes, updateAllTabs, warnIfTrashed } from "../tabs/reloadTabs.ts";
import {
  appendTabs,
  changeNoteTab,
  findNoteTab,
  indexOfTab,
  type OpenedTab,
  otherTabs,
  type OtherTabType,
  removeTab,
  type TabExtraData,
  tabKey,
  type TabLink,
  type TabList,
  updateNoteTab,
  updateNoteTabExtra,
} from "../tabs/tabList.ts";

interface OpenTabOptions {
  /** Without it the tab takes the active tab's place, if that one may go. */
  openInNewTab?: boolean;
}

/** After that time a server's page may have expired. */
const PAGE_LIFE_MS = 86_400_000;
const NO_EXTRA: TabExtraData = { type: "none" };
const TOC_EXTRA: TabExtraData = { type: "toc" };

/** The tabs of the note area. Views are asked before their tab goes, and the list is read again after each answer. */
export class TabsSlice implements StoreSlice {
  /** In the strip's order. Replaced whole. */
  openedTabs: TabList = [];
  /** The `tabKey` of the active tab. Unlike `activeTab`, it stays the same when the note's record is replaced. */
  activeKey: string | null = null;
  /** Counts the times that the open notes' records were read again, for views whose note has no tab. */
  recordsRead = 0;

  constructor(private readonly store: AppStore) {
    makeAutoObservable(this, { openedTabs: observableRef }, { autoBind: true });
  }

  get activeTab(): OpenedTab | null {
    return this.openedTabs.find((tab) => tabKey(tab) === this.activeKey) ?? null;
  }

  get activeNote(): DocEntity | undefined {
    return this.activeTab?.note;
  }

  /** An observer hears only of changes of the answer, not of every switch between other tabs. */
  isActiveNote(docGuid: string): boolean {
    return computed(() => this.activeNote?.docGuid === docGuid).get();
  }

  indexOfTabs(tab: OpenedTab): number {
    return indexOfTab(this.openedTabs, tab);
  }

  async openTab(tab: OpenedTab, options: OpenTabOptions = {}): Promise<void> {
    const index = this.indexOfTabs(tab);
    if (index >= 0) return this.showOpenTab(index, tab);
    const { activeTab } = this;
    if (options.openInNewTab || !activeTab || activeTab.isPinned) return this.openTabsInNewTab([tab]);

    const mayGo = !activeTab.note || (await queryNoteCloseable(activeTab.note.docGuid));
    const place = this.indexOfTabs(activeTab);
    // Of two quick clicks the second replaces the tab that the first has opened meanwhile.
    if (place < 0 || this.indexOfTabs(tab) >= 0) return this.openTab(tab, options);
    if (mayGo && !this.openedTabs[place]?.isPinned) this.setOpenedTabs(this.openedTabs.with(place, tab), tab);
    else this.openTabsInNewTab([tab]);
  }

  openNote(note: DocEntity, options: OpenTabOptions & { isPinned?: boolean } = {}): void {
    logFailure(this.openTab({ note, isPinned: options.isPinned ?? false }, options), "Failed to open note");
    toggleActivePane(PaneType.NODE_VIEWER);
  }

  openLink(link: TabLink, options?: OpenTabOptions): Promise<void> {
    toggleActivePane(PaneType.NODE_VIEWER);
    return this.openTab({ link: { ...link, opened: Date.now() } }, options);
  }

  openTabsInNewTab(tabs: TabList): void {
    if (tabs[0]) this.setOpenedTabs(appendTabs(this.openedTabs, tabs), tabs[0]);
  }

  openNotesInNewTab(notes: readonly DocEntity[]): void {
    this.openTabsInNewTab(notes.map((note) => ({ note })));
    toggleActivePane(PaneType.NODE_VIEWER);
  }

  setOpenedTabs(tabs: TabList, active?: OpenedTab): void {
    const before = this.openedTabs;
    this.openedTabs = tabs;
    if (active) this.setActiveTab(active);
    else if (!this.activeTab) this.activeKey = null;
    for (const { note } of before) if (note && !findNoteTab(tabs, note.docGuid)) closeCancelUpgradeSnackbar(note);
  }

  /** The note list follows. */
  setActiveTab(tab: OpenedTab): void {
    OrvSdkError.assert(this.indexOfTabs(tab) >= 0, "the tab is not open");
    this.activeKey = tabKey(tab);
    if (tab.note) logFailure(this.revealInList(tab.note), "Failed to show the note in the list");
  }

  /** A pinned tab stays. */
  async closeTab(tab: OpenedTab): Promise<void> {
    if (this.openedTabs[this.indexOfTabs(tab)]?.isPinned) return;
    if (tab.note) await this.closeNote(tab.note);
    else this.dropTab(tab);
  }

  /** Closes the note's tab unless its view refuses. */
  async closeNote(note: DocEntity): Promise<void> {
    if (this.indexOfTabs({ note }) >= 0 && (await queryNoteCloseable(note.docGuid))) this.dropTab({ note });
  }

  closeOtherTabs(tab: OpenedTab, which: OtherTabType): void {
    for (const other of otherTabs(this.openedTabs, tab, which)) logFailure(this.closeTab(other), "Failed to close tab");
  }

  /** For notes that were deleted or moved away: no view is asked, and pins don't count. */
  async forceCloseNotes(notes: readonly DocEntity[]): Promise<void> {
    const guids = new Set(notes.map((note) => note.docGuid));
    const rest = this.openedTabs.filter(({ note }) => !note || !guids.has(note.docGuid));
    if (rest.length < this.openedTabs.length) {
      this.setOpenedTabs(rest);
      // The list stays where somebody is deleting.
      this.activeKey = rest[0] ? tabKey(rest[0]) : null;
    }
    for (const { note, extraData } of rest) {
      const isBeside = extraData?.type === "noteExtra" && guids.has(extraData.docGuid);
      if (note && isBeside) this.updateOpenTabExtra(note.docGuid);
    }
    await storePins(this.store.requireUser(), notes, false);
  }

  readyCloseNote(note: DocEntity, readyClose: boolean): void {
    this.replaceRecords(changeNoteTab(this.openedTabs, note.docGuid, { readyClose }));
  }

  /** Toggles the pin of a note's tab. */
  async pinTab(tab: OpenedTab): Promise<void> {
    const open = this.openedTabs[this.indexOfTabs(tab)];
    if (!open?.note) return;
    this.replaceRecords(changeNoteTab(this.openedTabs, open.note.docGuid, { isPinned: !open.isPinned }));
    await storePins(this.store.requireUser(), [open.note], !open.isPinned);
  }

  /** Opens the tabs that were pinned when the user left, but no note that may stop this start as it did the last one. */
  async setPinnedNotes(): Promise<void> {
    const notes = await readPinnedNotes(this.store.requireUser());
    for (const pinned of notes.filter(({ docGuid }) => !hasEndedWindow(docGuid))) {
      logFailure(this.reopenPinned(pinned), `Failed to reopen pinned note ${pinned.docGuid}`);
    }
  }

  /** Only replaces records: which tab is active, and what the list shows, stay as they are. */
  async updateOpenedNotes(): Promise<void> {
    const { user } = this.store;
    if (!user) return;
    const records = await reloadAllTabNotes(user, this.openedTabs);
    if (this.store.user !== user) return;
    for (const { note } of this.openedTabs) if (note) warnIfTrashed(note, records.get(note.docGuid));
    this.replaceRecords(updateAllTabs(this.openedTabs, records));
    this.recordsRead++;
  }

  /** Puts changed records into the tabs that show them. */
  updateNoteTabs(notes: readonly DocEntity[]): void {
    for (const note of notes) this.replaceRecords(updateNoteTab(this.openedTabs, note));
  }

  /** Without `extra` the pane closes, or goes back to the outline if that is always shown. */
  updateOpenTabExtra(docGuid: string, extra?: TabExtraData | null): void {
    this.replaceRecords(updateNoteTabExtra(this.openedTabs, docGuid, extra));
    if (extra) this.store.noteViews.setShowNoteTocAlways(docGuid, false);
  }

  getTabExtraData({ docGuid }: Pick<DocEntity, "docGuid">): TabExtraData {
    const extra = findNoteTab(this.openedTabs, docGuid)?.extraData ?? NO_EXTRA;
    return extra.type === "none" && this.store.noteViews.getShowNoteTocAlways(docGuid) ? TOC_EXTRA : extra;
  }

  isTabExtraType(note: Pick<DocEntity, "docGuid">, type: TabExtraData["type"]): boolean {
    return this.getTabExtraData(note).type === type;
  }

  resetUser(): void {
    this.clear();
  }

  userBound(): void {
    if (!this.store.isPage) logFailure(this.setPinnedNotes(), "Failed to read pinned notes");
  }

  userNotices(): NoticeHandlers {
    // Tabs may show notes of other knowledge bases than the current one, whose own notices nobody hears.
    return { syncEnd: this.updateOpenedNotes, syncOneKbEnd: this.updateOpenedNotes };
  }

  kbNotices(): NoticeHandlers {
    return { refreshDocList: this.updateOpenedNotes };
  }

  clear(): void {
    this.setOpenedTabs([]);
  }

  private showOpenTab(index: number, tab: OpenedTab): void {
    if (tab.keyword || (tab.link && this.mayHaveExpired(tab))) this.openedTabs = this.openedTabs.with(index, tab);
    this.activeKey = tabKey(tab);
  }

  /** Whoever chooses a web page that they see already has found it expired, too. The new address holds a fresh token. */
  private mayHaveExpired(tab: OpenedTab): boolean {
    const opened = this.openedTabs[this.indexOfTabs(tab)]?.link?.opened ?? Date.now();
    return this.activeKey === tabKey(tab) || Date.now() - opened > PAGE_LIFE_MS;
  }

  private dropTab(tab: OpenedTab): void {
    const index = this.indexOfTabs(tab);
    if (index < 0) return;
    const { tabs, active } = removeTab(this.openedTabs, index);
    this.setOpenedTabs(tabs, active);
  }

  private replaceRecords(tabs: TabList | null): void {
    if (tabs) this.openedTabs = tabs;
  }

  private async reopenPinned({ kbGuid, docGuid }: PinnedNote): Promise<void> {
    const { user, kbs } = this.store;
    const kb = kbs?.getKb(kbGuid);
    if (!user || !kb || findNoteTab(this.openedTabs, docGuid)) return;
    const note = await user.getKbService(kb).docApi.getDoc(docGuid, "default");
    if (this.store.user === user) this.openNote(note, { openInNewTab: true, isPinned: true });
  }

  private async revealInList({ kbGuid, docGuid, category }: DocEntity): Promise<void> {
    const { store } = this;
    const { noteList } = store;
    if (store.isPage || kbGuid !== store.kb?.kb.kbGuid) return;
    const find = () => noteList.notes.find((each) => each.docGuid === docGuid);
    if (!find() && !noteList.isIncomplete && store.isPersonalKb && noteList.notesOptions.type === "normal") {
      // "All Notes" itself stays folded for whoever works with the tags below it.
      store.trees.setExpandedFolders(locationChain(category).slice(1, -1), true);
      await store.category.setSelectedCategoryItem({ type: "folder", id: category });
    }
    const listed = find();
    if (!listed || this.activeNote?.docGuid !== docGuid) return;
    noteList.setSelectedNotes([listed]);
    scrollToNote(listed);
  }
}
