import type { DocChanges, DocEntity } from "../../../sdk/index.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { useAppStore } from "../../store/useAppStore.ts";

/** Changes fields of the page's note, starting from its stored record, and shows that in the list and the tabs. */
export function useNoteChange(): (change: (stored: DocEntity) => DocChanges) => Promise<void> {
  const { noteList } = useAppStore();
  const { docGuid } = useCurrentNote();
  const { docApi } = useNoteKbServices();
  return async (change) => {
    noteList.updateNote(await docApi.updateDocInfo(docGuid, change(await docApi.getDoc(docGuid))));
  };
}
