import { isPlainObject } from "es-toolkit";

function inOrder(_key: string, part: unknown): unknown {
  if (!isPlainObject(part)) return part;
  return Object.fromEntries(Object.entries(part).toSorted(([a], [b]) => (a < b ? -1 : 1)));
}

function mix(text: string, [first, second]: readonly [number, number] = [5381, 52_711]): [number, number] {
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    first = Math.imul(first, 33) ^ code;
    second = Math.imul(second, 31) ^ code;
  }
  return [first, second];
}

function toName([first, second]: readonly [number, number]): string {
  return (first >>> 0).toString(36) + (second >>> 0).toString(36);
}

/** Of what JSON can hold. The order of an object's keys doesn't matter. */
export function hashOf(value: unknown): string {
  return toName(mix(JSON.stringify(value, inOrder)));
}

/** Gives `hashOf([...start, last])` for any number of last parts, and reads the start only once. */
export function hashesOf(start: readonly unknown[]): (last: number) => string {
  const begun = mix(JSON.stringify(start, inOrder).slice(0, -1));
  return (last) => toName(mix(`,${last}]`, begun));
}
