import { SPACE_CHAR } from "../constant/characters.ts";

/** Prepares text for markup that collapses spaces; `first` and `last` say whether it begins or ends its line. */
export function filterForTextToHtml(text: string, position: { first?: boolean; last?: boolean }): string {
  let result = text.replace(/ {2}$/, ` ${SPACE_CHAR}`).replaceAll("  ", `${SPACE_CHAR} `);
  if (position.first) result = result.replace(/^ /, SPACE_CHAR);
  if (position.last) result = result.replace(/ $/, SPACE_CHAR);
  return result;
}

export function filterForHtmlToText(text: string): string {
  return text.replaceAll(SPACE_CHAR, " ");
}
