/*
 * Builds the small editor that holds one comment, as a child of the note's editor. The child
 * starts from the note's options without those in the list below, and later entries in the object
 * override earlier ones.
 */
import { omit } from "es-toolkit";
import type { DocData } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import type { EditorCallbacks } from "../editor/EditorCallbacks.ts";
import { getInnerCallbacks } from "../editor/innerCallbacks.ts";
import { uploadForComment } from "../editor/uploads/uploads.ts";
import { t } from "../locale/i18n.ts";

export const MAX_COMMENT_LENGTH = 800;

/** These stand for the note's own elements, widgets and state. */
const NOTE_OPTIONS = [
  "defaultRootElement",
  "defaultRootContainerExtendElement",
  "textToolbar",
  "contextMenu",
  "floatMenu",
  "initLocalDataOps",
  "lineNumber",
] as const;

/** Makes the editor of one comment's content in `host`, which must be on the page. */
export function createCommentContent(
  editor: Editor,
  host: HTMLElement,
  content: DocData,
  readonly: boolean,
  callbacks: EditorCallbacks = {},
): Editor {
  // The order of the entries matters: fixed settings come after the copied options, so that the
  // note cannot override them.
  return editor.createChildLocalEditor(host, content, {
    ...omit(editor.options, NOTE_OPTIONS),
    themeMode: editor.themeMode,
    readonly,
    titleInEditor: false,
    placeholder: t("comment.replyPlaceholder"),
    hideBlockMenuButton: true,
    hideBlockIcon: true,
    maxLength: MAX_COMMENT_LENGTH,
    callbacks: {
      ...getInnerCallbacks(editor),
      onBeforeUploadResource: undefined,
      // Uploads go through the note's editor, not the child; a caller's own callback of this name
      // still wins.
      onUploadResource: (_child, file) => uploadForComment(editor, file),
      ...callbacks,
    },
  });
}
