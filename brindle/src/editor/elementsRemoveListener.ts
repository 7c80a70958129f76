// A popup marks its anchor with an attribute. When a marked element leaves the page, the popup has to go too.
import { EDITOR_EVENT } from "../interface/enums.ts";
import type { Editor } from "./Editor.ts";

export const OBSERVE_ELEMENT_REMOVE_KEY = "data-observe-remove";

export function triggerElementRemoveEvent(element: Element, events: Editor["events"]): void {
  const marked = element.hasAttribute(OBSERVE_ELEMENT_REMOVE_KEY)
    ? [element]
    : element.querySelectorAll(`[${OBSERVE_ELEMENT_REMOVE_KEY}]`);
  for (const anchor of marked) events.emit(EDITOR_EVENT.ELEMENT_REMOVE, anchor);
}

export function createElementRemoveListener(rootElement: HTMLElement, events: Editor["events"]): MutationObserver {
  const observer = new MutationObserver((records) => {
    for (const { removedNodes } of records) {
      for (const node of removedNodes) {
        if (node instanceof Element && !node.isConnected) triggerElementRemoveEvent(node, events);
      }
    }
  });
  observer.observe(rootElement, { childList: true, subtree: true });
  return observer;
}

export function destroyElementRemoveListener(observer: MutationObserver): void {
  observer.disconnect();
}
