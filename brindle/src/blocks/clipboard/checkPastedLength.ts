import { MAX_FRAME_BYTES } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { errorWithCode } from "../../interface/errors.ts";

/** What a line takes beside its text. */
const BYTES_PER_LINE = 100;

/** @throws when the text is longer than a note can be. Ask before it is converted: that alone could hold the page for minutes. */
export function checkPastedLength(editor: Editor, text: string): void {
  // Empty lines only part the paragraphs of Markdown.
  const counted = (at: number) => !editor.isMarkdownOnly() || text[at + 1] !== "\n";
  let lines = 1;
  for (let at = text.indexOf("\n"); at >= 0; at = text.indexOf("\n", at + 1)) if (counted(at)) lines++;
  if (new Blob([text]).size + lines * BYTES_PER_LINE > MAX_FRAME_BYTES)
    throw errorWithCode("The pasted text is too long for a note", "PasteTooLong");
}
