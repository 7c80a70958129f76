import { assert } from "../../../commons/index.ts";

export { delay as wait } from "../../../base/index.ts";

const DATA_PREFIX = "data-";
export const INLINE_STYLE_PREFIX = "inline-style-";

/** The values of an enumeration of strings, or the member names of a numeric one. */
export function getAllEnumValues(enumeration: Record<string, string | number>): string[] {
  return Object.values(enumeration).filter((value) => typeof value === "string");
}

/** "userId" gives "data-user-Id", which an HTML element stores in lower case. */
export function dataKeyFromCamelKey(key: string): string {
  return DATA_PREFIX + key.replace(/./gu, (char) => (char === char.toLowerCase() ? char : `-${char}`));
}

/** "data-user-id" gives "userId"; a name that is no data attribute gives "". */
export function dataKeyToCamelKey(name: string): string {
  if (!name.startsWith(DATA_PREFIX)) return "";
  const parts = name.slice(DATA_PREFIX.length).split("-");
  return parts.map((part, index) => (index ? part.charAt(0).toUpperCase() + part.slice(1) : part)).join("");
}

/** The CSS declaration for a text attribute such as "inline-style-color". */
export function getInlineStyle(key: string, value: string): string {
  assert(key.startsWith(INLINE_STYLE_PREFIX), `not an inline style: ${key}`);
  return `${key.slice(INLINE_STYLE_PREFIX.length)}: ${value}`;
}
