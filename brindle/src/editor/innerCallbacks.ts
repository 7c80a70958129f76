import { omit } from "es-toolkit";
import type { Editor } from "./Editor.ts";
import type { EditorCallbacks } from "./EditorCallbacks.ts";

/** The host takes these for news of its note. */
const NOTE_REPORTS = [
  "onLoad",
  "onError",
  "onSave",
  "onChange",
  "onBlur",
  "onKeyDown",
  "onStatusChanged",
  "onReadonlyChange",
  "onSelectionChanged",
  "onCommandStatusChanged",
  "onTitleChanged",
  "onUpdateToc",
  "onUpdateLayout",
] as const;

/** The host's callbacks for an editor that shows a piece of the note, such as a comment or an earlier version. */
export function getInnerCallbacks(editor: Editor): EditorCallbacks {
  return {
    ...omit(editor.callbacks, NOTE_REPORTS),
    onBuildResourceUrl: (_inner, name, fileName) => editor.buildResourceUrl(name, fileName),
  };
}
