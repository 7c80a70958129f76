// Input as the browser gets it from a keyboard or an input method, so that its own editing takes part.
import { cdp } from "vitest/browser";

const MODIFIER_BITS: Record<string, number> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 };
const KEY_CODES: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
  F10: 121,
};

export function sendToBrowser(method: string, params: object = {}): Promise<unknown> {
  return (cdp() as { send(method: string, params: object): Promise<unknown> }).send(method, params);
}

function codeOf(key: string): string {
  if (/^[a-z]$/i.test(key)) return `Key${key.toUpperCase()}`;
  if (/^\d$/.test(key)) return `Digit${key}`;
  return key === " " ? "Space" : key in KEY_CODES ? key : "";
}

/** One key with its modifiers, as in "a", "Enter" or "Control+Shift+z". */
export async function pressKey(combination: string): Promise<void> {
  const names = combination.split(/\+(?=.)/);
  const name = names.pop() ?? "";
  const modifiers = names.reduce((bits, modifier) => bits | (MODIFIER_BITS[modifier] ?? 0), 0);
  const key = names.includes("Shift") && name.length === 1 ? name.toUpperCase() : name;
  const types = names.every((modifier) => modifier === "Shift");
  const text = !types ? "" : key === "Enter" ? "\r" : key in KEY_CODES ? "" : key;
  const windowsVirtualKeyCode = KEY_CODES[key] ?? (/^[a-z\d ]$/i.test(key) ? key.toUpperCase().charCodeAt(0) : 0);
  const event = { key, code: codeOf(key), modifiers, windowsVirtualKeyCode };
  await Promise.all([
    sendToBrowser("Input.dispatchKeyEvent", { ...event, type: text ? "keyDown" : "rawKeyDown", text }),
    sendToBrowser("Input.dispatchKeyEvent", { ...event, type: "keyUp" }),
  ]);
}

/** Shows the text as being composed; an empty text cancels the composition. */
export async function setComposition(text: string): Promise<void> {
  await sendToBrowser("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
}

export async function commitComposition(text: string): Promise<void> {
  await sendToBrowser("Input.insertText", { text });
}

/** At a point of the test's own window. */
export async function clickAt(x: number, y: number): Promise<void> {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, window.innerWidth, 0);
  const scale = frame.width / window.innerWidth;
  const event = { x: frame.x + x * scale, y: frame.y + y * scale, button: "left", clickCount: 1 };
  await sendToBrowser("Input.dispatchMouseEvent", { ...event, type: "mousePressed" });
  await sendToBrowser("Input.dispatchMouseEvent", { ...event, type: "mouseReleased" });
}
