import type { AppStore } from "../../store/AppStore.ts";
import type { ListState } from "./listRules.ts";

/** Between two knowledge bases the list is empty without having been read. */
export function awaitsFirstQuery({ noteList, category, initializingKb }: AppStore): boolean {
  return initializingKb || (noteList.notesOptions.key === "empty" && !!category.queryingNotesCategoryItem);
}

export function readListState(store: AppStore): ListState {
  const { noteList, display, sync } = store;
  const synced = sync.lastSync !== 0;
  return {
    type: noteList.notesOptions.type,
    count: noteList.notes.length,
    filtered: display.filterMarkers.length > 0,
    loading: store.loading || (synced && awaitsFirstQuery(store)),
    synced,
  };
}
