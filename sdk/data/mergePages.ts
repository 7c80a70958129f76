import { getMarkdownFromHtml, isLiteNote, markdownToHtml } from "../../base/index.ts";
import { mergeTexts } from "./mergeTexts.ts";

/** Puts together what two have made of the same stored page. Around Markdown the page is only a frame. */
export function mergePages(type: string, before: string, theirs: string, mine: string): string {
  if (!isLiteNote(type)) return mergeTexts(before, theirs, mine);
  const [base = "", others = "", own = ""] = [before, theirs, mine].map(getMarkdownFromHtml);
  return markdownToHtml(mergeTexts(base, others, own));
}
