import type { Disposer } from "../../../../base/index.ts";

type Listener = (event: Event) => void;

const listenersByName = new Map<string, Set<Listener>>();

function dispatch(event: Event): void {
  for (const listener of listenersByName.get(event.type) ?? []) {
    try {
      listener(event);
    } catch (error) {
      reportError(error);
    }
  }
}

/**
 * For the events that come with every key or move of the pointer. All editors of a page share one listener, since each
 * call from the browser into script costs more than an editor needs to see that the event is not for it.
 */
export function listenToDocument(name: "selectionchange" | "mousemove" | "keydown", listener: Listener): Disposer {
  const listeners = listenersByName.get(name) ?? new Set();
  listenersByName.set(name, listeners.add(listener));
  // A key is used up, and kept from others, by whatever has the focus.
  const capture = name === "keydown";
  document.addEventListener(name, dispatch, { capture });
  return () => {
    listeners.delete(listener);
    if (listeners.size === 0) document.removeEventListener(name, dispatch, { capture });
  };
}
