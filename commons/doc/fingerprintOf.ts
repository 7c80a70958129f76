import { mapValues } from "es-toolkit";
import { hashOf } from "../support/hashOf.ts";
import type { DocData } from "./DocData.ts";

/** A document shares with the next one what an edit has left alone. */
const known = new WeakMap<object, string>();

function remember(part: object, parts: () => unknown): string {
  let mark = known.get(part);
  if (mark === undefined) known.set(part, (mark = hashOf(parts())));
  return mark;
}

function markOf(part: unknown): unknown {
  if (typeof part !== "object" || part === null) return part;
  return remember(part, () => (Array.isArray(part) ? part.map(markOf) : part));
}

/** Tells whether two documents are the same without having both. */
export function fingerprintOf(doc: DocData): string {
  return remember(doc, () => mapValues(doc, markOf));
}
