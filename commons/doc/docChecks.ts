import { assert } from "../support/assert.ts";
import type { DocBlock, DocData } from "./DocData.ts";

const MOST_BLOCKS_FOR_TEMPLATE = 5;

/** In UTF-16 code units; only the root container counts. */
export function getDocTextLength(doc: DocData): number {
  assert(doc?.blocks, "no blocks");
  let length = 0;
  for (const block of doc.blocks) {
    for (const op of block.text ?? []) length += op.insert.length;
  }
  return length;
}

export function isEmptyTextBlock(block: DocBlock): boolean {
  return (block.type === "text" || block.type === "list") && !block.text?.length;
}

export function isEmptyDoc(doc: DocData): boolean {
  const [first] = doc.blocks;
  assert(first, "a document without a block");
  return doc.blocks.length === 1 && isEmptyTextBlock(first);
}

/** True for a note that has nothing but a title and a few empty lines. */
export function isEmptyDocForAddingTemplate({ blocks }: DocData): boolean {
  return (
    blocks.length <= MOST_BLOCKS_FOR_TEMPLATE &&
    blocks.every((block, index) => (index === 0 && block.type === "text" && block.heading) || isEmptyTextBlock(block))
  );
}
