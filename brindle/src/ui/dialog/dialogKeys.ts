import type { Disposer } from "../../../../base/index.ts";
import { isCompositingKeydownInSafari, isEscape } from "../../blocks/keyboard/keyboardTypes.ts";
import { listen } from "../listen.ts";

/** Listens to the key presses that are not an input method's. */
export function listenToKeys(
  target: EventTarget,
  listener: (event: KeyboardEvent) => void,
  options?: AddEventListenerOptions,
): Disposer {
  let compositionEndTime: number | null = null;
  const handleKey = (event: KeyboardEvent) => {
    if (!event.isComposing && !isCompositingKeydownInSafari(compositionEndTime)) listener(event);
  };
  const stops = [
    listen(target, "compositionend", () => (compositionEndTime = Date.now()), options),
    listen(target, "keydown", handleKey, options),
  ];
  return () => stops.forEach((stop) => stop());
}

/** Marks the key as used, so that the host doesn't act on it too. */
export function closeOnEscape(target: EventTarget, close: () => void): Disposer {
  return listenToKeys(target, (event) => {
    if (!isEscape(event)) return;
    event.preventDefault();
    close();
  });
}
