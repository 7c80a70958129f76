import { getContainerBlocks, ROOT_CONTAINER, type DocBlock, type DocData } from "../doc/DocData.ts";

/** What a note shows, in reading order. */
export interface Shown {
  blocks: DocBlock[];
  /** Its containers, and the table or code block that holds each. The root has none. */
  holders: Map<string, DocBlock | undefined>;
}

/** The cells of a deleted table or row and the lines of a deleted code block stay in the document, but count as removed. */
export function readShown(doc: DocData): Shown {
  const shown: Shown = { blocks: [], holders: new Map() };
  const visit = (key: string, holder?: DocBlock) => {
    if (shown.holders.has(key)) return;
    shown.holders.set(key, holder);
    for (const block of getContainerBlocks(doc, key) ?? []) {
      shown.blocks.push(block);
      block.children?.forEach((child) => visit(child, block));
    }
  };
  visit(ROOT_CONTAINER);
  return shown;
}

/** The blocks between those that both lists share at their start and at their end. */
export function trim(
  before: readonly DocBlock[],
  after: readonly DocBlock[],
): { removed: DocBlock[]; added: DocBlock[] } {
  let start = 0;
  while (start < before.length && before[start] === after[start]) start++;
  let end = 0;
  while (end < Math.min(before.length, after.length) - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  return { removed: before.slice(start, before.length - end), added: after.slice(start, after.length - end) };
}
