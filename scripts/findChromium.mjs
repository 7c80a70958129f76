import { existsSync, readFileSync, realpathSync, statSync } from "node:fs";
import { delimiter, join } from "node:path";

const NAMES = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];

/** Below each folder that a Mac has for programs. */
const MAC_PATHS = [
  "Chromium.app/Contents/MacOS/Chromium",
  "Google Chrome.app/Contents/MacOS/Google Chrome",
  "Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
];

/** Below each folder that Windows has for programs. Chrome lies among a person's own data where only they have it. */
const WINDOWS_PATHS = [
  "Chromium/Application/chrome.exe",
  "Google/Chrome/Application/chrome.exe",
  "Microsoft/Edge/Application/msedge.exe",
];

const LONGEST_SCRIPT_BYTES = 10_000;

/** Whether it is a snap's command, or Ubuntu's script that calls one. */
export function isSnap(/** @type {string} */ path) {
  try {
    const program = realpathSync(path);
    if (program === "/usr/bin/snap" || program.startsWith("/snap/")) return true;
    return statSync(program).size < LONGEST_SCRIPT_BYTES && readFileSync(program, "utf8").includes("/snap/bin/");
  } catch {
    // A folder, or a program that may be run but not read. Everybody may read Ubuntu's.
    return false;
  }
}

/**
 * The installed Chromium: the one named by `ORVELLA_CHROMIUM`, else one on the PATH or in the usual places, and a snap
 * only when there is no other.
 * @returns {string | undefined}
 */
export function findChromium() {
  const {
    ORVELLA_CHROMIUM,
    PATH = "",
    HOME = "",
    PROGRAMFILES,
    "PROGRAMFILES(X86)": PROGRAMFILES_X86,
    LOCALAPPDATA,
  } = process.env;
  if (ORVELLA_CHROMIUM) return ORVELLA_CHROMIUM;
  // Whoever has one in the first folder stays with it, and so does their profile.
  const macFolders = ["/Applications", `${HOME}/Applications`];
  const windowsFolders = [PROGRAMFILES, PROGRAMFILES_X86, LOCALAPPDATA].filter((folder) => folder !== undefined);
  const installed = [
    ...NAMES.flatMap((name) => PATH.split(delimiter).map((folder) => join(folder, name))),
    ...macFolders.flatMap((folder) => MAC_PATHS.map((path) => join(folder, path))),
    ...WINDOWS_PATHS.flatMap((path) => windowsFolders.map((folder) => join(folder, path))),
  ].filter((path) => existsSync(path));
  return installed.find((path) => !isSnap(path)) ?? installed[0];
}
