// What was typed into the comment dialog and not sent, for as long as the window lives.
import type { DocData } from "../../../commons/index.ts";

export interface CommentDraft {
  markdown: string;
  /** For the editor: Markdown would lose a mention's member. */
  doc: DocData;
}

/** By user and note. */
export const commentDrafts = new Map<string, CommentDraft>();
