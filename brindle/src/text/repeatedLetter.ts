// Of two letters that arrive at one place the later goes behind the other, so two people who type at one caret would mix
// theirs letter by letter. What follows text of the same writer is therefore sent together with the letter before it,
// which takes its own place once more: nobody else's can come between the two.
import Delta from "quill-delta";
import type { RichTextDocument } from "./RichTextDocument.ts";
import { RichTextOperations } from "./RichTextOperations.ts";
import { isBoxRun } from "./textRuns.ts";

/** In 16-bit units. */
const LONGEST_LETTER = 2;

/** The same change, with the letter before the inserted text in it. Only for a letter that this writer has written. */
export function repeatLetter(text: RichTextDocument, change: RichTextOperations): RichTextOperations {
  const offset = change.insertOffset;
  const before = text.toPlainText().slice(Math.max(offset - LONGEST_LETTER, 0), offset);
  const letter = Array.from(before).at(-1);
  const [run] = text.getOpAt(offset);
  if (!run || !letter || isBoxRun(run)) return change;
  const start = new Delta().retain(offset - letter.length);
  const again = start.insert(letter, run.attributes).delete(letter.length);
  return new RichTextOperations(again.compose(change.delta).ops);
}

/** What such a change comes to, for the carets in the text. */
export function withoutRepeatedLetter(text: RichTextDocument, change: RichTextOperations): RichTextOperations {
  const [inserted, removed] = change.ops.slice(-2);
  const isRepeating = inserted?.insert && removed?.delete && removed.delete <= LONGEST_LETTER;
  return isRepeating ? text.diff(text.clone().compose(change), change.endOffset) : change;
}
