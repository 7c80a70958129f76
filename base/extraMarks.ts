// A browser looks at all accents of a letter to place one, so it stands still over thousands.

/** An accent, the colour of a person's skin, or what stands between them unseen. */
const MARK = "[\\p{M}\\p{Emoji_Modifier}\\p{Default_Ignorable_Code_Point}]";
/** Behind more on one letter than any script has. The last stays, since what follows is written next to it. */
const EXTRA_MARKS = new RegExp(`(${MARK}{30})${MARK}+(?=${MARK})`, "gu");
const EXTRA_MARKS_IN_MARKUP = new RegExp(`(?:${MARK}(?:<[^<>]*>)*){32}`, "u");

/** Where in the text the marks stand that nobody can tell from those before them. */
export function findExtraMarks(text: string): { start: number; end: number }[] {
  return Array.from(text.matchAll(EXTRA_MARKS), ({ 0: all, 1: kept = "", index }) => ({
    start: index + kept.length,
    end: index + all.length,
  }));
}

/** Also where tags stand between the marks. */
export function hasExtraMarks(markup: string): boolean {
  return EXTRA_MARKS_IN_MARKUP.test(markup);
}

/** For a text that only names something. */
export function withoutExtraMarks(text: string): string {
  return text.replace(EXTRA_MARKS, "$1");
}
