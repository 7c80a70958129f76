import { cancelEvent } from "../../blocks/keyboard/cancelEvent.ts";
import { isModifierKey } from "../../blocks/keyboard/keyboardTypes.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { closestPopupBox, getPopupAt } from "../positioning.ts";

const RIGHT_BUTTON = 2;
const ROW = `.${EDITOR_CLASS.CLICKABLE_ITEM}:not(.${EDITOR_CLASS.DISABLED})`;

/** A click names the right button, or on a Mac Control is held. */
export function isAskedByKey(event: MouseEvent): boolean {
  const isTouch = event instanceof PointerEvent && event.pointerType === "touch";
  return event.button !== RIGHT_BUTTON && !event.ctrlKey && !isTouch;
}

/** Only the menu's list scrolls to the row, and never the page. */
function focusRow(row: Element | null | undefined): void {
  if (!(row instanceof HTMLElement)) return;
  row.tabIndex = -1;
  row.focus({ preventScroll: true });
  const { parentElement: list } = row;
  if (!list) return;
  const [shown, wanted] = [list.getBoundingClientRect(), row.getBoundingClientRect()];
  list.scrollTop += Math.min(wanted.top - shown.top, 0) + Math.max(wanted.bottom - shown.bottom, 0);
}

function openSubMenu(row: Element | null): boolean {
  const popup = row?.matches(ROW) && getPopupAt(row);
  if (!popup) return false;
  popup.show();
  focusRow(popup.popper.querySelector(ROW));
  return true;
}

/** For a menu that a key has opened. It keeps the focus, and every key, until it closes. */
export function workByKeys(menu: HTMLElement, close: () => void): void {
  focusRow(menu.querySelector(ROW));
  // A press beside the rows would take the focus from them.
  menu.addEventListener("mousedown", (event) => event.preventDefault());
  menu.addEventListener("keydown", (event) => {
    if (isModifierKey(event.key)) return;
    cancelEvent(event);
    const row = document.activeElement;
    const rows = [...(row?.parentElement?.querySelectorAll(`:scope > ${ROW}`) ?? [])];
    const index = row ? rows.indexOf(row) : -1;
    if (event.key === "ArrowDown") focusRow(rows[(index + 1) % rows.length]);
    else if (event.key === "ArrowUp") focusRow(rows.at(index > 0 ? index - 1 : -1));
    else if (event.key === "ArrowRight") openSubMenu(row);
    else if (event.key === "ArrowLeft") {
      const parent = row && getPopupAt(closestPopupBox(row))?.reference;
      if (parent?.matches(ROW)) focusRow(parent);
    } else if (event.key === "Enter" || event.key === " ") {
      if (!openSubMenu(row) && row instanceof HTMLElement) row.click();
    } else if (event.key === "Escape" || event.key === "Tab") close();
  });
}
