/** What Markdown has between the letters of its text. */
const MARKS = /\]\([^()\s]*\)|\]|[^\p{L}\]]+/gu;
const WORDS_LENGTH = 24;
const SEARCHED_LENGTH = 1000;

/** Where the words behind this place of a text stand in its other form: rendered, or as Markdown. */
export function followWords(text: string, offset: number, other: string): number | undefined {
  const [before = "", after = "", letters = ""] = [text.slice(0, offset), text.slice(offset), other].map((part) =>
    part.replace(MARKS, ""),
  );
  const all = before + after;
  // Some words exist in one form only, as the name of a picture does. Then those behind them are taken.
  const end = Math.min(before.length + SEARCHED_LENGTH, all.length);
  for (let start = before.length; start < end; start += WORDS_LENGTH) {
    const words = all.slice(start, start + WORDS_LENGTH);
    let [hit, found] = [-1, -1];
    // The same words may come often.
    do [hit, found] = [all.indexOf(words, hit + 1), letters.indexOf(words, found + 1)];
    while (hit < start && found >= 0);
    if (found < 0) continue;
    for (const { 0: mark, index } of other.matchAll(MARKS)) {
      if (index > found) break;
      found += mark.length;
    }
    return found;
  }
  return undefined;
}
