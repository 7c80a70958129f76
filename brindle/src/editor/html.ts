// Markup for other programs, which have none of our style sheets.
import { BACKGROUNDS, fragmentToHtml, htmlToFragment, TEXT_COLORS } from "../../../commons/index.ts";

/** Of each group only the first entry applies whose classes are all there. */
const CLASS_STYLES: [classes: string[], style: string][][] = [
  [
    [["block-align-center"], "text-align: center"],
    [["block-align-right"], "text-align: right"],
  ],
  [[["style-bold"], "font-weight: bold"]],
  [[["style-italic"], "font-style: italic"]],
  [
    [["style-underline", "style-strikethrough"], "text-decoration: underline line-through"],
    [["style-underline"], "text-decoration: underline"],
    [["style-strikethrough"], "text-decoration: line-through"],
  ],
  [
    [["style-super"], "vertical-align: super; font-size: 70%; text-decoration: none !important"],
    [["style-sub"], "vertical-align: sub; font-size: 70%; text-decoration: none !important"],
  ],
];

const TAG_STYLES: Record<string, string> = {
  TABLE: "border-collapse: collapse",
  TD: "padding: 8px; border: 1px solid #b9bfc8;",
};

function changeTag(element: Element, tag: string): void {
  const replacement = element.ownerDocument.createElement(tag);
  replacement.className = element.className;
  replacement.append(...element.childNodes);
  element.replaceWith(replacement);
}

function getStyles({ classList, tagName }: Element): string[] {
  const has = (name: string) => classList.contains(name);
  const colors = [...classList].map((name) => {
    const [, background, index] = /^style-(bg-)?color-(\d+)$/.exec(name) ?? [];
    const color = background ? BACKGROUNDS[Number(index)]?.fill : TEXT_COLORS[Number(index)];
    return color && `${background ? "background-color" : "color"}: #${color}`;
  });
  const looks = CLASS_STYLES.map((group) => group.find(([classes]) => classes.every(has))?.[1]);
  return [TAG_STYLES[tagName], ...looks, ...colors].filter((style): style is string => Boolean(style));
}

/** Writes what our classes stand for into tags and inline styles, in place. */
export function convertFragmentClass(fragment: DocumentFragment): void {
  // On the page every list is an "ol".
  for (const list of fragment.querySelectorAll("ol.editor-list-text-only")) {
    for (const item of list.querySelectorAll(":scope > li")) changeTag(item, "div");
    changeTag(list, "div");
  }
  for (const list of fragment.querySelectorAll("ol.list-ul")) changeTag(list, "ul");

  for (const element of fragment.querySelectorAll("*")) {
    const styles = getStyles(element);
    const own = element.getAttribute("style");
    if (styles.length > 0) element.setAttribute("style", (own ? [own, ...styles] : styles).join(";"));
  }
  // Writer overlooks the style's padding when it fits columns to their words, and would break these.
  for (const table of fragment.querySelectorAll("table")) table.setAttribute("cellpadding", "8");
}

export function convertHtmlClass(html: string): string {
  const fragment = htmlToFragment(html);
  convertFragmentClass(fragment);
  return fragmentToHtml(fragment);
}

/** True for what browsers and office programs write beside the bytes of a copied picture. */
export function isOneImageOnlyHtml(html: string): boolean {
  const fragment = htmlToFragment(html);
  for (const unseen of fragment.querySelectorAll("style, title, xml")) unseen.remove();
  return fragment.querySelectorAll("img").length === 1 && fragment.textContent.trim() === "";
}
