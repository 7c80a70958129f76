import { Logger } from "../../base/index.ts";
import { getDocFromHtml } from "../clipboard/envelope.ts";
import { type DocBlock, type DocData, getContainerBlocks } from "../doc/DocData.ts";
import { type HtmlTools, type MarkdownImportOptions, readMarkdown } from "../markdown/readMarkdown.ts";
import { toBase64URL } from "../support/base64.ts";
import { htmlDecode } from "../support/htmlDecode.ts";
import { htmlToFragment, removeAll } from "./fragments.ts";
import { htmlTable2Block, plainFragmentComplexElements } from "./htmlTable.ts";
import { htmlToMarkdown, removeGuards } from "./htmlToMarkdown.ts";
import { isOfficeHtml, officeHtml2Doc } from "./officeHtml2Doc.ts";
import type { OfficeOptions } from "./officeParagraph.ts";
import { mathToTex } from "./mathToTex.ts";
import { MARKS } from "./pageMarks.ts";

/** They copy or run the code beside them. In a sentence a button is a word. */
const CODE_BUTTONS =
  "pre button, :has(> pre) > button, :is(div:has(+ pre), pre + div) button:not(p *, li *), div.copy-button, div.code-copy-button";

/**
 * Line numbers and buttons of code viewers, ends of lines in online documents, the second copy of a formula, and
 * what a page does not show.
 */
const CLUTTER = `${CODE_BUTTONS}, td.js-line-number, .TextRun ~ .EOP, :has(math) > .katex-html, .MJX_Assistive_MathML, [hidden], input[type=hidden], noscript, style, script, title, meta, link, base, source, track, wbr`;

const HIGHLIGHTED =
  "div:has(> :is(.hljs-function, .hljs-params, .hljs-string, .hljs-keyword, .hljs-attr)):not(:has(> :not(span)))";

/** Only whole references count: in Markdown "?a=1&copy=2" is text. */
function decodeReferences(text: string): string {
  return text.includes("&") ? text.replace(/&#?\w+;/g, htmlDecode) : text;
}

const markdownTools: HtmlTools = { html2Doc, htmlDecode: decodeReferences };
const pageTools: HtmlTools = {
  html2Doc,
  htmlDecode: (text) => decodeReferences(removeGuards(text)),
  styleTags: MARKS,
  isPage: true,
};

/** A cell holds no containers, so a code block in it gives its lines as text. */
function convertCell(html: string): DocBlock[] {
  const doc = convertWebHtml(html, true);
  const linesOf = (containerId: string) =>
    (getContainerBlocks(doc, containerId) ?? []).map((line) => ({ ...line, type: "text" }));
  return doc.blocks.flatMap((block) => block.children?.flatMap(linesOf) ?? block);
}

/** Markdown has neither spans nor widths, so a table travels as an encoded document in a fence. */
function replaceTablesByCarriers(fragment: DocumentFragment): void {
  for (const table of fragment.querySelectorAll("table")) {
    const doc: DocData = { blocks: [], meta: {}, comments: {} };
    doc.blocks = htmlTable2Block(doc, table, convertCell);
    if (doc.blocks.length === 0) continue;
    const carrier = htmlToFragment(
      `<div class="highlight-text-orvdoc"><pre>${toBase64URL(JSON.stringify(doc))}</pre></div>`,
    );
    table.replaceWith(...(table.caption ? [table.caption] : []), carrier);
  }
}

/** Where white space shows as it is, code may have lines without being preformatted by its tag. */
const SPACED_CODE = "code:is([style*='white-space: pre'], [style*='white-space: pre'] *)";

function preformatCode(fragment: DocumentFragment): void {
  for (const code of fragment.querySelectorAll(SPACED_CODE)) {
    if (!code.textContent.trim().includes("\n") || code.closest("pre")) continue;
    const pre = fragment.ownerDocument.createElement("pre");
    code.replaceWith(pre);
    pre.append(code);
  }
}

/** Four words in a row, or four letters of a script that has no small ones. */
const PROSE = /(?<!\p{L})(?:\p{L}{2,},?\s+){3}\p{L}{2}|\p{Lo}{4}/u;
const CODE_LINE = /^\s*(?:[$%#] |[\w.-]+ ?=)|[;{}]\s*$/;
const ADDRESS = /^\s*(?:https?:|www\.|[^\s@]+@[^\s@]+$)/i;

/** A mail that was sent as plain text stands in a page as it was, but for the addresses, which have become links. */
function isMail(pre: HTMLElement): boolean {
  const links = [...pre.querySelectorAll("a[href]")];
  const isAddress = (link: Element) => link.matches("[href^='mailto:']") || ADDRESS.test(link.textContent);
  if (links.length === 0 || !links.every(isAddress) || !PROSE.test(pre.textContent)) return false;
  if ([...pre.querySelectorAll("code, span[class]")].some(({ textContent }) => /\w/.test(textContent))) return false;
  const lines = pre.textContent.split("\n").filter((line) => line.trim());
  return lines.filter((line) => CODE_LINE.test(line)).length < lines.length / 5;
}

function showMailsAsText(fragment: DocumentFragment): void {
  for (const pre of fragment.querySelectorAll("pre")) {
    if (!isMail(pre)) continue;
    const text = fragment.ownerDocument.createElement("div");
    text.style.whiteSpace = "pre-wrap";
    text.append(...pre.childNodes);
    pre.replaceWith(text);
  }
}

function replaceHljsFragmentToCode(fragment: DocumentFragment): void {
  for (const div of fragment.querySelectorAll(HIGHLIGHTED)) {
    const pre = fragment.ownerDocument.createElement("pre");
    pre.append(...div.childNodes);
    div.before(pre);
  }
}

/** Encyclopedias, blogs and course pages show a picture in the place of each formula. */
const FORMULA_PICTURE = "img:is([class*='math-fallback'], .latex[src*='latex='], .texrender)";

/** These have a line of their own. Items and cells stay together. */
const DISPLAYED = ":is([display=block], [display=true]):not(li *, td *, th *)";

function readTex(formula: Element): string | null | undefined {
  if (formula.matches("img")) return formula.getAttribute("alt");
  if (!formula.matches("math")) return formula.querySelector("[data-latex]")?.getAttribute("data-latex");
  // Browsers don't copy annotations.
  const annotation = formula.querySelector("annotation[encoding='application/x-tex']");
  if (annotation) return annotation.textContent;
  const text = formula.getAttribute("alttext") ?? "";
  // In books it says "x squared".
  return formula.childElementCount === 0 || /[\\^_]/.test(text) ? text : mathToTex(formula);
}

/** However a page shows a formula, what is left of it has the source as its `alttext`. */
function replaceFormulas(fragment: DocumentFragment): void {
  for (const drawing of fragment.querySelectorAll<HTMLElement>("[data-mathml^='<math']"))
    drawing.replaceWith(htmlToFragment(drawing.dataset.mathml ?? ""));
  for (const shown of fragment.querySelectorAll(`math, mjx-container:has([data-latex]), ${FORMULA_PICTURE}`)) {
    const tex = readTex(shown);
    if (!tex) continue;
    const formula = fragment.ownerDocument.createElement("math");
    formula.setAttribute("alttext", tex);
    formula.textContent = tex;
    const line = fragment.ownerDocument.createElement(shown.matches(DISPLAYED) ? "div" : "span");
    line.append(formula);
    shown.replaceWith(line);
  }
}

/** Who begins to select in a formula copies only its drawing. There fractions and scripts lie in rows, from below. */
function readDrawing(fragment: DocumentFragment): void {
  const rowsOf = (drawn: Element) => drawn.querySelectorAll(":scope > .vlist-t > .vlist-r:first-child > .vlist > span");
  for (const fraction of fragment.querySelectorAll(".mfrac")) {
    const [below, line, above] = rowsOf(fraction);
    if (!below || !line || !above) continue;
    for (const part of [above, below])
      if (part.textContent.length > 1) part.replaceChildren("(", ...part.childNodes, ")");
    line.textContent = "/";
    fraction.replaceWith(above, line, below);
  }
  for (const scripts of fragment.querySelectorAll(".msupsub")) {
    const hasLower = scripts.querySelector(":scope > .vlist-t2") !== null;
    const marks = Array.from(rowsOf(scripts), (row, at) => {
      const mark = fragment.ownerDocument.createElement(hasLower && at === 0 ? "sub" : "sup");
      mark.append(...row.childNodes);
      return mark;
    });
    if (marks.length > 0) scripts.replaceWith(...marks);
  }
}

function convertWebHtml(html: string, isCell = false): DocData {
  const fragment = htmlToFragment(html);
  replaceFormulas(fragment);
  removeAll(fragment, CLUTTER);
  readDrawing(fragment);
  for (const picture of fragment.querySelectorAll("picture")) picture.replaceWith(...picture.querySelectorAll("img"));
  fragment.normalize();
  for (const element of fragment.querySelectorAll<HTMLElement>("[style]")) {
    if (element.style.display === "none" || element.style.visibility === "hidden") element.remove();
  }
  plainFragmentComplexElements(fragment);
  replaceTablesByCarriers(fragment);
  replaceHljsFragmentToCode(fragment);
  preformatCode(fragment);
  showMailsAsText(fragment);
  return readMarkdown(htmlToMarkdown(fragment, isCell), {}, pageTools);
}

/** The document in the HTML's envelope, else the HTML converted; nothing when that fails. The options concern Office only. */
export function html2Doc(html: string | undefined, options: OfficeOptions = {}): DocData | undefined {
  if (!html) return undefined;
  const carried = getDocFromHtml(html);
  if (carried) return carried;
  if (isOfficeHtml(html)) return officeHtml2Doc(html, options);
  try {
    return convertWebHtml(html);
  } catch (err) {
    Logger.error("failed to convert HTML", { err });
    return undefined;
  }
}

/** Needs a page, for the HTML and the character references that Markdown may hold. */
export function markdown2Doc(markdown: string, options: MarkdownImportOptions = {}): DocData {
  return readMarkdown(markdown, options, markdownTools);
}
