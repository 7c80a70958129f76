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

/** Stands around the number or bullet of a list paragraph. A browser in between may have changed the blanks. */
const MARKER = /^\s*mso-list:\s*ignore/i;

/** Office marks a list paragraph in its style attribute: "mso-list:l0 level2 lfo1". */
function listMarksOf(element: Element): { level: number; identity: string } | undefined {
  const [, identity = "", level] =
    /mso-list:\s*(?:(l\d+)\s+)?level(\d*)/i.exec(element.getAttribute("style") ?? "") ?? [];
  if (level === undefined) return undefined;
  // Office has one level more than we do.
  return { level: clamp(Number(level) || 1, 1, MAX_LIST_LEVEL), identity };
}

function isMarker(element: Element): boolean {
  return MARKER.test(element.getAttribute("style") ?? "");
}

/** The number that a marker like "2.", "b)" or "iv." shows, or nothing for a bullet. */
function readMarker(marker: string, previous: number): number | undefined {
  const number = /(\d+)\D*$/.exec(marker)?.[1];
  if (number) return Number(number);
  const letters = /^\W*([a-z]+)[.)]/i.exec(marker)?.[1]?.toLowerCase();
  if (previous || !letters) return letters || /[\p{Lo}\p{No}]/u.test(marker) ? previous + 1 : undefined;
  // The first of its list may be an "i" for one, and hardly ever for nine.
  return letters === "i" || letters.length > 1 ? 1 : letters.charCodeAt(0) - 96;
}

/** Gives each list paragraph its number and the id of its group. One list may run on across other paragraphs. */
export function processList(fragment: DocumentFragment): void {
  let groups: { id: string; number: number }[] = [];
  let lastIdentity = "";
  for (const element of fragment.querySelectorAll<HTMLElement>("[style]")) {
    const marks = listMarksOf(element);
    if (!marks) continue;
    groups = marks.identity === lastIdentity ? groups.slice(0, marks.level + 1) : [];
    lastIdentity = marks.identity;
    const markerElement = [...element.querySelectorAll("span")].find(isMarker);
    // A bullet may be a picture.
    for (const picture of markerElement?.querySelectorAll("img") ?? []) picture.remove();
    const marker = markerElement?.textContent.trim() ?? "1.";
    const group = (groups[marks.level] ??= { id: genId(), number: 0 });
    const number = readMarker(marker, group.number);
    // A list that begins anew is another one.
    if (number !== undefined && number <= group.number) group.id = genId();
    group.number = number ?? 0;
    element.dataset.groupId = group.id;
    if (number !== undefined) element.dataset.number = String(number);
  }
}

export function getListData(element: HTMLElement): Partial<DocBlock> {
  const marks = listMarksOf(element);
  if (!marks) return {};
  const { groupId = genId(), number } = element.dataset;
  return { start: Number(number ?? 1), level: marks.level, groupId, ordered: number !== undefined, type: "list" };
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
    if (options.convertList && isMarker(node)) return [];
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
  const list = options.convertList ? getListData(element) : {};
  const style = getParagraphStyle(element);
  // The margin of a list item stands for its level, which indents it here.
  if (list.level || element.nodeName === "LI") delete style.padding;
  return {
    id: genId(),
    type: "text",
    text: readRuns(element, {}, options),
    ...(heading > 0 && { heading }),
    ...list,
    ...style,
  };
}
