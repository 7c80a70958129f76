import { makeAutoObservable, observableRef } from "mobx";
import { delay, Logger } from "../../../base/index.ts";
import { DocEntity, type FavoriteEntity, OrvSdkError } from "../../../sdk/index.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { toast } from "../../uikit/notices/toast.ts";
import type { AppStore } from "../AppStore.ts";
import {
  type CategoryItem,
  isSameCategory,
  ROOT_FOLDER,
  ROOT_TAG_ITEM_ID,
  SELECTED_CATEGORY_KEY,
} from "../categoryItem.ts";
import { withDescendants } from "../folders/folderTree.ts";
import { formatText } from "../../texts/intl.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import type { NoticeHandlers, StoreSlice } from "../StoreSlice.ts";

/** Requests for a refresh within this time share one query. */
const REFRESH_BURST_MS = 50;
/** An import makes one note after the other. Reading a long list for each would take most of the time that it has. */
const RESTS_PER_REFRESH = 3;
const LONGEST_REST_MS = 2000;
/** Enough to fill the pane and to scroll on while the others are read. */
const FIRST_NOTES = 100;

interface CategoryList {
  notes: DocEntity[];
  type: "normal" | "trash" | "favorite";
  key: string;
  isIncomplete?: boolean;
}

/** The item that is selected in the left pane, and the queries that fill the note list from it. */
export class CategorySlice implements StoreSlice {
  selectedCategoryItem: CategoryItem | null = null;
  /** The item that the user has chosen, until its notes are there. A refresh doesn't set it. */
  queryingNotesCategoryItem: CategoryItem | null = null;

  /** Queries are numbered as they start; `shown` is the one whose result the list holds. */
  private readonly queries: { started: number; shown: number; shownItem: CategoryItem | null } = {
    started: 0,
    shown: 0,
    shownItem: null,
  };
  private readonly refresh = { wanted: false, running: false, changedGuids: new Set<string>(), restsUntil: 0 };

  constructor(private readonly store: AppStore) {
    makeAutoObservable<this, "queries" | "refresh">(
      this,
      { selectedCategoryItem: observableRef, queryingNotesCategoryItem: observableRef, queries: false, refresh: false },
      { autoBind: true },
    );
  }

  isTrashCategory(): boolean {
    return this.selectedCategoryItem?.type === "trash";
  }

  isFavoriteCategory(): boolean {
    return this.selectedCategoryItem?.type === "favorite";
  }

  /**
   * Resolves when the item's list is set. A failed query is shown, not passed on.
   * @param query False leaves the list to the caller.
   */
  async setSelectedCategoryItem(item: CategoryItem, query = true): Promise<void> {
    this.selectedCategoryItem = item;
    if (!this.store.kb) return;
    this.remember(item);
    if (!query) return;
    this.queryingNotesCategoryItem = item;
    // The trash is the server's, and lacks what was deleted since the last sync.
    if (item.type === "trash") this.store.kb.docApi.startSyncKb(undefined, 0);
    await this.showList(item);
    if (this.queryingNotesCategoryItem === item) this.setQueryingNotesCategoryItem(null);
  }

  /** What a knowledge base begins with. Whoever was quicker to choose an item or to search keeps what they have. */
  selectFirstItem(item: CategoryItem): void {
    if (this.selectedCategoryItem) return;
    void this.setSelectedCategoryItem(item, this.store.noteList.requestedList.type !== "searchResult");
  }

  /** The selected item has moved or is gone. Unlike a choice of the user, this leaves a search on show. */
  replaceSelectedItem(item: CategoryItem): void {
    this.selectedCategoryItem = item;
    this.remember(item);
    this.refreshNotes();
  }

  setQueryingNotesCategoryItem(item: CategoryItem | null): void {
    this.queryingNotesCategoryItem = item;
  }

  /** Reads the selected item's list again soon, unless a search is shown. The selected notes stay selected. */
  refreshNotes(): void {
    this.refresh.wanted = true;
    if (!this.refresh.running) void this.runRefreshes();
  }

  async getNotesByFolder(location: string): Promise<DocEntity[]> {
    const kb = this.store.requireKb();
    if (location === ROOT_FOLDER || !this.store.display.showSubfolderNotes) return kb.docApi.getCategoryDocs(location);
    const folder = this.store.trees.getFolder(location);
    const folders = withDescendants(folder ? [folder] : []);
    return (await Promise.all(folders.map((each) => kb.docApi.getCategoryDocs(each.location)))).flat();
  }

  async getNotesByTag(tagGuid: string): Promise<DocEntity[]> {
    const kb = this.store.requireKb();
    const tag = this.store.trees.getTag(tagGuid);
    if (!tag?.children?.length || !this.store.display.showSubfolderNotes) return kb.docApi.getTagDocs(tagGuid);
    // Tags have no index: a query per descendant would read every note each time, and list some notes twice.
    const guids = new Set(withDescendants([tag]).map((each) => each.tagGuid));
    return (await kb.docApi.getCategoryDocs(ROOT_FOLDER)).filter((note) =>
      note.tagGuids.some((guid) => guids.has(guid)),
    );
  }

  kbNotices(): NoticeHandlers {
    // New favorites refresh their list themselves.
    return {
      refreshDocList: ({ data: { docGuid } }) => {
        if (this.isFavoriteCategory()) return this.store.favoriteList.refreshFavorite();
        return docGuid ? this.refreshNote(docGuid) : this.refreshNotes();
      },
    };
  }

  async loadKb(): Promise<void> {
    this.clear();
  }

  resetUser(): void {
    this.clear();
  }

  clear(): void {
    this.selectedCategoryItem = null;
    this.queryingNotesCategoryItem = null;
    this.queries.shownItem = null;
  }

  private remember({ type, id }: CategoryItem): void {
    const { loading, userSettings } = this.store;
    if (loading || !userSettings) return;
    logFailure(userSettings.setObject(SELECTED_CATEGORY_KEY, { type, id }), "Failed to store the selected category");
  }

  private refreshNote(docGuid: string): void {
    this.refresh.changedGuids.add(docGuid);
    if (!this.refresh.running) void this.runRefreshes();
  }

  private async runRefreshes(): Promise<void> {
    const { refresh } = this;
    refresh.running = true;
    while (refresh.wanted || refresh.changedGuids.size > 0) {
      await delay(REFRESH_BURST_MS);
      const { wanted, changedGuids } = refresh;
      Object.assign(refresh, { wanted: false, changedGuids: new Set() });
      // Every save ends here, and must not cost a reading of thousands of notes. A query under way may be older.
      const inPlace = !wanted && !this.queryingNotesCategoryItem;
      if (inPlace && (await this.store.noteList.rereadInPlace(changedGuids))) continue;
      await delay(Math.max(0, refresh.restsUntil - performance.now()));
      Object.assign(refresh, { wanted: false, changedGuids: new Set() });
      const startMs = performance.now();
      const { noteList } = this.store;
      // No query brings a search's hits again, and a sync may have changed any of them.
      if (noteList.requestedList.type === "searchResult")
        await noteList.rereadInPlace(new Set(noteList.notesBeforeFilter.map((note) => note.docGuid)));
      else if (this.selectedCategoryItem) await this.showList(this.selectedCategoryItem);
      const tookMs = performance.now() - startMs;
      refresh.restsUntil = performance.now() + Math.min(RESTS_PER_REFRESH * tookMs, LONGEST_REST_MS);
    }
    refresh.running = false;
  }

  private async showList(item: CategoryItem): Promise<void> {
    // The window of a single note has no list.
    if (this.store.isPage) return;
    const { queries } = this;
    const { noteList } = this.store;
    const query = ++queries.started;
    const listBefore = noteList.requestedList;
    const show = async (list: CategoryList | undefined) => {
      const searchedSince = noteList.requestedList.type === "searchResult" && noteList.requestedList !== listBefore;
      if (!list || this.selectedCategoryItem !== item || query < queries.shown || searchedSince) return;
      const selected = isSameCategory(item, queries.shownItem) ? noteList.selectedNotes : [];
      queries.shown = query;
      queries.shownItem = item;
      const { notes, ...source } = list;
      await noteList.setNotes(notes, source, selected, true);
    };
    try {
      if (this.isAllNotes(item) && listBefore.key !== ROOT_FOLDER) await show(await this.queryFirstOfAllNotes());
      if (this.selectedCategoryItem === item) await show(await this.queryList(item));
    } catch (err) {
      // The user has signed out meanwhile, and nobody is left to tell.
      if (OrvSdkError.isAccountNotMatchError(err)) return;
      Logger.error("Failed to query notes", { err });
      if (this.selectedCategoryItem !== item) return;
      const failure = formatText("error.failedToQueryNotes", { message: describeFailure(err) });
      void toast.error(failure);
      // The notes of another item would pass for this one's.
      if (isSameCategory(item, queries.shownItem) && noteList.requestedList.type !== "searchResult") return;
      queries.shownItem = null;
      await noteList.setNotes([], { type: item.type === "trash" ? "trash" : "normal", key: "unread", failure });
    }
  }

  private isAllNotes({ type, id }: CategoryItem): boolean {
    if (type === "folder") return id === ROOT_FOLDER;
    return type === "tag" && id === ROOT_TAG_ITEM_ID && !this.store.isPersonalKb;
  }

  /** Reading thousands of notes takes too long to wait for. Nothing where the list is short or begins otherwise. */
  private async queryFirstOfAllNotes(): Promise<CategoryList | undefined> {
    const [fits, notes] = await Promise.all([
      this.store.noteList.beginsWithLatest(ROOT_FOLDER),
      this.store.requireKb().docApi.getLatestDocs(FIRST_NOTES),
    ]);
    if (!fits || notes.length < FIRST_NOTES) return undefined;
    return { notes, type: "normal", key: ROOT_FOLDER, isIncomplete: true };
  }

  /** Nothing for an item that has no notes to list. */
  private async queryList({ type, id, obj }: CategoryItem): Promise<CategoryList | undefined> {
    const kb = this.store.requireKb();
    if (type === "folder") return { notes: await this.getNotesByFolder(id), type: "normal", key: id };
    if (type === "trash") {
      return { notes: await kb.deletedApi.getDeletedDocs(), type: "trash", key: `${kb.kb.kbGuid}/trash` };
    }
    if (type === "favorite") return obj ? this.queryFavorite(obj) : this.listFavoriteNotes();
    if (type === "message") return this.showMessages();
    if (id !== ROOT_TAG_ITEM_ID) return { notes: await this.getNotesByTag(id), type: "normal", key: id };
    return kb.kb.personal
      ? undefined
      : { notes: await kb.docApi.getCategoryDocs(ROOT_FOLDER), type: "normal", key: ROOT_FOLDER };
  }

  private async queryFavorite({ kbGuid, guid, type }: FavoriteEntity): Promise<CategoryList | undefined> {
    const user = this.store.requireUser();
    const record = await user.kbApi.getKb(kbGuid ?? user.account.kbGuid);
    if (!record) return undefined;
    const kb = user.getKbService(record);
    if (type === "folder") return { notes: await kb.docApi.getCategoryDocs(guid), type: "normal", key: guid };
    if (type !== "tag") return undefined;
    return { notes: await kb.docApi.getTagDocs(guid), type: "normal", key: `${record.kbGuid}/${guid}` };
  }

  private listFavoriteNotes(): CategoryList {
    const notes = this.store.favoriteList.favorites.flatMap(({ obj }) => (obj instanceof DocEntity ? [obj] : []));
    return { notes, type: "favorite", key: "favorite" };
  }

  private async showMessages(): Promise<CategoryList | undefined> {
    const { messageList, noteList } = this.store;
    messageList.setShowMessagesItem(true);
    await this.store.requireSettings().setBool("leftPane.showMessages", true);
    await messageList.refreshMessages();
    // The hits of a search would stay in their place.
    return noteList.requestedList.type === "searchResult" ? { notes: [], type: "normal", key: "message" } : undefined;
  }
}
