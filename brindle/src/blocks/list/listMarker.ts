// The number, bullet or box before an item's text. The stylesheet draws it, so a hit is found by geometry.
import { getEditor } from "../../editor/registry.ts";
import { getRangeRect } from "../../utils/dom.ts";
import { createRange } from "../blockText.ts";
import { isCollapsed } from "../selection/readSelection.ts";
import { createBulletMask, isBulletMask, removeBulletMask } from "./bulletMask.ts";
import { toggleCheckbox } from "./checkbox.ts";
import { getLi, getOL, isCheckbox, isOrdered, isTextOnly } from "./listElement.ts";

const CHECKBOX_SLACK_PX = 4;
const HOVER_CLASSES = ["checkbox-hover", "list-hover"];

export function getBulletRect(block: HTMLElement): DOMRect {
  const line = getRangeRect(createRange(block, 0)) ?? getLi(block).getBoundingClientRect();
  const style = getComputedStyle(getLi(block), "::before");
  // A number's column: its box is wider, for a long one.
  const content = parseFloat(style.gridTemplateColumns) || parseFloat(style.width);
  const width = content + parseFloat(style.paddingLeft) + parseFloat(style.paddingRight);
  const left = style.direction === "rtl" ? line.right : line.left - width;
  return new DOMRect(left, line.top, width, line.height);
}

export function getCheckboxRect(block: HTMLElement): DOMRect {
  const { left, top } = getOL(block).getBoundingClientRect();
  const style = getComputedStyle(getOL(block), "::before");
  const x = left + parseFloat(style.left) + parseFloat(style.marginLeft);
  const y = top + parseFloat(style.top) + parseFloat(style.marginTop);
  return new DOMRect(x, y, parseFloat(style.width), parseFloat(style.height));
}

export function isOnListMarker(block: HTMLElement, { clientX: x, clientY: y, target }: MouseEvent): boolean {
  if (isBulletMask(target)) return !isCheckbox(block);
  const [element, rect, slack] = isCheckbox(block)
    ? [getOL(block), getCheckboxRect(block), CHECKBOX_SLACK_PX]
    : [getLi(block), getBulletRect(block), 0];
  const inside = x > rect.left - slack && x < rect.right + slack && y > rect.top - slack && y < rect.bottom + slack;
  return inside && document.elementFromPoint(x, y) === element;
}

export function clearListHover(block: HTMLElement): void {
  getOL(block).classList.remove(...HOVER_CLASSES);
  removeBulletMask(getEditor(block), block);
}

/** Marks a box or number while the pointer is on it. Leaving the block clears the mark, so only one item has it. */
export function trackMarkerHover(block: HTMLElement, event: MouseEvent): boolean {
  const hoverable = (isCheckbox(block) || isOrdered(block)) && !isTextOnly(block) && !getEditor(block).options.isMobile;
  if (!hoverable || !isOnListMarker(block, event)) {
    clearListHover(block);
  } else if (isCheckbox(block)) {
    getOL(block).classList.add("checkbox-hover");
  } else {
    getOL(block).classList.add("list-hover");
    if (!getEditor(block).options.disableListBulletClick) createBulletMask(block, getBulletRect(block));
  }
  return true;
}

/** A press keeps the caret where it is, but a drag from there selects: Chromium asks again when that begins. */
function refuseCaret(): void {
  const refuse = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  addEventListener("selectstart", refuse, { capture: true, once: true });
  setTimeout(() => removeEventListener("selectstart", refuse, { capture: true }));
}

/**
 * Whoever ticks a box while writing elsewhere writes on there: the browser would put the caret into the item. On a phone the
 * keyboard would come with it, over half of the list.
 */
export function handleCheckboxPress(block: HTMLElement, event: MouseEvent): boolean {
  const isOnBox = isCheckbox(block) && !isTextOnly(block) && isOnListMarker(block, event);
  const editor = getEditor(block);
  // What is selected goes with the press as ever: the page would scroll back to it, and the next key would replace it. With
  // Shift, the press selects up to the item.
  const selects = event.shiftKey || !isCollapsed() || editor.getAgentSelector().isSelected();
  if (!isOnBox || selects) return isOnBox;
  const { isMobile } = editor.options;
  if (!isMobile && document.activeElement === editor.rootContainer()) refuseCaret();
  else if (isMobile || editor.isInEditor(document.activeElement)) event.preventDefault();
  return true;
}

/** Ticks or unticks the box when both the press and the release were on it. */
export function handleCheckboxClick(block: HTMLElement, event: MouseEvent): boolean {
  const press = getEditor(block).lastEvent;
  if (!isCheckbox(block) || isTextOnly(block) || !(press instanceof MouseEvent)) return true;
  if (isOnListMarker(block, press) && isOnListMarker(block, event)) toggleCheckbox(block);
  return true;
}
