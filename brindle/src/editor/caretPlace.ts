import { followGap } from "../../../base/index.ts";
import { getBlockRichText } from "../blocks/blockElement.ts";
import { isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getAllBlocks, getAllBlocksInComplexBlock } from "../blocks/container/navigation.ts";
import type { Editor } from "./Editor.ts";

/** The caret's place among the texts of the page, whatever the ids of their blocks. */
interface CaretPlace {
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

export function getCaretPlace(editor: Editor): CaretPlace | undefined {
  const { startBlock, startOffset: offset = 0 } = editor.getSelectionDetail();
  const blocks = getTextBlocks(editor);
  const index = startBlock ? blocks.indexOf(startBlock) : -1;
  return index < 0 ? undefined : { texts: readTexts(blocks), index, offset };
}

/** Puts the caret where the same words are now. It enters the first text, which may be a title, only if it was there. */
export function restoreCaretPlace(editor: Editor, { texts, index, offset }: CaretPlace): void {
  const blocks = getTextBlocks(editor);
  const found = readTexts(blocks);
  const place = index === 0 ? 0 : Math.max(followGap(texts, found, index + 1) - 1, 1);
  const block = blocks[place];
  if (block) editor.selectBlock(block, followGap(texts[index] ?? "", found[place] ?? "", offset));
}
