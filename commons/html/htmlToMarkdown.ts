// The Markdown written here is only ever read by our own import, through `removeGuards`.
import TurndownService from "turndown";
import { escapeMarkdownText, toReference, writeAddress, writeHeading, writeImage } from "../markdown/markdownSyntax.ts";
import { codeRules } from "./codeRules.ts";

/**
 * A delimiter with punctuation outside and a letter inside always opens or closes, whatever the text around it is.
 * These two play those parts, and the reader takes them out again.
 */
const OUTER_GUARD = "\u2e4e";
const INNER_GUARD = "\ufdd0";
/** Stands for a leading blank, which the converter would collapse and trim. */
const BLANK_GUARD = "\ufdd1";

const BLOCKS = "p, div, h1, h2, h3, h4, h5, h6, ul, ol, li, pre, blockquote, hr, section, article, figure";

export function removeGuards(text: string): string {
  return text.replace(/[\u2e4e\ufdd0]/g, "").replaceAll(BLANK_GUARD, " ");
}

function protectLeadingBlanks(root: HTMLElement): void {
  for (const parent of [root, ...root.querySelectorAll(":not(span) > span")]) {
    const text = parent.firstChild;
    const startsLine = !parent.previousSibling || parent.previousSibling.nodeName === "BR";
    if (!startsLine || text?.nodeType !== Node.TEXT_NODE || parent.closest("pre, code")) continue;
    text.nodeValue = text.nodeValue?.replace(/^ +(?![ \r\n])/, (blanks) => BLANK_GUARD.repeat(blanks.length)) ?? "";
  }
}

/** Inline markup cannot span blocks or lines, and means nothing inside code. */
function wrapLines(content: string, element: HTMLElement, wrap: (line: string) => string): string {
  if (element.querySelector(BLOCKS) || element.parentElement?.closest("code")) return content;
  return content.replace(/\S(?:.*\S)?/g, wrap);
}

function markRule(tags: string[], delimiter: string): TurndownService.Rule {
  const wrap = (line: string) => OUTER_GUARD + delimiter + INNER_GUARD + line + INNER_GUARD + delimiter + OUTER_GUARD;
  return {
    filter: (element) => tags.includes(element.localName),
    replacement: (content, element) =>
      element.textContent.trim() && !element.parentElement?.closest(tags.join())
        ? wrapLines(content, element, wrap)
        : content,
  };
}

/** Further lines of an item are not indented, so a nested list arrives as items of the outer one. */
function writeListItem(content: string, item: HTMLElement): string {
  const list = item.parentElement;
  const number =
    list?.nodeName === "OL" ? (list as HTMLOListElement).start + [...list.children].indexOf(item) : undefined;
  // A paragraph inside an item must not leave the item's check box alone on its line.
  const text = content.replace(/^\n+/, "").replace(/^(\[[ x]\]) \s+/, "$1 ");
  // The rest of a fence or quote would stand outside the item.
  if (/^(```|>)/.test(text)) return `\n\n${text}\n\n`;
  return `${number === undefined ? "*" : `${Math.max(0, number)}.`} ${text}${item.nextSibling && !text.endsWith("\n") ? "\n" : ""}`;
}

const rules: Record<string, TurndownService.Rule> = {
  listItem: { filter: "li", replacement: writeListItem },
  heading: {
    filter: ["h1", "h2", "h3", "h4", "h5", "h6"],
    replacement: (content, element) =>
      `\n\n${writeHeading(Number(element.nodeName[1]), content.trim().replace(/\s*\n\s*/g, "\n"))}\n\n`,
  },
  emphasis: markRule(["em", "i"], "*"),
  strong: markRule(["strong", "b"], "**"),
  strikethrough: markRule(["del", "s", "strike"], "~~"),
  link: {
    filter: (element) => element.matches("a[href]"),
    replacement(content, element) {
      const address = writeAddress(element.getAttribute("href") ?? "");
      // The guard keeps a "!" before the link from making it a picture.
      const guard = element.textContent.trim() ? OUTER_GUARD : "";
      return address ? wrapLines(content, element, (line) => `${guard}[${line}](${address})`) : content;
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
    filter: (element) => element.matches("li > input[type=checkbox]"),
    replacement: (_content, element) => (element.hasAttribute("checked") ? "[x] " : "[ ] "),
  },
};

function createConverter(): TurndownService {
  const converter = new TurndownService();
  converter.escape = (text) =>
    escapeMarkdownText(text)
      .replace(/(?<=\s)#/g, "\\#")
      .replaceAll(OUTER_GUARD, toReference);
  for (const [name, rule] of Object.entries(rules)) converter.addRule(name, rule);
  return converter;
}

let converter: TurndownService | undefined;

export function htmlToMarkdown(fragment: DocumentFragment): string {
  const root = fragment.ownerDocument.createElement("div");
  root.append(fragment);
  protectLeadingBlanks(root);
  converter ??= createConverter();
  return converter.turndown(root).replace(/^\ufdd1+ *$/gm, "");
}
