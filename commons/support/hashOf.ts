import { isPlainObject } from "es-toolkit";

function inOrder(_key: string, part: unknown): unknown {
  if (!isPlainObject(part)) return part;
  return Object.fromEntries(Object.entries(part).toSorted(([a], [b]) => (a < b ? -1 : 1)));
}

/** Of what JSON can hold. The order of an object's keys doesn't matter. */
export function hashOf(value: unknown): string {
  const text = JSON.stringify(value, inOrder);
  let [first, second] = [5381, 52_711];
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    first = Math.imul(first, 33) ^ code;
    second = Math.imul(second, 31) ^ code;
  }
  return (first >>> 0).toString(36) + (second >>> 0).toString(36);
}
