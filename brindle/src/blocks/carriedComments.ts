// Words that take the place of commented ones take over their comments. A comment like "typo" asks for just that.
import { pickBy } from "es-toolkit";
import type { TextAttributes } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import type { RichTextOperations } from "../text/RichTextOperations.ts";
import { readBlockText } from "./blockData.ts";
import { getBlockId } from "./blockElement.ts";
import { isTextTypeBlock } from "./blockKinds.ts";
import { type BlockSelection, hasBlocks } from "./selection/SelectionDetail.ts";

/** Marks that went with selected words. The key that deletes these may go on to type in their place. */
interface LostMarks {
  event: unknown;
  blockId: string;
  offset: number;
  marks: TextAttributes;
}

const lastLost = new WeakMap<Editor, LostMarks>();

function readMarks(text: RichTextDocument): TextAttributes {
  const all: TextAttributes = Object.assign({}, ...text.ops.map(({ attributes }) => attributes));
  return pickBy(all, (_, key) => String(key) === "commentId" || String(key).startsWith("comment-"));
}

/** Stretches of the new text that differ, each with the marks that the old text had there. */
function findReplacements(before: RichTextDocument, change: RichTextOperations) {
  const found: { start: number; end: number; marks: TextAttributes }[] = [];
  let [from, to] = [0, 0];
  let isOpen = false;
  for (const { insert, delete: deleted = 0, retain, attributes } of change.ops) {
    const kept = typeof retain === "number" ? retain : 0;
    const isChanged = kept === 0 || attributes !== undefined;
    if (isChanged && !isOpen) found.push({ start: to, end: to, marks: {} });
    isOpen = isChanged;
    const last = found.at(-1);
    const taken = kept + deleted;
    if (isChanged && last && taken > 0) Object.assign(last.marks, readMarks(before.sub(from, taken)));
    from += taken;
    to += kept + (typeof insert === "string" ? insert.length : 0);
    if (isChanged && last) last.end = to;
  }
  return found;
}

/** Deletes what is selected. Lines that go as a whole take their comments along in any case. */
export function clearingCommentedText(editor: Editor, detail: BlockSelection, clear: () => void): void {
  // Only a note with comments has their panel.
  if (!editor.commentsContainer) return clear();
  const { startBlock, startOffset, endBlock, endOffset } = detail;
  const read = (block: HTMLElement, start: number, end: number): TextAttributes => {
    if (!isTextTypeBlock(block)) return {};
    const text = readBlockText(block);
    return readMarks(text.sub(start, (end < 0 ? text.getLength() : end) - start));
  };
  const marks =
    startBlock === endBlock
      ? read(startBlock, startOffset, endOffset)
      : { ...read(startBlock, startOffset, -1), ...read(endBlock, 0, endOffset) };
  clear();
  const caret = editor.getSelectionDetail();
  if (!hasBlocks(caret)) return;
  lastLost.set(editor, {
    event: editor.lastEvent,
    blockId: getBlockId(caret.startBlock),
    offset: caret.startOffset,
    marks,
  });
}

/** The text after the user's own change, with the comments that would otherwise have lost all their words in the block. */
export function carryComments(
  editor: Editor,
  blockId: string,
  before: RichTextDocument,
  after: RichTextDocument,
  change: RichTextOperations,
): RichTextDocument {
  const lost = lastLost.get(editor);
  lastLost.delete(editor);
  const isGoingOn = lost?.event === editor.lastEvent && lost?.blockId === blockId;
  if (!isGoingOn && Object.keys(readMarks(before)).length === 0) return after;

  const left = readMarks(after);
  return findReplacements(before, change).reduce((text, { start, end, marks }) => {
    const all = isGoingOn && lost.offset === start ? { ...lost.marks, ...marks } : marks;
    const gone = Object.entries(all).filter(([key]) => !(key in left));
    return gone.reduce(
      (marked, [key, value]) => (start < end ? marked.addStyle(start, end, key, value) : marked),
      text,
    );
  }, after.clone());
}
