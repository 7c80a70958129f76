// The page has one mask. It lies behind a menu, and keeps presses and the wheel from the page.
import type { Disposer } from "../../../base/index.ts";
import { cancelEvent } from "../blocks/keyboard/cancelEvent.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { fixContainerForFullscreen } from "../utils/dom.ts";
import { getEventElement, listen } from "./listen.ts";

const WHEEL_DAMPING = 10;

let mask: HTMLElement | undefined;
let users = 0;

function createMask(): HTMLElement {
  const element = Object.assign(document.createElement("div"), { id: "editor-popover-mask" });
  element.addEventListener("wheel", cancelEvent, { passive: false });
  element.addEventListener("contextmenu", cancelEvent);
  element.addEventListener("mousedown", cancelEvent);
  return element;
}

export function showMask(parent: Element | null | undefined, onPress: () => void): Disposer {
  const shown = (mask ??= createMask());
  if (!shown.isConnected) fixContainerForFullscreen(parent ?? document.body).append(shown);
  users++;
  const stopListening = listen(shown, "mousedown", onPress);
  return () => {
    stopListening();
    if (--users === 0) shown.remove();
  };
}

export function isInMask(element: Element | null): boolean {
  return mask?.contains(element) ?? false;
}

/** Over a menu the wheel moves its list, and never the page. */
export function scrollMenuByWheel(event: WheelEvent): void {
  cancelEvent(event);
  const list = getEventElement(event)?.closest(`.${EDITOR_CLASS.MENU_SCROLL_CONTAINER}`);
  if (list) list.scrollTop += Math.floor(event.deltaY / WHEEL_DAMPING);
}
