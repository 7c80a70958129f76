import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const NAMES = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];

/**
 * The installed Chromium: the one named by `ORVELLA_CHROMIUM`, else one on the PATH or in the usual places.
 * @returns {string | undefined}
 */
export function findChromium() {
  const { ORVELLA_CHROMIUM, PATH = "", PROGRAMFILES = "", LOCALAPPDATA = "" } = process.env;
  if (ORVELLA_CHROMIUM) return ORVELLA_CHROMIUM;
  return [
    ...NAMES.flatMap((name) => PATH.split(delimiter).map((folder) => join(folder, name))),
    "/Applications/Chromium.app/Contents/MacOS/Chromium",
    "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
    join(LOCALAPPDATA, "Chromium", "Application", "chrome.exe"),
    join(PROGRAMFILES, "Google", "Chrome", "Application", "chrome.exe"),
  ].find((path) => existsSync(path));
}
