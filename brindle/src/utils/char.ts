// The tests look at the first UTF-16 unit of their argument.
import { assert } from "../../../commons/index.ts";

export function isNumber(text: string): boolean {
  return /^\d/.test(text);
}

export function isLetter(text: string): boolean {
  const char = text.charAt(0);
  return char.toUpperCase() !== char.toLowerCase() || /\p{L}/u.test(char);
}

export function isSpace(text: string): boolean {
  return /^[\t\n\v\f\r \u00a0]/.test(text);
}

export function isCJK(text: string): boolean {
  return /^[\u3040-\u318f\u3300-\u337f\u3400-\u3d2d\u4e00-\u9fff\uf900-\ufaff\uac00-\ud7af]/.test(text);
}

/** Removes the runs of one character at both ends. */
export function trimChar(text: string, char: string): string {
  assert(char.length === 1, `not one character: ${char}`);
  let start = 0;
  let end = text.length;
  while (start < end && text[start] === char) start++;
  while (end > start && text[end - 1] === char) end--;
  return text.slice(start, end);
}
