import type { DocBlock, DocData } from "./DocData.ts";
import { ROOT_CONTAINER } from "./DocData.ts";
import { toPlainText } from "../text/richText.ts";

function listOf<Item>(value: unknown): Item[] {
  return Array.isArray(value) ? (value as Item[]) : [];
}

/** The ids of the block's own threads, those of its pictures, then those in its text. */
export function threadsOfBlock({ comments, embedData, text }: DocBlock): unknown[] {
  const ids = listOf(comments).slice();
  for (const [key, value] of Object.entries(embedData ?? {})) if (key.endsWith("_comments")) ids.push(...listOf(value));
  for (const { attributes } of listOf<{ attributes?: Record<string, unknown> }>(text)) {
    for (const key in attributes) if (key === "commentId" || key.startsWith("comment-")) ids.push(attributes[key]);
  }
  return ids;
}

interface BlockPlace {
  key: string;
  index: number;
  block: DocBlock;
}

/** All blocks that show, in the order of the note. It passes over the damage that the strict walkers refuse. */
export function blocksInOrder(doc: DocData): BlockPlace[] {
  const places: BlockPlace[] = [];
  const walked = new Set<string>();
  const walk = (key: string) => {
    if (walked.has(key)) return;
    walked.add(key);
    listOf<DocBlock>(doc[key]).forEach((block, index) => {
      places.push({ key, index, block });
      listOf<string>(block.children).forEach(walk);
    });
  };
  walk(ROOT_CONTAINER);
  return places;
}

/**
 * An earlier version with what has been said since. A thread that the version doesn't know goes to the block in which it
 * is now, and is left out when the version lacks that too. A line that has been moved since is known by its text.
 */
export function withLaterDiscussions(version: DocData, present: DocData): DocData {
  const result = structuredClone(version);
  const blocks = blocksInOrder(result).map(({ block }) => block);
  const textOf = ({ text }: DocBlock) => toPlainText(listOf(text));
  const [byId, byText] = [new Map(blocks.map((block) => [block.id, block])), new Map<string, DocBlock>()];
  for (const block of blocks) if (textOf(block)) byText.set(textOf(block), block);
  const anchored = new Set(blocks.flatMap(threadsOfBlock));
  for (const { block } of blocksInOrder(present)) {
    const home = byId.get(block.id) ?? byText.get(textOf(block));
    for (const groupId of threadsOfBlock(block)) {
      if (!home || anchored.has(groupId)) continue;
      anchored.add(groupId);
      home.comments = [...(home.comments ?? []), String(groupId)];
    }
  }
  const said = Object.entries(present.comments ?? {}).filter(([, { groupId }]) => anchored.has(groupId));
  result.comments = { ...result.comments, ...Object.fromEntries(said) };
  return result;
}
