import type { DocData } from "../doc/DocData.ts";
import { Characters } from "./Characters.ts";
import type { DocOp } from "./DocType.ts";

/** A place in the text of a block. */
export interface TextPlace {
  id: string;
  offset: number;
}

/**
 * Where a caret or an end of a selection belongs after somebody's operation: beside the letter that it stood behind, or
 * before for `isStart`, in whichever line that is now. Nothing when the whole text is gone.
 */
export function followPlace(doc: DocData, op: DocOp, place: TextPlace, isStart: boolean): TextPlace | undefined {
  const characters = new Characters();
  const result = characters.follow(doc, op);
  const line = result.before.get(place.id);
  if (!line) return place;
  const { after } = characters.findMoves(result, new Set([place.id]));
  const places = new Map<number | undefined, TextPlace>();
  for (const { block } of after)
    characters.of(block).forEach((number, offset) => places.set(number, { id: block.id, offset }));
  const letters = characters.of(line);
  const behind = places.get(letters.slice(place.offset).find((number) => places.has(number)));
  const before = places.get(letters.slice(0, place.offset).findLast((number) => places.has(number)));
  return behind && (isStart || !before) ? behind : before && { ...before, offset: before.offset + 1 };
}
