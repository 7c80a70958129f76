/** In the local storage: the theme of whoever was here last, until somebody's settings have been read. */
export const KEY_LAST_THEME = "lastTheme";
