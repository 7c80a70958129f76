import type { Disposer } from "../../../../base/index.ts";
import { isCompositingKeydownInSafari, isEscape } from "../../blocks/keyboard/keyboardTypes.ts";
import { clientType } from "../../utils/client.ts";
import { listen } from "../listen.ts";

/** Listens to the key presses that are not an input method's. */
export function listenToKeys(
  target: EventTarget,
  listener: (event: KeyboardEvent) => void,
  options?: AddEventListenerOptions,
): Disposer {
  const handleKey = (event: KeyboardEvent) => {
    // On Android each word is composed, and its Enter is meant as such.
    const isInputMethods = event.isComposing && !(clientType.isAndroid && event.key === "Enter");
    if (!isInputMethods && !isCompositingKeydownInSafari(event)) listener(event);
  };
  return listen(target, "keydown", handleKey, options);
}

/** Also hears the keys that nothing on the page gets: a control that has gone leaves the focus nowhere. */
function listenInside(dialog: HTMLElement, listener: (event: KeyboardEvent) => void): Disposer {
  return listenToKeys(document.body, (event) => {
    const { target } = event;
    if (target === document.body || (target instanceof Node && dialog.contains(target))) listener(event);
  });
}

/** Marks the key as used, so that the host doesn't act on it too. */
export function closeOnEscape(dialog: HTMLElement, close: () => void): Disposer {
  return listenInside(dialog, (event) => {
    if (!isEscape(event)) return;
    event.preventDefault();
    close();
  });
}

const TAB_STOPS =
  "a[href], button, input, select, textarea, summary, iframe, [controls], [tabindex], [contenteditable=true]";

function findTabStops(dialog: HTMLElement): HTMLElement[] {
  return [...dialog.querySelectorAll<HTMLElement>(TAB_STOPS)].filter(
    (element) =>
      element.tabIndex >= 0 && !element.matches(":disabled") && element.checkVisibility({ visibilityProperty: true }),
  );
}

/** Tab goes round in the dialog. What is behind it would be used unseen. */
export function keepTabInside(dialog: HTMLElement): Disposer {
  return listenInside(dialog, (event) => {
    const { key, shiftKey, target, defaultPrevented } = event;
    if (key !== "Tab" || event.ctrlKey || event.altKey || event.metaKey || defaultPrevented) return;
    const stops = findTabStops(dialog);
    const ahead = shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
    const isAhead = (stop: HTMLElement) => Boolean((target as Node).compareDocumentPosition(stop) & ahead);
    if (target !== document.body && stops.some(isAhead)) return;
    event.preventDefault();
    stops.at(shiftKey ? -1 : 0)?.focus();
  });
}
