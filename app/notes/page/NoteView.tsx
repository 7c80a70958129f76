import { lazy, Suspense } from "react";
import { isCoEditNote, isLiteNote } from "../../store/notes/noteKinds.ts";
import { CollabNoteEditor } from "../../viewers/editor/CollabNoteEditor.tsx";
import type { NoteViewProps } from "../../viewkit/NoteViewProps.ts";

const LiteMarkdownEditor = lazy(async () => ({
  default: (await import("../../viewers/lite/LiteMarkdownEditor.tsx")).LiteMarkdownEditor,
}));
const NormalNoteEditor = lazy(async () => ({
  default: (await import("../../viewers/legacy/NormalNoteEditor.tsx")).NormalNoteEditor,
}));

/** The view that fits the note's kind. */
export function NoteView(props: Omit<NoteViewProps, "className">) {
  const { type, deletedInfo } = props.note;
  const View = isCoEditNote(type) ? CollabNoteEditor : isLiteNote(type) ? LiteMarkdownEditor : NormalNoteEditor;
  return (
    <Suspense>
      {/* A note that comes back from the trash needs a new connection: the one it had could only read. */}
      <View key={deletedInfo ? "deleted" : "live"} className="note-root-container" {...props} />
    </Suspense>
  );
}
