import { claimsTooManyCells } from "../doc/claimsTooManyCells.ts";
import type { DocData } from "../doc/DocData.ts";

const TEXT_TYPES = new Set(["text", "heading", "list", "code-line"]);

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function isInsert(op: unknown): boolean {
  if (!isRecord(op) || typeof op.insert !== "string" || "retain" in op || "delete" in op) return false;
  return op.attributes === undefined || isRecord(op.attributes);
}

/** `seen` keeps a container from being named twice, which includes naming itself. */
function checkContainer(doc: Record<string, unknown>, key: string, seen: Set<string>): void {
  const blocks = Object.hasOwn(doc, key) ? doc[key] : undefined;
  if (!Array.isArray(blocks) || seen.has(key)) throw new Error("a container is missing or named twice");
  seen.add(key);
  for (const block of blocks as unknown[]) {
    if (!isRecord(block) || typeof block.id !== "string" || typeof block.type !== "string") {
      throw new Error("a block lacks its id or type");
    }
    if (TEXT_TYPES.has(block.type) && block.text === undefined) block.text = [];
    const { text = [], children = [] } = block;
    if (!Array.isArray(text) || !text.every(isInsert)) throw new Error("a text is not a list of inserts");
    if (!Array.isArray(children)) throw new Error("the children of a block are not a list");
    const [rows, cols] = [Number(block.rows) || 1, Number(block.cols) || 1];
    if (block.type === "table" && claimsTooManyCells(rows, cols, children.length))
      throw new Error("a table is too large");
    for (const child of children as unknown[]) {
      if (typeof child !== "string" || !child.startsWith("_") || child === "__proto__")
        throw new Error("bad container id");
      checkContainer(doc, child, seen);
    }
  }
}

/**
 * Reads the JSON of a document that any web page may have put into the clipboard. Unknown block types pass.
 * @throws when it is not JSON or not shaped like a document.
 */
export function parseForeignDoc(json: string): DocData {
  const doc: unknown = JSON.parse(json);
  if (!isRecord(doc)) throw new Error("not a document");
  checkContainer(doc, "blocks", new Set());
  if (!isRecord(doc.comments)) doc.comments = {};
  if (!isRecord(doc.meta)) delete doc.meta;
  return doc as DocData;
}
