// The styles that the page needs while it is shown, and the dark theme.
import { query } from "./host.ts";
import { createUnsaved, PASSING_MARKS } from "./pageDom.ts";

const PAGE_STYLE = `
html { display: flow-root !important; height: fit-content !important; min-height: 0 !important; overflow: hidden !important; }
html { padding-bottom: 72px; }
html > body, html > .orv-stand-in { height: fit-content !important; min-height: 1.6em !important; overflow: auto hidden !important; outline: none; overflow-wrap: break-word; }
html > .orv-editor-body { padding-right: 16px; }
.orv-stand-in + body { display: none !important; }
.orv-stand-in > :first-child { margin-top: 0 !important; }
.orv-stand-in pre { padding: 12px; border-radius: 4px; overflow-x: auto; background: #8882; }
.orv-version pre { white-space: pre-wrap; overflow-wrap: anywhere; }
.orv-stand-in blockquote { padding-left: 12px; border-left: 3px solid #8886; }
::highlight(found) { color: #121212; background-color: #fff48e; }
::highlight(current) { color: #121212; background-color: #ffa72b; }`;

/** Lines run the way of their first letter, as Arabic and Hebrew need it, unless the note itself says how. */
const DIRECTION_STYLE = `
:is(.orv-editor-body, .orv-editor-body :is(p, div, li, h1, h2, h3, h4, h5, h6, td, th, blockquote)):not([dir], [dir] *, [style*="direction:" i], [style*="direction:" i] *) { unicode-bidi: plaintext; }`;

/**
 * Lines with a marker stay beside it. Chromium writes some values into the note where lines are joined or copied, but not
 * this one. It would replace what a list inherits from a stylesheet of the note's own.
 */
const ITEM_STYLE = `
:where(:is(.orv-editor-body li, .orv-editor-outline > *):not([align], :is([align], center, th) *, [dir], [dir] *, [style*="direction:" i], [style*="direction:" i] *, [style*="text-align" i] *)) { text-align: left; }`;
const OWN_STYLES = 'style:not([orv_style], [name="orv_unsave_style"], #orv_custom_css), link[rel="stylesheet"]';

/** A Markdown note's text is a line for each block, and no paragraphs. */
const SOURCE_STYLE = `html > body.orv-editor-body :is(div, p) { margin: 0; }`;

const DARK_TEXT = /^#[\da-f]{6}$/i.test(query.get("darkTextColor") ?? "") ? query.get("darkTextColor") : "#f0f0f0";

const DARK_STYLE = `
html { color-scheme: dark; color: ${DARK_TEXT}; }
[${PASSING_MARKS.tone}=light] { color: ${DARK_TEXT} !important; }
[${PASSING_MARKS.tone}=dark] { color: #121212 !important; }`;

/** Top and bottom margins, as multiples of the paragraph spacing. */
const MARGINS = [
  ["div, p, ul, ol, dl", 1, 0.5],
  ["li", 0.25, 0],
  ["h1, h2", 1.5, 0.5],
  ["h3, h4", 1.25, 0.5],
  ["h5, h6", 1, 0.5],
] as const;

let darkStyle: HTMLStyleElement | undefined;
let spacingStyle: HTMLStyleElement | undefined;

export function addStyle(css: string): HTMLStyleElement {
  return Object.assign(createUnsaved("style", document.head), { textContent: css });
}

function hasOwnAlignment(): boolean {
  const sheets = [...document.querySelectorAll(OWN_STYLES)];
  return sheets.some((sheet) => sheet.localName === "link" || /text-align/i.test(sheet.textContent));
}

const WINDOW_HEIGHT = /([\d.]+)[dls]?vh\b/g;

/** A part that is to fill the window would grow with the frame, and push all below it out of the page. */
function limitWindowHeights(rules: Iterable<CSSRule>): void {
  for (const rule of rules) {
    // Looking at each value of a web page's large stylesheet takes a second.
    if (rule.cssText.search(WINDOW_HEIGHT) < 0) continue;
    if (rule instanceof CSSGroupingRule) limitWindowHeights(rule.cssRules);
    if (!(rule instanceof CSSStyleRule)) continue;
    for (const name of rule.style) {
      const value = rule.style.getPropertyValue(name);
      // A picture's data may hold such letters, too.
      if (value.includes("url(")) continue;
      const limited = value.replace(WINDOW_HEIGHT, (_, share) => `${(share / 100) * parent.innerHeight}px`);
      if (limited !== value) rule.style.setProperty(name, limited, rule.style.getPropertyPriority(name));
    }
  }
}

export function installLook(): void {
  for (const { sheet, textContent } of document.querySelectorAll("style"))
    if (sheet && textContent.search(WINDOW_HEIGHT) >= 0) limitWindowHeights(sheet.cssRules);
  const itemStyle = hasOwnAlignment() ? "" : ITEM_STYLE;
  addStyle(PAGE_STYLE + DIRECTION_STYLE + itemStyle + (query.get("readerType") === "markdown" ? SOURCE_STYLE : ""));
  if (!query.get("isFromOrvClipper")) document.body.classList.add("orv-editor-body");
  setThemeMode(query.get("themeMode"));
}

export function setParagraphSpacing(spacingPx: number): void {
  if (query.get("isFromOrvClipper")) return;
  spacingStyle ??= addStyle("");
  spacingStyle.textContent = MARGINS.map(
    ([tags, top, bottom]) =>
      `.orv-editor-body :is(${tags}) { margin-top: ${spacingPx * top}px; margin-bottom: ${spacingPx * bottom}px; }`,
  ).join("\n");
}

export function setThemeMode(mode: string | null): void {
  setDarkMode(mode === "dark" || (mode === "auto" && matchMedia("(prefers-color-scheme: dark)").matches));
}

export function setDarkMode(isDark: boolean): void {
  if (isDark === Boolean(darkStyle)) return;
  darkStyle?.remove();
  darkStyle = isDark ? addStyle(DARK_STYLE) : undefined;
  keepTextReadable();
}

/** From 0 to 255; nothing for a colour through which the ground shows. */
function brightness(color: string): number | undefined {
  const [red = 0, green = 0, blue = 0, alpha = 1] = color.match(/[\d.]+/g)?.map(Number) ?? [];
  return alpha < 0.5 ? undefined : 0.3 * red + 0.59 * green + 0.11 * blue;
}

/** Web pages write much in greys up to #777. A blue or red of the same brightness, as of a link, can still be read. */
const isDarkGrey = (color: string) => (color.match(/\d+/g) ?? []).slice(0, 3).every((channel) => Number(channel) < 128);

/** A note's own colours expect a white ground. In the dark theme, text that would vanish takes the opposite tone. */
export function keepTextReadable(): void {
  for (const element of document.querySelectorAll(`[${PASSING_MARKS.tone}]`))
    element.removeAttribute(PASSING_MARKS.tone);
  if (!darkStyle) return;
  const marks: [Element, string][] = [];
  const walk = (element: Element, outerGround: number, isMarked: boolean) => {
    const { color, backgroundColor } = getComputedStyle(element);
    const [text = 128, ground = outerGround] = [brightness(color), brightness(backgroundColor)];
    const vanishes = ground > 140 ? text > 200 : text < 100 || isDarkGrey(color);
    if (vanishes) marks.push([element, ground > 140 ? "dark" : "light"]);
    // It would inherit a tone that was chosen for another ground.
    else if (isMarked && ground > 140 !== outerGround > 140) marks.push([element, ground > 140 ? "dark" : "light"]);
    for (const child of element.children) walk(child, ground, isMarked || vanishes);
  };
  walk(document.documentElement, 0, false);
  for (const [element, tone] of marks) element.setAttribute(PASSING_MARKS.tone, tone);
}
