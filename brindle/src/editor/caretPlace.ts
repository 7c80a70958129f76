import { followGap } from "../../../base/index.ts";
import { getBlockId, getBlockRichText } from "../blocks/blockElement.ts";
import { isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getAllBlocks, getAllBlocksInComplexBlock } from "../blocks/container/navigation.ts";
import { getFoldingHeading } from "../blocks/HeadingBlock.ts";
import type { Editor } from "./Editor.ts";

/** The caret's place among the texts of the page. */
interface CaretPlace {
  ids: string[];
  texts: string[];
  index: number;
  offset: number;
}

function getTextBlocks(editor: Editor): HTMLElement[] {
  return getAllBlocks(editor.rootContainer())
    .flatMap((block) => [block, ...getAllBlocksInComplexBlock(block)])
    .filter(isTextTypeBlock);
}

function readTexts(blocks: HTMLElement[]): string[] {
  return blocks.map((block) => getBlockRichText(block).toPlainTextWithFillChar());
}

/**
 * Gives a function that leads back to where the user is now: the same words, or what is near them if they are gone, or the
 * heading that has been folded over them. It tells whether there was a way.
 */
export function keepPlace(editor: Editor): () => boolean {
  const selection = editor.saveSelectionState();
  const place = getCaretPlace(editor);
  return () => {
    const isFound = editor.restoreSelectionState(selection);
    if (!isFound && place) restoreCaretPlace(editor, place);
    const { endBlock } = editor.getSelectionDetail();
    const heading = endBlock && getFoldingHeading(endBlock);
    if (heading) editor.selectBlock(heading, 0);
    return isFound || place !== undefined;
  };
}

export function getCaretPlace(editor: Editor): CaretPlace | undefined {
  const { startBlock, startOffset: offset = 0 } = editor.getSelectionDetail();
  const blocks = getTextBlocks(editor);
  const index = startBlock ? blocks.indexOf(startBlock) : -1;
  return index < 0 ? undefined : { ids: blocks.map(getBlockId), texts: readTexts(blocks), index, offset };
}

/**
 * Puts the caret where the same words are now, or at the end of the nearest line above if its own is gone. It enters the
 * first text, which may be a title, only if it was there or nothing else is left.
 */
export function restoreCaretPlace(editor: Editor, { ids, texts, index, offset }: CaretPlace): void {
  const blocks = getTextBlocks(editor);
  const found = readTexts(blocks);
  const above = new Set(ids.slice(0, index + 1));
  const left = blocks.findLastIndex((block) => above.has(getBlockId(block)));
  const near = left < 0 ? followGap(texts, found, index + 1) - 1 : left;
  const place = index === 0 ? 0 : Math.min(Math.max(near, 1), blocks.length - 1);
  const block = blocks[place];
  if (!block) return;
  if (left < 0) editor.selectBlock(block, followGap(texts[index] ?? "", found[place] ?? "", offset));
  else editor.selectBlock(block, place === left ? -1 : 0);
}
