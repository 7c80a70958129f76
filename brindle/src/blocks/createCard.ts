import { createElement } from "../utils/dom.ts";

/** A plain card with an icon, a title and some text, for content that is named but not drawn. */
export function createCard(icon: string, title: string, detail: string): HTMLElement {
  const card = createElement("div", ["editor-card"]);
  createElement("span", ["editor-card-icon"], card).innerHTML = icon;
  createElement("div", ["editor-card-title"], card).textContent = title;
  if (detail) createElement("div", ["editor-card-detail"], card).textContent = detail;
  return card;
}
