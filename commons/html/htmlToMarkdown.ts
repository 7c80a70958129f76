// The Markdown written here is only ever read by our own import, through `removeGuards`.
import TurndownService from "turndown";
import {
  escapeMarkdownText,
  INLINE_BREAK,
  SEPARATOR,
  toReference,
  writeAddress,
  writeCodeSpan,
  writeFormula,
  writeHeading,
  writeImage,
} from "../markdown/markdownSyntax.ts";
import { codeRules } from "./codeRules.ts";
import { isElement } from "./fragments.ts";
import { gatherLists } from "./pageLists.ts";
import { getMarkTags, markTexts } from "./pageMarks.ts";

/** These stand for blanks and tabs that the converter would collapse and trim. */
const BLANK_GUARD = "\ufdd1";
const TAB_GUARD = "\ufdd2";

const BLOCKS = "p, div, h1, h2, h3, h4, h5, h6, ul, ol, li, pre, blockquote, hr, section, article, figure";
/** What says how its white space shows. */
const SPACED = "[style*='white-space']";
/** More digits make no list. */
const MAX_NUMBER = 999_999_999;

export function removeGuards(text: string): string {
  return text.replaceAll(BLANK_GUARD, " ").replaceAll(TAB_GUARD, "\t");
}

function guard(space: string): string {
  return space.replaceAll(" ", BLANK_GUARD).replaceAll("\t", TAB_GUARD);
}

function protectLeadingBlanks(root: HTMLElement): void {
  for (const parent of [root, ...root.querySelectorAll(":not(span) > span")]) {
    const text = parent.firstChild;
    const startsLine = !parent.previousSibling || parent.previousSibling.nodeName === "BR";
    if (!startsLine || text?.nodeType !== Node.TEXT_NODE || parent.closest("pre, code")) continue;
    text.nodeValue = text.nodeValue?.replace(/^ +(?![ \r\n])/, guard) ?? "";
  }
}

/** Where white space shows as it is, code has its tabs, and chats and posts have their lines in the text itself. */
function keepShownSpace(root: HTMLElement): void {
  if (!root.querySelector(SPACED)) return;
  const texts = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const found: Text[] = [];
  while (texts.nextNode()) found.push(texts.currentNode as Text);
  for (const text of found) {
    if (!/[\n\t]/.test(text.data) || text.parentElement?.closest("pre, code")) continue;
    const space = text.parentElement?.closest<HTMLElement>(SPACED)?.style.getPropertyValue("white-space-collapse");
    if (!space || space === "collapse") continue;
    // Between blocks it only lays out the source.
    if (
      !text.data.trim() &&
      [text.previousElementSibling, text.nextElementSibling].some((beside) => beside?.matches(BLOCKS))
    )
      continue;
    const [first = "", ...others] = text.data.replace(/\t[\t ]*/g, guard).split("\n");
    const lines = others.map((line) => line.replace(/^ +/, guard));
    text.replaceWith(first, ...lines.flatMap((line) => [root.ownerDocument.createElement("br"), line]));
  }
}

/** In mails and posts an empty line parts paragraphs. In these it is one of a text that stays together. */
const TOGETHER = "li, a, pre, code, table, h1, h2, h3, h4, h5, h6";
const PARTING = "data-orv-parting";

function partParagraphs(root: HTMLElement): void {
  const nodes = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
  let last: HTMLElement | undefined;
  const further: HTMLElement[] = [];
  while (nodes.nextNode()) {
    const node = nodes.currentNode;
    if (isElement(node) && node.nodeName === "BR" && !node.closest(TOGETHER)) {
      if (last) further.push(node);
      last?.setAttribute(PARTING, "");
      last ??= node;
    } else if (isElement(node) ? node.matches(`${BLOCKS}, img`) : node.textContent?.trim()) last = undefined;
  }
  for (const br of further) br.remove();
}

/** A code span holds nothing but text. So it is parted where links begin and end, and they go around their parts. */
function putLinksAroundCode(root: HTMLElement): void {
  for (const code of root.querySelectorAll<HTMLElement>("code:has(a[href])")) {
    if (code.closest("pre") || code.querySelector("br")) continue;
    for (const inner of code.querySelectorAll(":not(a[href])")) inner.replaceWith(...inner.childNodes);
    code.normalize();
    const parts = Array.from(code.childNodes, (part) => {
      let text = (part.textContent ?? "").replace(/\s+/g, BLANK_GUARD);
      // The blanks around all of the code belong to the line.
      if (!part.previousSibling) text = text.replace(/^\ufdd1/, " ");
      if (!part.nextSibling) text = text.replace(/\ufdd1$/, " ");
      const span = code.cloneNode() as HTMLElement;
      span.textContent = text;
      if (isElement(part)) part.replaceChildren(span);
      return isElement(part) ? part : span;
    });
    code.replaceWith(...parts);
  }
}

/** A link's text is read without the escapes of its brackets. */
function writeLinkText(content: string): string {
  return content.replace(/(`+)[^]*?\1|\\([[\]])/g, (match, _code, bracket?: string) =>
    bracket ? toReference(bracket) : match,
  );
}

function writeListItem(content: string, item: HTMLElement): string {
  const isNumbered = item.parentElement?.nodeName === "OL";
  const marker = isNumbered ? `${Math.min(Math.max(0, (item as HTMLLIElement).value), MAX_NUMBER)}. ` : "* ";
  // A paragraph inside an item must not leave the item's check box alone on its line.
  const text = content.replace(/^\n+|\n+$/g, "").replace(/^(\[[ x]\]) \s+/, "$1 ");
  // In a list there may be loose text before it.
  return `\n${marker}${text.replace(/\n(?!\n)/g, `\n${" ".repeat(marker.length)}`)}\n`;
}

const rules: Record<string, TurndownService.Rule> = {
  listItem: { filter: "li", replacement: writeListItem },
  list: {
    filter: ["ol", "ul"],
    // Two lists in a row would be read as one.
    replacement: (content, list) =>
      `\n\n${list.previousElementSibling?.matches("ol, ul") ? `${SEPARATOR}\n\n` : ""}${content}\n\n`,
  },
  heading: {
    filter: (element) => /^H[1-6]$/.test(element.nodeName) || /^[1-6]$/.test(headingLevelOf(element)),
    replacement: (content, element) =>
      `\n\n${writeHeading(Number(headingLevelOf(element)), content.trim().replace(/\s*\n\s*/g, "\n"))}\n\n`,
  },
  // The converter takes these for parts of a line.
  block: { filter: ["details", "summary", "legend"], replacement: (content) => `\n\n${content}\n\n` },
  lineBreak: {
    filter: "br",
    replacement: (_content, element) => (element.hasAttribute(PARTING) ? "\n\n" : INLINE_BREAK),
  },
  mark: {
    filter: (element) => getMarkTags(element) !== undefined,
    replacement: (content, element) => getMarkTags(element)?.join(content) ?? content,
  },
  code: {
    filter: "code",
    // The separator keeps the next code span apart.
    replacement: (_content, element) =>
      writeCodeSpan(removeGuards(element.textContent.trim().replace(/\s+/g, " "))) + SEPARATOR,
  },
  formula: {
    filter: (element) => element.matches("math"),
    replacement: (_content, element) => writeFormula(element.getAttribute("alttext") ?? "") + SEPARATOR,
  },
  link: {
    filter: (element) => element.matches("a[href]"),
    replacement(content, element) {
      const address = writeAddress(element.getAttribute("href") ?? "");
      return address && content.trim() && !element.querySelector(BLOCKS)
        ? `[${writeLinkText(content)}](${address})`
        : content;
    },
  },
  image: {
    filter: "img",
    replacement: (_content, element) =>
      element.getAttribute("src") ? writeImage(element.getAttribute("src") ?? "") : "",
  },
  ...codeRules,
  wechatMessageTimeToBlockQuote: {
    filter: (element) =>
      element.matches(".message > div.time") && element.childNodes.length === 1 && !element.firstElementChild,
    replacement: (content) => `\n\n${content.trim().replace(/^/gm, "> ")}\n\n`,
  },
  taskListItems: {
    filter: (element) => element.matches("li > input[type=checkbox], li > :is(p, label) > input[type=checkbox]"),
    replacement: (_content, element) => (element.hasAttribute("checked") ? "[x] " : "[ ] "),
  },
};

/** Online editors make headings of paragraphs. */
function headingLevelOf(element: HTMLElement): string {
  if (element.getAttribute("role") === "heading") return element.getAttribute("aria-level") ?? "";
  return element.nodeName.slice(1);
}

/** A "#" may begin a tag wherever its text stands, and "!" a picture where a link follows. */
function escapeText(text: string): string {
  return text.split("#").map(escapeMarkdownText).join("\\#").replace(/!$/, "\\!");
}

function createConverter(): TurndownService {
  const converter = new TurndownService({ hr: "---" });
  converter.escape = escapeText;
  for (const [name, rule] of Object.entries(rules)) converter.addRule(name, rule);
  return converter;
}

let converter: TurndownService | undefined;

/** @param isCell The text of a table's cell stays together. */
export function htmlToMarkdown(fragment: DocumentFragment, isCell = false): string {
  const root = fragment.ownerDocument.createElement("div");
  root.append(fragment);
  protectLeadingBlanks(root);
  keepShownSpace(root);
  if (!isCell) partParagraphs(root);
  // A quote in a quote is one to us.
  for (const inner of root.querySelectorAll("blockquote blockquote")) inner.replaceWith(...inner.childNodes);
  gatherLists(root);
  putLinksAroundCode(root);
  markTexts(root);
  converter ??= createConverter();
  return converter.turndown(root).replace(/^\ufdd1+ *$/gm, "");
}
