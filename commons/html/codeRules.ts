// The ways in which web pages show code. Each rule makes a fence.
import type TurndownService from "turndown";
import { writeFence } from "../markdown/markdownSyntax.ts";
import { isElement } from "./fragments.ts";

function holdsOnlySpans(element: HTMLElement): boolean {
  return [...element.children].every((child) => child.nodeName === "SPAN" || child.nodeName === "BR");
}

/** With one of these in it, even preformatted text is a part of a page. */
const PARTS = "p, div, h1, h2, h3, h4, h5, h6, ul, ol, table, blockquote, hr, pre, img, svg, video";

/** What stands on a line of its own, as a page shows it or a browser has copied it. */
const LINES = "div, p, li, [style*='display: block']";

function textWithBreaks(element: HTMLElement): string {
  for (const br of element.querySelectorAll("br")) br.replaceWith("\n");
  // The innermost first, so that a line in a line ends once.
  for (const line of [...element.querySelectorAll(LINES)].reverse())
    if (!line.textContent.endsWith("\n")) line.append("\n");
  return element.textContent.replace(/\n$/, "");
}

function linesOf(element: HTMLElement, selector: string): string {
  return Array.from(element.querySelectorAll(selector), (line) => line.textContent.replace(/\n$/, "")).join("\n");
}

/** Whether all of the code is in an element of its own, beside a label. A prompt is no label. */
function isLabelledCode(pre: HTMLElement): boolean {
  const codes = pre.querySelectorAll(":scope > code");
  const others = [...pre.childNodes].filter((node) => node !== codes[0] && node.nodeType !== Node.COMMENT_NODE);
  const isLabel = (node: Node) => isElement(node) && !/[$#>%]\s*$/.test(node.textContent);
  return codes.length === 1 && others.every((node) => !node.textContent?.trim() || isLabel(node));
}

function codeRule(
  filter: (element: HTMLElement) => boolean,
  codeOf: (element: HTMLElement) => string = textWithBreaks,
  languageOf: (element: HTMLElement) => string | null | undefined = () => "",
): TurndownService.Rule {
  return {
    filter,
    replacement: (_content, element) =>
      `\n\n${writeFence(languageOf(element)?.replace(/[`\s]/g, "") ?? "", codeOf(element))}\n\n`,
  };
}

const editorLines = (element: HTMLElement) => linesOf(element, "pre.CodeMirror-line");
const containerMode = (element: HTMLElement) => element.closest(".orv-code-container")?.getAttribute("data-mode");
const highlightLanguage = (element: HTMLElement) =>
  /highlight-(?:text|source)-([a-z0-9]+)/.exec(element.className)?.[1];

const HEADINGS = "h1, h2, h3, h4, h5, h6";

/** Not where its white space only lays out the source. */
function hasLines(code: HTMLElement): boolean {
  if (code.closest(`a, ${HEADINGS}`)) return false;
  return code.querySelector("br") !== null || (code.textContent.trim().includes("\n") && code.closest("pre") !== null);
}

/** Code that is all of a line is a block of its own; all of an item, heading or copied text, it is still a word. */
function standsAlone(code: HTMLElement): boolean {
  const line = code.parentElement;
  if (line?.childNodes.length !== 1) return false;
  // The root has no parent.
  if (!line.parentNode) return code.querySelector("br") !== null;
  return line.matches("p, div, dd, blockquote, section, article, figure") && !line.closest(`li, ${HEADINGS}`);
}

/** A later rule is tried before an earlier one. */
export const codeRules: Record<string, TurndownService.Rule> = {
  preOnlyBlockToCode: codeRule(
    (element) => element.nodeName === "PRE" && !element.querySelector(PARTS) && !isLabelledCode(element),
  ),
  codeOnlyBlockToCode: codeRule(
    (element) =>
      element.nodeName === "CODE" &&
      (element.parentNode?.nodeName === "PRE" ||
        (holdsOnlySpans(element) && standsAlone(element)) ||
        (!element.querySelector(PARTS) && hasLines(element))),
  ),
  preCodeBlockToCode: codeRule((element) => element.nodeName === "PRE" && element.firstChild?.nodeName === "CODE"),
  codeMirrorToCode: codeRule((element) => element.matches("div.CodeMirror"), editorLines, containerMode),
  orvCodeMirrorToCode: codeRule(
    (element) => element.matches("div.orv-code-container:has(pre.CodeMirror-line)"),
    editorLines,
    containerMode,
  ),
  prismCodeToCode: codeRule(
    (element) => element.matches("pre.prism-code:has(.token-line)"),
    (element) => linesOf(element, ".token-line"),
    (element) => [...element.classList].findLast((name) => name.startsWith("language-"))?.slice("language-".length),
  ),
  highlightedCodeBlock: codeRule(
    (element) =>
      element.nodeName === "DIV" && element.firstChild?.nodeName === "PRE" && highlightLanguage(element) !== undefined,
    (element) => textWithBreaks(element.firstChild as HTMLElement),
    highlightLanguage,
  ),
};
