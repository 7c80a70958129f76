import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { rootDir } from "./folders.mjs";

/** Under Wayland our windows carry this name, which Chromium makes from the page that they open with. */
const FILE_NAME = "chrome-orvella.localhost__blank.html-Default.desktop";

/**
 * Tells a Linux desktop the name and the picture of our windows, for its dock and window switcher. It adds nothing to the
 * menus. Under X11 the windows are known by their class.
 */
export function writeDesktopEntry() {
  const { ORVELLA_CHROMIUM_ARGS = "", XDG_DATA_HOME } = process.env;
  if (process.platform !== "linux" || ORVELLA_CHROMIUM_ARGS.includes("--headless")) return;
  const entry = `[Desktop Entry]
Type=Application
Name=Orvella
Icon=${join(rootDir, "assets", "icon.png")}
Path=${rootDir}
Exec="${process.execPath}" scripts/start.mjs
StartupWMClass=Orvella
SingleMainWindow=true
NoDisplay=true
`;
  try {
    const folder = join(XDG_DATA_HOME || join(homedir(), ".local", "share"), "applications");
    const file = join(folder, FILE_NAME);
    if (existsSync(file) && readFileSync(file, "utf8") === entry) return;
    mkdirSync(folder, { recursive: true });
    writeFileSync(file, entry);
  } catch {
    // A home that can't be written to only costs the name and the picture.
  }
}
