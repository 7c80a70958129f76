// Saving a block reads its element, and a stored field that is missing from the result gets deleted. So the element
// also keeps what its markup cannot show: fields of a newer version, and the difference between "absent" and "false".
import type { BlockData } from "../text/BlockData.ts";

type Fields = Record<string, unknown>;

/** Always read from the page, so never worth keeping. */
const ALWAYS_SHOWN = new Set(["id", "type", "text", "quoted"]);

const keptByBlock = new WeakMap<HTMLElement, Fields>();

/** Call with the whole record whenever the element is drawn from one. */
export function keepFields(block: HTMLElement, data: Fields): void {
  const keys = Object.keys(data).filter((key) => data[key] !== undefined && !ALWAYS_SHOWN.has(key));
  if (keys.length > 0) keptByBlock.set(block, Object.fromEntries(keys.map((key) => [key, data[key]])));
  else keptByBlock.delete(block);
}

export function keepField(block: HTMLElement, key: string, value: unknown): void {
  keepFields(block, { ...keptByBlock.get(block), [key]: value });
}

export function getKeptField(block: HTMLElement, key: string): unknown {
  return keptByBlock.get(block)?.[key];
}

function isBlank(value: unknown): boolean {
  return Array.isArray(value) ? value.length === 0 : !value;
}

/** Lays what the page shows over the kept fields. A field shown as undefined goes, unless it was stored blank. */
export function mergeKeptFields(block: HTMLElement, shown: BlockData): BlockData {
  const data: BlockData = { id: shown.id, type: shown.type };
  for (const [key, value] of Object.entries(keptByBlock.get(block) ?? {})) {
    if (!(key in shown) || isBlank(value)) data[key] = typeof value === "object" ? structuredClone(value) : value;
  }
  for (const [key, value] of Object.entries(shown)) {
    if (value !== undefined) data[key] = value;
  }
  return data;
}
