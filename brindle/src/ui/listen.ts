import type { Disposer } from "../../../base/index.ts";

type Events = HTMLElementEventMap & WindowEventHandlersEventMap;

/** Adds a listener and answers how to remove it. */
export function listen<Name extends keyof Events>(
  target: EventTarget,
  name: Name,
  listener: (event: Events[Name]) => void,
  options?: AddEventListenerOptions,
): Disposer {
  target.addEventListener(name, listener as EventListener, options);
  return () => target.removeEventListener(name, listener as EventListener, options);
}

/** The element that an event happened on; for a text node its parent. */
export function getEventElement({ target }: Event): Element | null {
  if (target instanceof Element) return target;
  return target instanceof Node ? target.parentElement : null;
}
