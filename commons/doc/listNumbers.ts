import { isListDocBlock, type DocData } from "./DocData.ts";
import { parseDoc } from "./parseDoc.ts";

const ROMAN_DIGITS = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
});
const LARGEST_ROMAN = 3999;

function toLetters(number: number): string {
  let letters = "";
  for (let rest = number; rest > 0; rest = Math.floor((rest - 1) / 26)) {
    letters = String.fromCharCode(97 + ((rest - 1) % 26)) + letters;
  }
  return letters;
}

function toRoman(number: number): string {
  let roman = "";
  let rest = number;
  for (const [digit, value] of ROMAN_DIGITS) {
    roman += digit.repeat(Math.floor(rest / value));
    rest %= value;
  }
  return roman;
}

/** The label of a numbered item, without its ".": digits, letters and roman numerals take turns by level. */
export function getListNumber(level: number, start: number): string {
  if (!Number.isSafeInteger(start) || start < 1) return String(start);
  if (level % 3 === 2) return toLetters(start);
  return level % 3 === 0 && start <= LARGEST_ROMAN ? toRoman(start) : String(start);
}

/** Numbers the ordered items of each group in the root container from 1, in place. */
export function resetListStart(doc: DocData): void {
  const counts = new Map<string, number>();
  parseDoc(doc, {
    onBeginBlock(_doc, _id, _type, block) {
      if (!isListDocBlock(block) || !block.ordered) return;
      block.start = (counts.get(block.groupId) ?? 0) + 1;
      counts.set(block.groupId, block.start);
    },
  });
}
