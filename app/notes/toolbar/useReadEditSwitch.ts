import { useAppStore } from "../../store/useAppStore.ts";
import { useHotkey } from "../../uikit/window/useHotkey.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { canEditOwnNote } from "../../viewkit/noteKb.ts";
import { useNoteViewer } from "../../viewkit/NoteViewerHandle.ts";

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
  useHotkey("mod+e", toggle, {
    enabled: store.tabs.isActiveNote(note.docGuid),
    except: (target) => target.isContentEditable,
    preventDefault: true,
  });
  return { mode, canEdit, toggle };
}
