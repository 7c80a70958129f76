import { isElement } from "./fragments.ts";

/** Tells the tags that stand around marked texts from those that a page has. */
const OWN = "data-orv-mark";

/** The marks that a text can have, each under the one tag that stands for it from here on. */
export const MARKS: Record<string, string> = {
  b: "style-bold",
  i: "style-italic",
  u: "style-underline",
  s: "style-strikethrough",
  sub: "style-sub",
  sup: "style-super",
};

const TAGS: Record<string, string> = {
  B: "b",
  STRONG: "b",
  I: "i",
  EM: "i",
  U: "u",
  INS: "u",
  S: "s",
  STRIKE: "s",
  DEL: "s",
  SUB: "sub",
  SUP: "sup",
};

function marksOf(element: HTMLElement, inherited: ReadonlySet<string>): ReadonlySet<string> {
  const tag = TAGS[element.nodeName];
  if (!tag && !element.hasAttribute("style")) return inherited;
  const marks = new Set(inherited);
  const set = (mark: string, isSet: boolean) => (isSet ? marks.add(mark) : marks.delete(mark));
  if (tag) marks.add(tag);
  const { fontWeight, fontStyle, textDecorationLine, verticalAlign } = element.style;
  // Headings are bold as they are.
  if (fontWeight && !element.closest("h1, h2, h3, h4, h5, h6"))
    set("b", fontWeight.startsWith("bold") || Number(fontWeight) >= 600);
  if (fontStyle) set("i", fontStyle !== "normal");
  // So are links underlined.
  if (textDecorationLine.includes("underline") && !element.closest("a")) marks.add("u");
  if (textDecorationLine.includes("line-through")) marks.add("s");
  if (verticalAlign === "super") marks.add("sup");
  if (verticalAlign === "sub") marks.add("sub");
  return marks;
}

/** What stands around the content of such a tag; nothing for a tag of the page, whose mark its texts have. */
export function getMarkTags(element: HTMLElement): [string, string] | undefined {
  if (!TAGS[element.nodeName]) return undefined;
  return element.hasAttribute(OWN) ? [`<${element.localName}>`, `</${element.localName}>`] : ["", ""];
}

/** Pages mark text by tags and by styles, around words and around whole blocks. Afterwards each text has its own tags. */
export function markTexts(parent: HTMLElement, inherited: ReadonlySet<string> = new Set()): void {
  // A copy, since the texts move.
  for (const node of Array.from(parent.childNodes)) {
    if (node.nodeName === "PRE") continue;
    if (isElement(node) && node.nodeName !== "CODE") markTexts(node, marksOf(node, inherited));
    else if (inherited.size > 0 && node.nodeType !== Node.COMMENT_NODE && node.textContent?.trim()) {
      for (const mark of inherited) {
        const element = parent.ownerDocument.createElement(mark);
        element.setAttribute(OWN, "");
        node.replaceWith(element);
        element.append(node);
      }
    }
  }
}
