/** What kind of key was pressed. Published as the namespace `keyboardTypes`. */
import { isSafari } from "../../utils/browser.ts";
import { clientType } from "../../utils/client.ts";

const NAVIGATION_KEYS = new Set([
  "ArrowDown",
  "ArrowUp",
  "ArrowLeft",
  "ArrowRight",
  "End",
  "Home",
  "PageDown",
  "PageUp",
]);
const MODIFIER_KEYS = new Set(["Shift", "Control", "Alt", "Meta", "AltGraph", "CapsLock"]);
const KEYS_TOWARDS_START = new Set(["ArrowUp", "ArrowLeft", "Home", "PageUp"]);

export function isMac(): boolean {
  return /Mac|iPhone|iPod|iPad/i.test(navigator.platform);
}

/** "Process" is a key that goes to an input method; Android's keyboards report no key at all. */
export function isPrintableKey(key: string): boolean {
  return key.length === 1 || key === "Process" || (key === "Unidentified" && clientType.isAndroid);
}

export function isModifierKey(key: string): boolean {
  return MODIFIER_KEYS.has(key);
}

export function isNavigationKey(key: string): boolean {
  return NAVIGATION_KEYS.has(key);
}

/** "Forward" is towards the start of the document. */
export function isMoveForward(key: string): boolean {
  return KEYS_TOWARDS_START.has(key);
}

export function isControlEvent(event: KeyboardEvent): boolean {
  return event.ctrlKey || event.altKey || event.shiftKey || event.metaKey;
}

export function isShortcutEvent(event: KeyboardEvent): boolean {
  return Boolean(event.key) && (event.ctrlKey || event.metaKey || event.altKey);
}

export function hasCtrlOrCmd(event: KeyboardEvent): boolean {
  return isMac() ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey;
}

export function hasCtrlOrCmdOnly(event: KeyboardEvent): boolean {
  return hasCtrlOrCmd(event) && !event.altKey && !event.shiftKey;
}

export function hasAltOnly(event: KeyboardEvent): boolean {
  return event.altKey && !event.metaKey && !event.ctrlKey && !event.shiftKey;
}

export function isEnterOnly(event: KeyboardEvent): boolean {
  return isBareKey(event, "Enter");
}

export function isShiftEnter(event: KeyboardEvent): boolean {
  return event.key === "Enter" && event.shiftKey && !isShortcutEvent(event);
}

export function isEscape(event: KeyboardEvent): boolean {
  return isBareKey(event, "Escape");
}

export function isDelete(event: KeyboardEvent): boolean {
  return isBareKey(event, "Delete");
}

export function isBackspace(event: KeyboardEvent): boolean {
  return isBareKey(event, "Backspace");
}

export function isTab(event: KeyboardEvent): boolean {
  return isBareKey(event, "Tab");
}

export function isShiftTab(event: KeyboardEvent): boolean {
  return event.key === "Tab" && event.shiftKey && !event.ctrlKey && !event.metaKey;
}

/** Safari reports a key that an input method has used only afterwards, when that may compose no more. */
export function isCompositingKeydownInSafari(event: KeyboardEvent): boolean {
  return event.keyCode === 229 && !event.isComposing && isSafari();
}

function isBareKey(event: KeyboardEvent, key: string): boolean {
  return event.key === key && !isControlEvent(event);
}
