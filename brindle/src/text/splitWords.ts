const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });

/** Words, and the signs and blanks between them. Languages that write no blanks have words, too. */
export function splitWords(text: string): Intl.SegmentData[] {
  return Array.from(segmenter.segment(text));
}
