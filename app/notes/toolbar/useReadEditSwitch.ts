import { useHotkeys } from "react-hotkeys-hook";
import { useAppStore } from "../../store/useAppStore.ts";
import { useCurrentNote } from "../NoteContext.ts";
import { canEditOwnNote } from "../noteKb.ts";
import { useNoteViewer } from "../NoteViewerHandle.ts";

/** The switch between reading and editing the page's note, with its hotkey. For an `observer`. */
export function useReadEditSwitch() {
  const store = useAppStore();
  const note = useCurrentNote();
  const viewer = useNoteViewer();
  const mode = store.noteViews.getNoteViewState(note.docGuid)?.operationMode;
  const canEdit = canEditOwnNote(store, note);

  const toggle = () => {
    if (!mode || !canEdit) return;
    viewer?.setReadOnly(mode === "readOrWrite");
    if (store.tabs.isTabExtraType(note, "style")) store.tabs.updateOpenTabExtra(note.docGuid);
  };
  // Not inside editable areas: the views pass the key on to the body themselves.
  useHotkeys("mod+e", toggle, {
    // A hidden tab must not even listen: each listener costs every key.
    enabled: store.tabs.isActiveNote(note.docGuid),
    enableOnFormTags: true,
    preventDefault: true,
  });
  return { mode, canEdit, toggle };
}
