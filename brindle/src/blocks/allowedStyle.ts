// What a document may do to its own look: colours and letters. Anything else could lay an unseen link over the page or
// fetch an address. A style that isn't shown stays stored.

/** The version marks colour their lines with it. */
const MARK_COLOR = "--op-color";
const PROPERTIES = new Set([
  "color",
  "background-color",
  "font-size",
  "font-family",
  "font-weight",
  "font-style",
  "text-align",
  "text-transform",
  "text-decoration-line",
  "text-decoration-style",
  "text-decoration-color",
]);

/** Whether the declaration can stand in a style attribute as it is. */
export function isAllowedStyle(property: string, value: string): boolean {
  if (value.includes(";")) return false;
  return PROPERTIES.has(property) || (property === MARK_COLOR && CSS.supports("color", value));
}

/** The allowed ones among the declarations, with shorthands taken apart. */
export function readAllowedStyles(css: string): [property: string, value: string][] {
  const { style } = document.createElement("div");
  style.cssText = css;
  return [...style]
    .map((property): [string, string] => [property, style.getPropertyValue(property)])
    .filter(([property, value]) => isAllowedStyle(property, value));
}

/** Whether the class is one that a document's text or box may carry, and not one of the editor's or the host's. */
export function isAllowedClass(name: string): boolean {
  return /^style-[\w-]+$/.test(name);
}
