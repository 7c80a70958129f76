import { getContainerBlocks, isContainerKey, ROOT_CONTAINER, type DocBlock, type DocData } from "../doc/DocData.ts";

/**
 * The containers that a note shows, in reading order, and the table or code block that holds each. The root has none. The
 * cells of a deleted table or row and the lines of a deleted code block stay in the document, but count as removed.
 */
export function readHolders(doc: DocData): Map<string, DocBlock | undefined> {
  const holders = new Map<string, DocBlock | undefined>([[ROOT_CONTAINER, undefined]]);
  // Long notes hold few tables, and most of them none.
  let left = Object.keys(doc).filter((key) => key !== ROOT_CONTAINER && isContainerKey(doc, key)).length;
  const visit = (key: string) => {
    for (const block of getContainerBlocks(doc, key) ?? []) {
      if (left === 0) return;
      for (const child of block.children ?? []) {
        if (holders.has(child)) continue;
        holders.set(child, block);
        if (isContainerKey(doc, child)) left--;
        visit(child);
      }
    }
  };
  visit(ROOT_CONTAINER);
  return holders;
}

/** The blocks between those that both lists share at their start and at their end, and how many they share at the start. */
export function trim(
  before: readonly DocBlock[],
  after: readonly DocBlock[],
): { start: number; removed: DocBlock[]; added: DocBlock[] } {
  let start = 0;
  while (start < before.length && before[start] === after[start]) start++;
  let end = 0;
  while (end < Math.min(before.length, after.length) - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  return { start, removed: before.slice(start, before.length - end), added: after.slice(start, after.length - end) };
}
