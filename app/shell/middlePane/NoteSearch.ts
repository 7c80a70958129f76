import { reaction } from "mobx";
import { type Disposer, Logger } from "../../../base/index.ts";
import { Code, type DocEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { isSameCategory } from "../../store/categoryItem.ts";
import { scrollToNote } from "../../store/eventBus.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { toast } from "../../uikit/notices/toast.ts";

/** The searches of one search field: each replaces the note list, and leaving them brings the list before back. */
export class NoteSearch {
  /** Raised by whatever makes an answer that is still under way unwanted. */
  private latest = 0;
  /** The selection when the first search began; nothing while there is no search to leave. */
  private selectedBefore?: readonly DocEntity[];

  constructor(private readonly store: AppStore) {}

  /** Drops the search when the user chooses a list in the left pane, be it the one searched from, or another base. */
  watchNavigation(onDropped: () => void): Disposer {
    const { category } = this.store;
    const drop = () => {
      this.drop();
      onDropped();
    };
    const stopWatching = reaction(
      () => [this.store.kb, category.queryingNotesCategoryItem, category.selectedCategoryItem] as const,
      ([kb, chosen], [kbBefore, chosenBefore, selectedBefore]) => {
        // A base begins with an item that nobody has chosen, perhaps behind somebody's first search.
        if (kb !== kbBefore || (chosen && chosen !== chosenBefore && selectedBefore)) drop();
      },
    );
    return () => {
      stopWatching();
      this.drop();
    };
  }

  /** A failure is shown, and takes the place of an earlier search's hits. */
  async search(keyword: string): Promise<void> {
    const { noteList } = this.store;
    const { docApi, kb } = this.store.requireKb();
    const search = ++this.latest;
    this.selectedBefore ??= noteList.selectedNotes;
    let hits: DocEntity[] = [];
    let failure = "";
    try {
      hits = await docApi.search(keyword);
    } catch (err) {
      Logger.error("Failed to search", { err });
      failure = describeFailure(err, "error.failedToSearch", { [Code.Network]: "error.searchNeedsNetwork" });
    }
    if (search !== this.latest) return;
    if (failure) void toast.error(failure);
    // Each result starts in the server's order, which is by relevance.
    const key = `${kb.kbGuid}/search`;
    this.store.requireSettings().del(`sortType.${key}`);
    await noteList.setNotes(hits, { type: "searchResult", key, failure }, [], true);
  }

  async exit(): Promise<void> {
    const { category, noteList } = this.store;
    const { selectedBefore } = this;
    const item = category.selectedCategoryItem;
    this.drop();
    if (!selectedBefore || !item) return;
    noteList.setSelectedNotes([]);
    await category.setSelectedCategoryItem(item);
    // Reading thousands of notes takes a moment, and whoever has chosen one meanwhile stays there.
    if (!isSameCategory(item, category.selectedCategoryItem) || noteList.selectedNotes.length > 0) return;
    const guids = new Set(selectedBefore.map((note) => note.docGuid));
    const selected = noteList.notes.filter((note) => guids.has(note.docGuid));
    noteList.setSelectedNotes(selected);
    if (selected[0]) scrollToNote(selected[0]);
  }

  private drop(): void {
    this.latest++;
    this.selectedBefore = undefined;
  }
}
