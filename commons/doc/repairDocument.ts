import { isRichDocument } from "../text/richText.ts";
import type { DocBlock, DocData, TextChangeOp, TextOp } from "./DocData.ts";

function isBlockList(value: unknown): value is DocBlock[] {
  if (!Array.isArray(value)) return false;
  const first = value[0] as Partial<DocBlock> | null | undefined;
  return typeof first?.id === "string" && typeof first.type === "string";
}

function hasDamagedText(block: DocBlock | null): boolean {
  return Array.isArray(block?.text) && !isRichDocument(block.text);
}

function isPlainInsert(op: TextChangeOp | null): op is TextOp {
  return Boolean(op?.insert) && op?.retain === undefined && op?.delete === undefined;
}

/** Drops everything but inserts from damaged texts, in a copy. A sound document comes back as the very same object. */
export function repairDocument(doc: DocData): DocData {
  if (!Object.values(doc).some((value) => isBlockList(value) && value.some(hasDamagedText))) return doc;
  const repaired = structuredClone(doc);
  for (const [key, blocks] of Object.entries(repaired)) {
    if (!isBlockList(blocks)) continue;
    for (const block of blocks.filter(hasDamagedText)) {
      const text = block.text?.filter(isPlainInsert);
      console.warn(`fix document[${key}] from ${JSON.stringify(block.text)} to ${JSON.stringify(text)}`);
      block.text = text;
    }
  }
  return repaired;
}
