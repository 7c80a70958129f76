import type { AppStore } from "../../store/AppStore.ts";
import type { ListState } from "./listRules.ts";

export function readListState({ noteList, display, sync, loading }: AppStore): ListState {
  return {
    type: noteList.notesOptions.type,
    count: noteList.notes.length,
    filtered: display.filterMarkers.length > 0,
    loading,
    synced: sync.lastSync !== 0,
  };
}
