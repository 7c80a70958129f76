import type { TextSpan } from "../../../base/index.ts";

const segmenter = new Intl.Segmenter(undefined, { granularity: "grapheme" });

/** The whole character, as a reader sees it, that the unit at `index` belongs to: an emoji may be many units long. */
export function getGraphemeAt(text: string, index: number): TextSpan {
  const found = segmenter.segment(text).containing(index);
  return found ? { start: found.index, end: found.index + found.segment.length } : { start: index, end: index };
}
