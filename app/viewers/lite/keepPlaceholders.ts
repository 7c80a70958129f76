import {
  type DocBlock,
  type DocData,
  getContainerBlocks,
  isContainerKey,
  isPlaceholder,
} from "../../../commons/index.ts";

/**
 * The document with those placeholders of an older state that it lacks, where they stood: a Markdown text has none, and
 * the files still come.
 */
export function keepPlaceholders(doc: DocData, older: DocData): DocData {
  const kept: DocData = { ...doc };
  for (const key of Object.keys(older)) {
    const [blocks, olderBlocks] = [getContainerBlocks(doc, key), getContainerBlocks(older, key) ?? []];
    if (!blocks || !isContainerKey(older, key) || !olderBlocks.some(isPlaceholder)) continue;
    const known = new Set(blocks.map(({ id }) => id));
    const followers = new Map<string | undefined, DocBlock[]>();
    let previous = blocks[0]?.id;
    for (const block of olderBlocks) {
      if (known.has(block.id)) previous = block.id;
      else if (isPlaceholder(block)) followers.set(previous, [...(followers.get(previous) ?? []), block]);
    }
    kept[key] = blocks.flatMap((block) => [block, ...(followers.get(block.id) ?? [])]);
  }
  return kept;
}
