/** Rules that format a stretch of the line: emphasis, code and links. */
import type { Editor } from "../../editor/Editor.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { editPart, withStyle } from "../../text/textStyles.ts";
import { readBlockText } from "../blockData.ts";
import { getTextCommandStatus } from "../blockHooks.ts";
import { replaceTextToLink } from "../link/Link.ts";
import { completeAddress, findLinkInSentence, isLinkLike, splitBetweenLinks } from "../link/linkAddress.ts";
import { writeBlockText } from "../selection/blockTextEdits.ts";
import { selectBlock } from "../selection/selectBlocks.ts";
import { findOpeningMarker } from "./markers.ts";
import type { QuickInputRule } from "./QuickInputRule.ts";

/** Longer markers first. */
const EMPHASIS_MARKERS: [marker: string, styles: string[]][] = [
  ["***", ["style-bold", "style-italic"]],
  ["~~", ["style-strikethrough"]],
  ["**", ["style-bold"]],
  ["__", ["style-bold"]],
  ["*", ["style-italic"]],
  ["`", ["style-code"]],
];

/** Removes the markers at both ends of start..end and styles what they held. Text typed next is plain again. */
export function applyMarkerPair(
  editor: Editor,
  block: HTMLElement,
  [start, end]: [number, number],
  marker: string,
  styles: string[],
): void {
  const length = end - start - 2 * marker.length;
  const unwrapped = editPart(readBlockText(block), start, end, (part) => part.sub(marker.length, length));
  const styled = styles.reduce((text, style) => withStyle(text, start, start + length, style, true), unwrapped);
  editor.inUndoGroup(() => {
    writeBlockText(block, styled);
    selectBlock(block, start + length);
  });
  editor.clearWaitingCommand();
  editor.addWaitingCommand(Object.fromEntries(styles.map((style) => [style, false])));
}

export const emphasis: QuickInputRule = ({ editor, block, before }) => {
  for (const [marker, styles] of EMPHASIS_MARKERS) {
    const start = findOpeningMarker(before, marker);
    if (start < 0) continue;
    const status = getTextCommandStatus(block, before.length);
    // A marker that stands in inline code is a character of that code.
    if (styles.some((style) => status[style]) || readBlockText(block).getAttributesAt(start)?.["style-code"]) continue;
    applyMarkerPair(editor, block, [start, before.length], marker, styles);
    return true;
  }
  return false;
};

/** Text typed between two backticks that were there first. The caret stays in the code, so the word can go on. */
export const codeBetweenBackticks: QuickInputRule = ({ editor, block, typed, before, after }) => {
  if (typed.includes("`") || !before.endsWith(`\`${typed}`) || before.endsWith(`\`\`${typed}`)) return false;
  if (!/^`(?!`)/.test(after.toPlainText())) return false;
  const start = before.length - typed.length - 1;
  replaceStretch(editor, block, start, before.length + 1, typed, { "style-code": true });
  return true;
};

/** "[label](address)" and a space. After "!" it stands for a picture, and stays if that has no web address. */
export const markdownLink: QuickInputRule = ({ editor, block, before, lastRun }) => {
  const match = /\)\s$/.test(lastRun) && /(?<!!)\[([^[\]]*)\]\((.+)\)\s$/.exec(lastRun);
  if (!match) return false;
  const [whole, label, typed = ""] = match;
  // "www.site.org" alone would lead to a page of our own server.
  const link = isLinkLike(typed) ? completeAddress(typed) : typed;
  replaceStretch(editor, block, before.length - whole.length, before.length, label || typed, { link });
  return true;
};

/** Addresses and a space. It never uses the input up: the link is made when the host has answered. */
export const typedAddress: QuickInputRule = ({ editor, block, typed, before, lastRun }) => {
  if (!/\s$/.test(typed)) return false;
  const words = lastRun.slice(0, -1);
  const word = words.slice(words.lastIndexOf(" ") + 1);
  let offset = before.length - 1 - word.length;
  for (const part of splitBetweenLinks(word)) {
    const { start = 0, link = "" } = findLinkInSentence(part) ?? {};
    const isMail = part.charAt(start - 1) === "@";
    if (link && !isMail && !readBlockText(block).getAttributesAt(offset + start)?.link)
      void replaceTextToLink(editor, block, offset + start, link.length);
    offset += part.length;
  }
  return false;
};

function replaceStretch(
  editor: Editor,
  block: HTMLElement,
  start: number,
  end: number,
  text: string,
  attributes: Record<string, unknown>,
): void {
  const replaced = editPart(readBlockText(block), start, end, () =>
    RichTextDocument.fromAttributedText(text, attributes),
  );
  editor.inUndoGroup(() => {
    writeBlockText(block, replaced);
    selectBlock(block, start + text.length);
  });
}
