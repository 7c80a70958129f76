const KEPT_SECONDS = 365 * 24 * 60 * 60;

/**
 * The theme that whoever was here last has chosen, for the time until somebody's settings have been read. It is a cookie,
 * since the blank page with which a desktop window begins has an origin of its own, and reads it too.
 */
export function readLastTheme(): "dark" | "light" | undefined {
  const [, theme] = /\blastTheme=(dark|light)/.exec(document.cookie) ?? [];
  return theme === "dark" || theme === "light" ? theme : undefined;
}

export function keepLastTheme(theme: string): void {
  document.cookie = `lastTheme=${theme}; path=/; max-age=${KEPT_SECONDS}; samesite=strict`;
}
