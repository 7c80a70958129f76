import { makeAutoObservable, observableRef, observableStruct, runInAction } from "mobx";
import { delay, Locker } from "../../../base/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import {
  arrangeNotes,
  followSelection,
  type NotesOptions,
  reuseUnchanged,
  updateNotesInArray,
  withTop,
} from "../noteList/noteArrays.ts";
import { parseSortType, SortType } from "../noteList/sortNotes.ts";
import type { StoreSlice } from "../StoreSlice.ts";
import { existsInFavorites } from "./FavoritesSlice.ts";

/** How long a row takes to shrink away. */
export const ROW_LEAVE_MS = 200;

type Notes = readonly DocEntity[];
/** `failure` says why the notes could not be read. */
type ListSource = NotesOptions & { isIncomplete?: boolean; failure?: string };

function isSameList(a: Notes, b: Notes): boolean {
  return a.length === b.length && a.every((note, index) => note === b[index]);
}

function isSamePlace(a: DocEntity, b: DocEntity | undefined): boolean {
  return a.docGuid === b?.docGuid && a.category === b.category && a.tags === b.tags;
}

/** The note list of the middle pane with its selection. Lists and records are replaced whole, never changed. */
export class NoteListSlice implements StoreSlice {
  /** On show: filtered and sorted. Always derived from `notesBeforeFilter`. */
  notes: Notes = [];
  /** What the last query gave, with the updates since. */
  notesBeforeFilter: Notes = [];
  notesOptions: NotesOptions = { type: "unknown", key: "unknown" };
  /** Of the latest call of `setNotes`, which may still be waiting for its turn. */
  requestedList: ListSource = this.notesOptions;
  /** The list holds only its first notes; the others are still being read. */
  isIncomplete = false;
  /** Why the list is empty, when it could not be read. */
  failure = "";
  /** In the order in which they were selected. */
  selectedNotes: Notes = [];
  /** Becomes the selection when the list is next set. */
  waitForSelectNotes: Notes | null = null;
  /** Notes that a command has taken off the list ahead of the query that will lack them. */
  readonly leavingGuids = new Set<string>();
  /** What commands are storing. */
  private changes: readonly { notes: Notes; end: Promise<unknown> }[] = [];

  private filtersByMark = false;
  /** An update has moved a note since the last query, so the list may hold one that no longer belongs to it. */
  private holdsMovedNote = false;
  /** The lock "set_notes": every change of the list waits for those called before it, and sees their result. */
  private readonly listLock = new Locker();

  constructor(private readonly store: AppStore) {
    makeAutoObservable<this, "listLock" | "changes">(
      this,
      {
        notes: observableRef,
        notesBeforeFilter: observableRef,
        notesOptions: observableStruct,
        requestedList: false,
        selectedNotes: observableRef,
        waitForSelectNotes: observableRef,
        changes: observableRef,
        listLock: false,
      },
      { autoBind: true },
    );
  }

  get selectedGuids(): ReadonlySet<string> {
    return new Set(this.selectedNotes.map((note) => note.docGuid));
  }

  /** Notes that a command is changing, which takes a moment when they are many. */
  get changingGuids(): ReadonlySet<string> {
    return new Set(this.changes.flatMap(({ notes }) => notes.map((note) => note.docGuid)));
  }

  /**
   * Shows the result of a query, in the order and with the collapsing that are stored for its key.
   * @param selected Pass `selectedNotes` itself to keep the selection, with whatever the user selects meanwhile.
   */
  setNotes(notes: Notes, options: ListSource, selected: Notes = [], applyFilter = false): Promise<void> {
    const { type, key, isIncomplete = false, failure = "" } = options;
    this.requestedList = options;
    const keepsSelection = selected === this.selectedNotes;
    return this.listLock.run(async () => {
      const settings = this.store.requireSettings();
      const [storedOrder, collapseTopNotes] = await Promise.all([
        settings.getString(`sortType.${key}`),
        settings.getBool(`collapse.${key}`),
      ]);
      if (this.store.userSettings?.userGuid !== settings.userGuid) return;
      const sortType = parseSortType(storedOrder) ?? (type === "searchResult" ? undefined : SortType.DateModifiedDesc);
      runInAction(() => {
        this.forgetLeaving(key === this.notesOptions.key ? notes : []);
        this.notesOptions = { type, key, sortType, collapseTopNotes };
        this.notesBeforeFilter = reuseUnchanged(notes, this.notesBeforeFilter);
        this.isIncomplete = isIncomplete;
        this.failure = failure;
        this.filtersByMark = applyFilter;
        this.holdsMovedNote = false;
        this.show(this.waitForSelectNotes ?? (keepsSelection ? this.selectedNotes : selected));
        this.waitForSelectNotes = null;
      });
    });
  }

  /** Whether the list of that key would begin with the pinned notes and those that were modified last. */
  async beginsWithLatest(key: string): Promise<boolean> {
    const sortType = parseSortType(await this.store.requireSettings().getString(`sortType.${key}`));
    return (!sortType || sortType === SortType.DateModifiedDesc) && this.store.display.filterMarkers.length === 0;
  }

  setSelectedNotes(notes: Notes): void {
    this.selectedNotes = notes;
  }

  /** Notes that a query has brought already are selected at once, or they would take over the next list's selection. */
  setWaitForSelectNotes(notes: Notes): void {
    const listed = this.notes.filter((note) => notes.some(({ docGuid }) => docGuid === note.docGuid));
    if (listed.length === notes.length) this.selectedNotes = listed;
    else this.waitForSelectNotes = notes;
  }

  /** Lists a new note ahead of the query that will bring it. */
  addNote(note: DocEntity): Promise<void> {
    return this.change(() => {
      const listed = this.notesBeforeFilter.some(({ docGuid }) => docGuid === note.docGuid);
      if (!listed) this.notesBeforeFilter = [...this.notesBeforeFilter, note];
    });
  }

  updateNote(note: DocEntity): void {
    this.updateNotes([note]);
  }

  /** Puts changed records in place of those that the window shows. */
  updateNotes(notes: Notes): void {
    const { favoriteList, tabs } = this.store;
    tabs.updateNoteTabs(notes);
    this.changeUnawaited(() => {
      const before = this.notesBeforeFilter;
      this.notesBeforeFilter = updateNotesInArray(before, notes) ?? before;
      this.holdsMovedNote ||= this.notesBeforeFilter.some((note, index) => !isSamePlace(note, before[index]));
    });
    if (notes.some((note) => existsInFavorites(favoriteList.favorites, note))) {
      logFailure(favoriteList.refreshFavorite(), "Failed to read favorites");
    }
  }

  /**
   * Reads these notes of the current knowledge base again, for a list that holds them all. A search's result, which no
   * query brings again, follows those that it holds.
   * @returns False when it takes a query: one of them is new to the list, is gone, or has changed its place.
   */
  rereadInPlace(docGuids: ReadonlySet<string>): Promise<boolean> {
    return this.listLock.run(async () => {
      const docApi = this.store.kb?.docApi;
      const { type } = this.notesOptions;
      const isSearch = type === "searchResult";
      const listed = this.notesBeforeFilter.filter((note) => docGuids.has(note.docGuid));
      if (!docApi || (type !== "normal" && !isSearch)) return false;
      if (!isSearch && (this.holdsMovedNote || listed.length < docGuids.size)) return false;

      const reads = await Promise.allSettled(listed.map((note) => docApi.getDoc(note.docGuid, "local")));
      const stored = reads.flatMap((read, index) =>
        read.status === "fulfilled" ? Object.assign(read.value, { highlight: listed[index]?.highlight }) : [],
      );
      if (!isSearch && !listed.every((note, index) => isSamePlace(note, stored[index]))) return false;

      const records = new Map(reuseUnchanged(stored, listed).map((note) => [note.docGuid, note]));
      runInAction(() => {
        this.notesBeforeFilter = this.notesBeforeFilter.map((note) => records.get(note.docGuid) ?? note);
        this.show(this.selectedNotes);
      });
      return true;
    });
  }

  /** `updateNotes` never changes whether a note is pinned. */
  setNoteTop({ docGuid }: DocEntity, top: boolean): void {
    this.changeUnawaited(() => {
      this.notesBeforeFilter = this.notesBeforeFilter.map((note) =>
        note.docGuid === docGuid ? withTop(note, top) : note,
      );
    });
  }

  async setNoteListSortType(sortType: SortType): Promise<void> {
    const { key } = this.notesOptions;
    await this.store.requireSettings().setString(`sortType.${key}`, sortType);
    await this.changeOptions(key, { sortType });
  }

  async setCollapseTopNotes(collapseTopNotes: boolean): Promise<void> {
    const { key } = this.notesOptions;
    await this.store.requireSettings().setBool(`collapse.${key}`, collapseTopNotes);
    await this.changeOptions(key, { collapseTopNotes });
  }

  setNoteListFilterMark(marks: string[]): Promise<void> {
    this.store.display.setFilterMarkers(marks);
    return this.change(() => (this.filtersByMark = true));
  }

  /** Shows on the notes' rows that they are being stored. */
  async showChange<T>(notes: Notes, end: Promise<T>): Promise<T> {
    const change = { notes, end };
    this.changes = [...this.changes, change];
    try {
      return await end;
    } finally {
      runInAction(() => (this.changes = this.changes.filter((each) => each !== change)));
    }
  }

  /** For a page that is to end: it would take back what is still being stored. */
  async finishChanges(): Promise<void> {
    await Promise.allSettled(this.changes.map(({ end }) => end));
  }

  /** The notes' rows shrink away at once, and stay away until a query lacks them or another list is shown. */
  removeNoteFromList(...notes: Notes): void {
    for (const { docGuid } of notes) this.leavingGuids.add(docGuid);
    void delay(ROW_LEAVE_MS).then(() => this.changeUnawaited());
  }

  /** Brings rows back whose command has failed. */
  restoreNoteToList(...notes: Notes): void {
    for (const { docGuid } of notes) this.leavingGuids.delete(docGuid);
    this.changeUnawaited();
  }

  resetUser(): void {
    this.notes = this.notesBeforeFilter = this.selectedNotes = [];
    this.notesOptions = this.requestedList = { type: "unknown", key: "unknown" };
    this.isIncomplete = false;
    this.failure = "";
    this.waitForSelectNotes = null;
    this.leavingGuids.clear();
  }

  loadKb(): Promise<void> {
    return this.setNotes([], { type: "normal", key: "empty" });
  }

  private changeOptions(key: string, changes: Partial<NotesOptions>): Promise<void> {
    return this.change(() => {
      if (this.notesOptions.key === key) this.notesOptions = { ...this.notesOptions, ...changes };
    });
  }

  /** Changes what the list is derived from, in its turn, and derives it again. */
  private change(edit?: () => void): Promise<void> {
    return this.listLock.run(async () =>
      runInAction(() => {
        edit?.();
        this.show(this.selectedNotes);
      }),
    );
  }

  private changeUnawaited(edit?: () => void): void {
    logFailure(this.change(edit), "Failed to update the note list");
  }

  private show(selected: Notes): void {
    const leaving = new Set(this.leavingGuids);
    const staying = this.notesBeforeFilter.filter((note) => !leaving.has(note.docGuid));
    const notes = arrangeNotes(staying, this.notesOptions, this.filtersByMark ? this.store.display.filterMarkers : []);
    const selection = followSelection(selected, this.notes, notes);
    if (!isSameList(notes, this.notes)) this.notes = notes;
    if (!isSameList(selection, this.selectedNotes)) this.selectedNotes = selection;
  }

  private forgetLeaving(stillQueried: Notes): void {
    if (this.leavingGuids.size === 0) return;
    const queried = new Set(stillQueried.map((note) => note.docGuid));
    for (const docGuid of this.leavingGuids) if (!queried.has(docGuid)) this.leavingGuids.delete(docGuid);
  }
}
