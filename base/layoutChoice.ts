/** Key of the browser's local storage: true when the desktop layout was chosen, false when the mobile one was. */
export const KEY_OPEN_DESKTOP_ALWAYS = "openDesktopAlways";
