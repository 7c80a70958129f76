import type { Editor } from "../../editor/Editor.ts";
import type { RichTextDocument } from "../../text/RichTextDocument.ts";

/** What a rule of the quick input looks at. */
export interface QuickInputContext {
  editor: Editor;
  block: HTMLElement;
  /** What was just typed, a character or the result of a composition; empty for Enter. */
  typed: string;
  /** The plain text before the caret. Its length is the caret's offset. */
  before: string;
  /** The end of `before` that has one look: a pattern in it cannot reach over a box or into a link. */
  lastRun: string;
  after: RichTextDocument;
}

/** Changes the document if its pattern is there, and answers whether it was. */
export type QuickInputRule = (context: QuickInputContext) => boolean;
