import { clamp } from "es-toolkit";
import { type DocBlock, MAX_LIST_LEVEL, type TextAttributes, type TextOp } from "../doc/DocData.ts";
import { genId } from "../doc/genId.ts";
import { isElement } from "./fragments.ts";

export interface OfficeOptions {
  /** List paragraphs become list blocks, without their number or bullet text. */
  convertList?: boolean;
  /** Colours, sizes and fonts of spans become inline styles. */
  convertFont?: boolean;
}

const STYLES: Record<string, string> = {
  B: "style-bold",
  STRONG: "style-bold",
  I: "style-italic",
  EM: "style-italic",
  U: "style-underline",
  S: "style-strikethrough",
  DEL: "style-strikethrough",
  SUB: "style-sub",
  SUP: "style-super",
};

const FONT_PROPERTIES = ["background-color", "color", "font-size", "font-family"];

/** So much left margin, in whatever unit, is one step of indentation. */
const MARGIN_STEP = 20;
const MAX_PADDING = 12;

/** Office marks a list paragraph in its style attribute: "mso-list:l0 level2". */
function listMarksOf(element: Element): { level: number; identity: string } | undefined {
  const tokens = element.getAttribute("style")?.split(/[\s;]+/) ?? [];
  const level = tokens.find((token) => token.startsWith("level"));
  if (level === undefined) return undefined;
  const identity = tokens.find((token) => token.startsWith("mso-list:")) ?? "";
  // Office has one level more than we do.
  return { level: clamp(Number.parseInt(level.slice("level".length), 10) || 1, 1, MAX_LIST_LEVEL), identity };
}

/** Gives each list paragraph the id of its group. One list may run on across other paragraphs. */
export function processList(fragment: DocumentFragment): void {
  let groupIds: string[] = [];
  let lastIdentity = "";
  for (const element of fragment.querySelectorAll("[style]")) {
    const marks = listMarksOf(element);
    if (!marks) continue;
    groupIds = marks.identity === lastIdentity ? groupIds.slice(0, marks.level + 1) : [];
    lastIdentity = marks.identity;
    element.setAttribute("data-group-id", (groupIds[marks.level] ??= genId()));
  }
}

/** The markup does not tell bullets from numbers, so every list is a numbered one. */
export function getListData(element: Element): Partial<DocBlock> {
  const marks = listMarksOf(element);
  if (!marks) return {};
  return {
    start: 1,
    level: marks.level,
    groupId: element.getAttribute("data-group-id") ?? genId(),
    ordered: true,
    type: "list",
  };
}

export function getParagraphStyle({ style }: HTMLElement): Pick<DocBlock, "align" | "padding"> {
  const { textAlign } = style;
  const padding = Math.ceil(Number.parseInt(style.marginLeft, 10) / MARGIN_STEP);
  return {
    ...((textAlign === "right" || textAlign === "center") && { align: textAlign }),
    ...(padding >= 1 && padding <= MAX_PADDING && { padding }),
  };
}

function attributesOf(element: HTMLElement, options: OfficeOptions): TextAttributes {
  const style = STYLES[element.nodeName];
  if (style) return { [style]: true };
  const link = element.nodeName === "A" ? (element.getAttribute("href") ?? "").trim() : "";
  if (/^https?:/i.test(link)) return { link };
  if (element.nodeName !== "SPAN" || !options.convertFont) return {};
  const entries = FONT_PROPERTIES.map(
    (name) => [`inline-style-${name}`, element.style.getPropertyValue(name)] as const,
  );
  return Object.fromEntries(entries.filter(([, value]) => value));
}

function readRuns(node: Node, attributes: TextAttributes, options: OfficeOptions): TextOp[] {
  if (node.nodeName === "BR")
    return [{ insert: " ", attributes: { created: Date.now(), id: genId(), box: true, type: "br" } }];
  if (isElement(node)) {
    if (options.convertList && node.nodeName === "SPAN" && node.getAttribute("style") === "mso-list:Ignore") return [];
    const inner = { ...attributes, ...attributesOf(node, options) };
    return [...node.childNodes].flatMap((child) => readRuns(child, inner, options));
  }
  const insert = node.nodeType === Node.TEXT_NODE ? node.textContent?.replace(/\r\n?|\n/g, " ") : "";
  if (!insert) return [];
  return [Object.keys(attributes).length > 0 ? { insert, attributes: { ...attributes } } : { insert }];
}

/** One text block for a paragraph, heading or list item. */
export function convertParagraph(element: HTMLElement, options: OfficeOptions): DocBlock {
  const heading = Number(/^H([1-8])$/.exec(element.nodeName)?.[1]);
  return {
    id: genId(),
    type: "text",
    text: readRuns(element, {}, options),
    ...(heading > 0 && { heading }),
    ...(options.convertList && getListData(element)),
    ...getParagraphStyle(element),
  };
}
