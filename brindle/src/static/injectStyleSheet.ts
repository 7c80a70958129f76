import { createElement } from "../utils/dom.ts";

/** Exports find the editor's styles by this class. */
export const STYLE_SHEET_CLASS = "editor-style-css";

const injected = new Set<string>();

/** Appends a sheet to the page, once, for good. */
export function injectStyleSheet(css: string): void {
  if (injected.has(css)) return;
  injected.add(css);
  createElement("style", [STYLE_SHEET_CLASS], document.head).textContent = css;
}
