import { observer } from "mobx-react-lite";
import { useCallback } from "react";
import type { DocEntity } from "../../../sdk/index.ts";
import { NoteList } from "../../notes/list/NoteList.tsx";
import { DateType } from "../../notes/list/NoteRow.tsx";
import { SortType } from "../../store/noteList/sortNotes.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import type { SelectionSource } from "../../uikit/list/VirtualList.tsx";
import { showsFolder } from "./showsFolder.ts";

/** The store's note list, as the user's settings want it shown. */
export const NoteListContainer = observer(function NoteListContainer() {
  const { noteList, display, category, tabs, kb } = useAppStore();
  const { type, sortType = SortType.DateModifiedDesc } = noteList.notesOptions;
  const isSearch = type === "searchResult";
  const byModification = sortType === SortType.DateModifiedAsc || sortType === SortType.DateModifiedDesc;

  const select = (notes: DocEntity[], cause: SelectionSource) => {
    noteList.setSelectedNotes(notes);
    const [note] = notes;
    if (note && notes.length === 1 && cause === "mouse") {
      tabs.openNote(note, { openInNewTab: display.openNoteInNewTabAlways });
    }
  };
  const openInNewTabs = useCallback((notes: readonly DocEntity[]) => tabs.openNotesInNewTab(notes), [tabs]);

  return (
    <NoteList
      className="orvella-middle-pane-note-list"
      notes={noteList.notes}
      selectedNotes={noteList.selectedNotes}
      showTitleOnly={display.noteListShowTitleOnly && !isSearch}
      showAbstract={display.noteListShowAbstract || isSearch}
      showCoverImage={display.noteListShowCoverImage}
      showFavorite={type !== "favorite"}
      showFolder={display.showSubfolderNotes || showsFolder(kb?.kb.type, type, category.selectedCategoryItem)}
      dateType={byModification ? DateType.Modified : DateType.Created}
      onNotesSelect={select}
      onOpenInNewTab={openInNewTabs}
    />
  );
});
