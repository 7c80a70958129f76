import { findMatches } from "../../../base/index.ts";
import { readBlockText } from "../blocks/blockData.ts";
import { isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getBlockTextLength } from "../blocks/blockText.ts";
import { writeBlockText } from "../blocks/selection/blockTextEdits.ts";
import { rewritingManyTexts } from "../blocks/text-element/keepSelection.ts";
import type { Editor } from "../editor/Editor.ts";
import {
  getCurrentHighligh,
  getCurrentHighlighIndex,
  getHighlightCount,
  gotoHighlight,
  highlightText,
  isReadonlyHighlight,
  locateHighlight,
} from "./highlight.ts";
import {
  addMark,
  FOUND_CLASS,
  getBlockMarks,
  getMarkBlock,
  getMarkSpan,
  inOnePass,
  removeBlockMarks,
  REPLACED_CLASS,
} from "./marks.ts";

/**
 * Replaces the current match, and makes the one behind the replacement current. A match in a box stays as it is.
 * @returns false when there is none, when its block may not be changed, or when its text has changed since the search.
 */
export function replaceCurrentHighlightText(editor: Editor, search: string, replacement: string): boolean {
  const mark = getCurrentHighligh(editor);
  const block = mark && getMarkBlock(mark);
  if (!mark || !block || !editor.isBlockWritable(block)) return false;
  if (isReadonlyHighlight(mark)) return true;

  const text = readBlockText(block);
  const { start, end } = locateHighlight(mark, block);
  const marked = text.toPlainTextWithFillChar().slice(start, end);
  const [match] = findMatches(marked, search);
  if (match?.start !== 0 || match.end !== marked.length) return false;

  const firstOfBlock = getCurrentHighlighIndex(editor) - getBlockMarks(block, FOUND_CLASS).indexOf(mark);
  const earlier = getBlockMarks(block, REPLACED_CLASS);
  editor.inUndoGroup(() => writeBlockText(block, text.replace(start, end, replacement)));
  removeBlockMarks(block, FOUND_CLASS);
  removeBlockMarks(block, REPLACED_CLASS);
  inOnePass(() => {
    highlightText(block, search);
    // The text may have wrapped anew. Those behind this one have moved with it.
    for (const span of earlier.map(getMarkSpan)) {
      const shift = span.start >= end ? replacement.length - marked.length : 0;
      if (span.end <= start || span.start >= end) markReplaced(block, span.start + shift, span.end - span.start);
    }
    markReplaced(block, start, replacement.length);
  });

  const passed = getBlockMarks(block, FOUND_CLASS).filter(
    (found) => !isReadonlyHighlight(found) && getMarkSpan(found).start < start + replacement.length,
  );
  gotoHighlight(editor, (firstOfBlock + passed.length) % getHighlightCount(editor));
  return true;
}

/** One undo step. Blocks that may not be changed are passed over. @returns how many matches were replaced. */
export function replaceAll(editor: Editor, search: string, replacement: string): number {
  if (editor.isReadOnly()) return 0;
  let count = 0;
  const replaceIn = (block: HTMLElement) => {
    const text = readBlockText(block);
    const matches = text.findAll(search);
    if (matches.length === 0 || !editor.isBlockWritable(block)) return;
    const replaced = text.replaceAll(search, replacement);
    if (replaced.toPlainText() === text.toPlainText()) return;
    writeBlockText(block, replaced);
    count += matches.length;
    removeBlockMarks(block, REPLACED_CLASS);
    let growth = 0;
    for (const { start, end } of matches) {
      markReplaced(block, start + growth, replacement.length);
      growth += replacement.length - (end - start);
    }
  };
  const blocks = editor.getAllBlocks({ deep: true }).filter(isTextTypeBlock);
  inOnePass(() => editor.inUndoGroup(() => rewritingManyTexts(() => blocks.forEach(replaceIn))));
  return count;
}

function markReplaced(block: HTMLElement, start: number, length: number): void {
  const end = start + length;
  // An earlier mark may be older than the last edit of its text.
  if (length > 0 && end <= getBlockTextLength(block)) addMark({ block, className: REPLACED_CLASS, start, end });
}
