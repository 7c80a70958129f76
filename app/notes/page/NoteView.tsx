import { isLiteNote } from "../../../base/index.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { LoadErrorPanel } from "../../viewers/LoadErrorPanel.tsx";
import { LoadingBar } from "../../viewers/LoadingBar.tsx";
import { CollabNoteEditor } from "../../viewers/editor/CollabNoteEditor.tsx";
import type { NoteViewProps } from "../../viewkit/NoteViewProps.ts";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

function ViewOnItsWay({ error }: { error?: Error }) {
  return error ? <LoadErrorPanel error={error} /> : <LoadingBar />;
}

const LiteMarkdownEditor = lazyComponent(
  async () => (await import("../../viewers/lite/LiteMarkdownEditor.tsx")).LiteMarkdownEditor,
  ViewOnItsWay,
);
const NormalNoteEditor = lazyComponent(
  async () => (await import("../../viewers/legacy/NormalNoteEditor.tsx")).NormalNoteEditor,
  ViewOnItsWay,
);

/** The view that fits the note's kind. */
export function NoteView(props: Omit<NoteViewProps, "className">) {
  const { type, deletedInfo } = props.note;
  const View = isCoEditNote(type) ? CollabNoteEditor : isLiteNote(type) ? LiteMarkdownEditor : NormalNoteEditor;
  // A note that comes back from the trash needs a new connection: the one it had could only read.
  return <View key={deletedInfo ? "deleted" : "live"} className="note-root-container" {...props} />;
}
