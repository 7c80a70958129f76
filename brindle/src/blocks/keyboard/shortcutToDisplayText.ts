import { isMac } from "./keyboardTypes.ts";

/** The order in which Apple's menus show the modifiers. */
const MODIFIER_SYMBOLS = ["⌃", "⌥", "⇧", "⌘"];

/** An accelerator such as "CtrlOrCmd+Shift+V" as menus and tooltips show it on this platform. */
export function shortcutToDisplayText(shortcut = ""): string {
  if (!isMac()) return replaceShortcutCtrlOrCmd(shortcut);
  const text = shortcut
    .replace("CtrlOrCmd", "⌘")
    .replace("Shift", "⇧")
    .replace("Ctrl", "⌃")
    .replace("Alt", "⌥")
    .replaceAll(/\+(?!$)/g, "");
  const modifiers = MODIFIER_SYMBOLS.filter((symbol) => text.includes(symbol));
  return modifiers.join("") + modifiers.reduce((rest, symbol) => rest.replace(symbol, ""), text);
}

export function replaceShortcutCtrlOrCmd(shortcut = ""): string {
  return shortcut.replace("CtrlOrCmd", isMac() ? "Command" : "Ctrl");
}
