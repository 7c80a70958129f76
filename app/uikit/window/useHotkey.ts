import { useLayoutEffect, useRef } from "react";
import { commandKeyOf } from "../../../base/index.ts";

type Handler = (event: KeyboardEvent) => void;

interface HotkeyOptions {
  enabled?: boolean;
  /** Where the key belongs to the focused element. */
  except?: (target: HTMLElement) => boolean;
  preventDefault?: boolean;
}

/** All hotkeys share one listener and one look-up: they hear every typed key. */
const handlersByKeys = new Map<string, Set<Handler>>();

function describeKeys(event: KeyboardEvent): string {
  const { ctrlKey, metaKey, altKey, shiftKey } = event;
  return [ctrlKey && "ctrl", metaKey && "meta", altKey && "alt", shiftKey && "shift", commandKeyOf(event)]
    .filter(Boolean)
    .join("+")
    .toLowerCase();
}

function dispatch(event: KeyboardEvent): void {
  const isCommand = event.ctrlKey || event.metaKey || event.key === "Escape";
  // AltGr types a character, though some systems report it as Ctrl and Alt.
  if (!isCommand || event.getModifierState("AltGraph")) return;
  // A copy, since a handler may render and so bind others.
  for (const handler of Array.from(handlersByKeys.get(describeKeys(event)) ?? [])) handler(event);
}

/** What is under a modal dialog is out of reach of the mouse, and so of keys. */
function isUnderDialog(): boolean {
  return document.querySelector("[aria-modal=true], dialog:modal") !== null;
}

/**
 * Binds a key for the whole page while the component is mounted. It rests while a modal dialog is open.
 * @param keys "escape", or a key with Ctrl or Cmd in the order "mod+alt+shift+f"; "mod" is Cmd on macOS, else Ctrl.
 */
export function useHotkey(keys: string, handler: Handler, options: HotkeyOptions = {}): void {
  const { enabled = true, except, preventDefault } = options;
  const handle: Handler = (event) => {
    if (event.target instanceof HTMLElement && except?.(event.target)) return;
    if (preventDefault) event.preventDefault();
    if (!isUnderDialog()) handler(event);
  };
  const latest = useRef(handle);
  useLayoutEffect(() => void (latest.current = handle));

  useLayoutEffect(() => {
    if (!enabled) return undefined;
    const name = keys.replace("mod", window.orvApp.platform.isMac ? "meta" : "ctrl");
    const listener: Handler = (event) => latest.current(event);
    const handlers = handlersByKeys.get(name) ?? new Set();
    handlersByKeys.set(name, handlers.add(listener));
    document.addEventListener("keydown", dispatch);
    return () => void handlers.delete(listener);
  }, [keys, enabled]);
}
