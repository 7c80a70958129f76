import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { CollabNoteEditor } from "../editor/CollabNoteEditor.tsx";
import type { NoteViewProps } from "../NoteViewProps.ts";
import { StoredPageView } from "../views/StoredPageView.tsx";

/** The view that fits the note's kind. */
export function NoteView(props: Omit<NoteViewProps, "className">) {
  const View = isCoEditNote(props.note.type) ? CollabNoteEditor : StoredPageView;
  // A note that comes back from the trash needs a new connection: the one it had could only read.
  return <View key={props.note.deletedInfo ? "deleted" : "live"} className="note-root-container" {...props} />;
}
