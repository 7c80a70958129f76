import { getMarkdownFromHtml, isLiteNote, markdownToHtml } from "../../base/index.ts";
import { mergeTexts } from "./mergeTexts.ts";

/** Puts together what two have made of the same stored page. Around Markdown the page is only a frame. */
export function mergePages(type: string, before: string | undefined, theirs: string, mine: string): string {
  if (!isLiteNote(type)) return mergeTexts(before, theirs, mine);
  const base = before === undefined ? undefined : getMarkdownFromHtml(before);
  return markdownToHtml(mergeTexts(base, getMarkdownFromHtml(theirs), getMarkdownFromHtml(mine)));
}
