/** Where a word-wise move of the caret ends. Spaces and boxes part words; the move goes past the first it meets. */
import { FILL_CHAR, SPACE_CHAR } from "../../constant/characters.ts";
import { convertToTextWithFillChar } from "./textLength.ts";

const BOUNDARIES = new Set([" ", SPACE_CHAR, FILL_CHAR]);

export function getPreviousWordOffset(textElement: HTMLElement, offset: number): number {
  const text = convertToTextWithFillChar(textElement);
  let index = (offset === -1 ? text.length : offset) - 1;
  while (index > 0 && !BOUNDARIES.has(text.charAt(index))) index--;
  return Math.max(index, 0);
}

export function getNextWordOffset(textElement: HTMLElement, offset: number): number {
  const text = convertToTextWithFillChar(textElement);
  let index = offset === -1 ? text.length : offset;
  while (index < text.length && !BOUNDARIES.has(text.charAt(index))) index++;
  return Math.min(index + 1, text.length);
}
