import { hashOf } from "../support/hashOf.ts";
import type { DocData } from "./DocData.ts";

/** A document shares with the next one what an edit has left alone. */
const known = new WeakMap<object, string>();

function markOf(part: unknown): string {
  if (typeof part !== "object" || part === null) return hashOf(part);
  let mark = known.get(part);
  if (mark === undefined) known.set(part, (mark = Array.isArray(part) ? hashOf(part.map(markOf)) : hashOf(part)));
  return mark;
}

/** Tells whether two documents are the same without having both. */
export function fingerprintOf(doc: DocData): string {
  return hashOf(Object.fromEntries(Object.entries(doc).map(([key, part]) => [key, markOf(part)])));
}
