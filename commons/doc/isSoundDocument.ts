import { MAX_NESTING } from "./isNestedDeeply.ts";

type Fields = Record<string, unknown>;

function isNestedWithin(levels: number, value: unknown): boolean {
  if (typeof value !== "object" || value === null) return true;
  return levels > 0 && Object.values(value).every((child) => isNestedWithin(levels - 1, child));
}

function isRecord(value: unknown): value is Fields {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function isInsert(run: unknown): boolean {
  return isRecord(run) && typeof run.insert === "string" && !("retain" in run) && !("delete" in run);
}

function isBlock(block: unknown): boolean {
  if (!isRecord(block) || typeof block.id !== "string" || typeof block.type !== "string") return false;
  return block.text == null || (Array.isArray(block.text) && block.text.every(isInsert));
}

/** The blocks between those that both lists share at their start and at their end. */
function changedBlocks(blocks: unknown[], before: unknown): unknown[] {
  if (!Array.isArray(before)) return blocks;
  let start = 0;
  while (start < blocks.length && blocks[start] === before[start]) start++;
  let end = blocks.length;
  while (end > start && blocks[end - 1] === before[before.length - 1 - (blocks.length - end)]) end--;
  return blocks.slice(start, end);
}

/**
 * Whether clients can open this as a note: containers are lists of blocks, a text is inserts only, and nothing is
 * nested so deeply that walking it fails. What it shares with the document `before` was checked then and is skipped.
 */
export function isSoundDocument(doc: unknown, before: Fields = {}): boolean {
  if (!isRecord(doc) || !Array.isArray(doc.blocks) || !isRecord(doc.comments ?? {})) return false;
  if (doc.comments !== before.comments && !Object.values(doc.comments ?? {}).every(isRecord)) return false;
  return Object.entries(doc).every(([key, value]) => {
    if (value === before[key]) return true;
    const isContainer = (key === "blocks" || key.startsWith("_")) && Array.isArray(value);
    if (!isContainer) return isNestedWithin(MAX_NESTING, value);
    return changedBlocks(value, before[key]).every((block) => isBlock(block) && isNestedWithin(MAX_NESTING, block));
  });
}
