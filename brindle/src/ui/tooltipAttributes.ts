import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";

/** Gives an element of the editor, or of one of its popups, a tooltip. `info` is a second, fainter line. */
export function setTooltip(element: HTMLElement, text: string, info?: string): void {
  element.classList.add(EDITOR_CLASS.TOOLTIP);
  element.dataset.tooltip = text;
  if (info) element.dataset.tooltipInfo = info;
}
