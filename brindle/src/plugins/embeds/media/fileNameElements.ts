import { createElement } from "../../../utils/dom.ts";
import { getFileExt } from "../../../utils/file.ts";
import { Icons } from "../../../utils/icons.ts";

/** The dot, and two characters before it. */
const TAIL_BEFORE_EXTENSION = 3;

/** Writes the name in two parts, so that the front can be shortened while the end stays readable. */
export function appendFileName(parent: HTMLElement, name: string, frontClass: string): void {
  const characters = Array.from(name);
  const cut = characters.length - getFileExt(name).length - TAIL_BEFORE_EXTENSION;
  createElement("span", [frontClass], parent).textContent = cut > 0 ? characters.slice(0, cut).join("") : name;
  if (cut > 0) createElement("span", null, parent).textContent = characters.slice(cut).join("");
}

/** The bar with a file's name, at the bottom of a preview or of an upload. */
export function appendInfoBar(element: HTMLElement, name: string): void {
  const bar = createElement("div", ["editor-preview-info"], element);
  bar.innerHTML = Icons.filePrefixIcon;
  appendFileName(bar, name, "editor-preview-filename-front");
}
