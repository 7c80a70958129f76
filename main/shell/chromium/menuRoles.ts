import type { MenuItem, MenuRole, ShellWindow } from "../Shell.ts";
import type { DevToolsSession } from "./DevToolsPipe.ts";

const CTRL = 2;
const COMMAND = 4;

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

const ZOOM_KEYS: Partial<Record<MenuRole, { key: string; code: string; keyCode: number }>> = {
  resetZoom: { key: "0", code: "Digit0", keyCode: 48 },
  zoomIn: { key: "=", code: "Equal", keyCode: 187 },
  zoomOut: { key: "-", code: "Minus", keyCode: 189 },
};

/** The items whose accelerators the page has to report. */
export function itemsWithKeys(menus: MenuItem[]): MenuItem[] {
  return menus
    .flatMap((menu) => menu.submenu ?? [])
    .filter((item) => item.accelerator && item.enabled !== false && item.visible !== false)
    .filter(({ role }) => !EDIT_ROLES.has(role) && !(role && ZOOM_KEYS[role]));
}

/** Does for a window what a standard menu item promises. */
export function runRole(role: MenuRole, window: ShellWindow & { toggleDevTools(): void }, page: DevToolsSession): void {
  const zoom = ZOOM_KEYS[role];
  if (zoom) {
    // With a native code, a key that the page leaves alone goes on to the browser's own shortcuts.
    const { key, code, keyCode } = zoom;
    const modifiers = process.platform === "darwin" ? COMMAND : CTRL;
    const press = { key, code, modifiers, windowsVirtualKeyCode: keyCode, nativeVirtualKeyCode: keyCode };
    page.post("Input.dispatchKeyEvent", { type: "rawKeyDown", ...press });
  } else if (EDIT_ROLES.has(role)) page.post("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [role] });
  else if (role === "reload") window.reload();
  else if (role === "toggleDevTools") window.toggleDevTools();
  else if (role === "togglefullscreen") window.setFullScreen(!window.getState().fullScreen);
  else if (role === "minimize" || role === "hide") window.minimize();
  else if (role === "close") window.close();
  else window.show();
}
