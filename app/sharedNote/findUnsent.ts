import { type DocBlock, type DocData, getContainerBlocks } from "../../commons/index.ts";

/** A block's words, pictures and cells, without what doesn't matter to whoever wrote them. */
function contentOf(doc: DocData, { text, embedData, children = [] }: DocBlock): string {
  const inside = children.map((id) => getContainerBlocks(doc, id)?.map((block) => contentOf(doc, block)));
  return JSON.stringify([text, embedData, inside]);
}

/** The blocks and the comments of `mine` that the note lacks. */
export function findUnsent(mine: DocData, note: DocData): DocData {
  const known = new Set(note.blocks.map((block) => contentOf(note, block)));
  const blocks = mine.blocks.filter((block) => !known.has(contentOf(mine, block)));
  const said = Object.values(mine.comments ?? {}).filter(({ id }) => !note.comments?.[id]);
  return { ...mine, blocks: [...blocks, ...said.flatMap((comment) => comment.blocks)], comments: {} };
}
