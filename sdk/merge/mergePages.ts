import { getMarkdownFromHtml, isLiteNote, Logger, markdownToHtml } from "../../base/index.ts";
import { mergeTexts } from "./mergeTexts.ts";

/**
 * Puts together what two have made of the same stored page. Nothing that anybody has written may hold up the other's
 * words: a page that would take minutes gives way to them, and stays in the history.
 */
export function mergePages(type: string, before: string | undefined, theirs: string, mine: string): string {
  try {
    if (!isLiteNote(type)) return mergeTexts(before, theirs, mine);
    // Around Markdown the page is only a frame.
    const base = before === undefined ? undefined : getMarkdownFromHtml(before);
    return markdownToHtml(mergeTexts(base, getMarkdownFromHtml(theirs), getMarkdownFromHtml(mine)));
  } catch (err) {
    Logger.error("mergePages", { err });
    return mine;
  }
}
