import { matchItems } from "../../base/index.ts";
import { withoutMarks } from "./lineMark.ts";

/** By its words a line is known, however its marks, tags and blanks are written. */
export const toLetters = (line: string): string => withoutMarks(line).replace(/<[^<>]*>|&nbsp;|\s+/g, "");

const toKey = (line: string) => toLetters(line) || line;

/** Whether two lines are the same but for their marks, tags and blanks. */
export const isSameLine = (one: string, other: string): boolean => toKey(one) === toKey(other);

/** Finds the lines that two texts have in common. @returns For each line its place in the other text, or -1. */
export function matchLines(before: string[], after: string[]): number[] {
  const places = matchItems(before, after);
  let [start, otherStart] = [0, 0];
  for (let end = 0; end <= places.length; end++) {
    const otherEnd = end < places.length ? (places[end] ?? -1) : after.length;
    if (otherEnd < 0) continue;
    if (start < end && otherStart < otherEnd) {
      const matches = matchItems(before.slice(start, end).map(toKey), after.slice(otherStart, otherEnd).map(toKey));
      for (const [index, place] of matches.entries()) if (place >= 0) places[start + index] = otherStart + place;
    }
    [start, otherStart] = [end + 1, otherEnd + 1];
  }
  return places;
}
