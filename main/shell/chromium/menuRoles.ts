import type { MenuItem, MenuRole, ShellWindow } from "../Shell.ts";
import type { DevToolsSession } from "./DevToolsPipe.ts";

const MAIN_MODIFIER = process.platform === "darwin" ? 4 : 2;
const SHIFT = 8;

/** For these the browser has keys of its own, which must reach it untouched. */
const EDIT_ROLES = new Set<MenuRole | undefined>([
  "undo",
  "redo",
  "cut",
  "copy",
  "paste",
  "pasteAndMatchStyle",
  "selectAll",
]);

/** The browser goes by the code. A page is told a key that it has no use for: "=" would make text a subscript. */
const ZOOM_KEYS: Partial<Record<MenuRole, { key: string; keyCode: number }>> = {
  resetZoom: { key: "0", keyCode: 48 },
  zoomIn: { key: "ZoomIn", keyCode: 187 },
  zoomOut: { key: "ZoomOut", keyCode: 189 },
};

/** A note has a history of its own, of which the browser's commands know nothing. */
const HISTORY_KEYS: Partial<Record<MenuRole, number>> = { undo: MAIN_MODIFIER, redo: MAIN_MODIFIER + SHIFT };

/** The items whose accelerators the page has to report. Command+H is left to Chromium, since only macOS can hide a window. */
export function itemsWithKeys(menus: MenuItem[]): MenuItem[] {
  return menus
    .flatMap((menu) => menu.submenu ?? [])
    .filter((item) => item.accelerator && item.enabled !== false && item.visible !== false)
    .filter(({ role }) => !EDIT_ROLES.has(role) && !(role && ZOOM_KEYS[role]) && role !== "hide");
}

/** Does for a window what a standard menu item promises. */
export function runRole(role: MenuRole, window: ShellWindow & { toggleDevTools(): void }, page: DevToolsSession): void {
  const zoom = ZOOM_KEYS[role];
  if (zoom) {
    // With a native code, a key that the page leaves alone goes on to the browser's own shortcuts.
    const { key, keyCode } = zoom;
    const press = { key, modifiers: MAIN_MODIFIER, windowsVirtualKeyCode: keyCode, nativeVirtualKeyCode: keyCode };
    page.post("Input.dispatchKeyEvent", { type: "rawKeyDown", ...press });
  } else if (EDIT_ROLES.has(role)) {
    const modifiers = HISTORY_KEYS[role];
    const press = modifiers && { key: "z", code: "KeyZ", modifiers, windowsVirtualKeyCode: 90 };
    page.post("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [role], ...press });
  } else if (role === "reload") window.reload();
  else if (role === "toggleDevTools") window.toggleDevTools();
  else if (role === "togglefullscreen") window.setFullScreen(!window.getState().fullScreen);
  else if (role === "minimize" || role === "hide") window.minimize();
  else if (role === "close") window.close();
  else window.show();
}
