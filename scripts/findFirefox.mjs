import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

/**
 * The installed Firefox, on the PATH or in the usual places.
 * @returns {string | undefined}
 */
export function findFirefox() {
  const { PATH = "", PROGRAMFILES = "" } = process.env;
  return [
    ...["firefox-esr", "firefox"].flatMap((name) => PATH.split(delimiter).map((folder) => join(folder, name))),
    "/Applications/Firefox.app/Contents/MacOS/firefox",
    join(PROGRAMFILES, "Mozilla Firefox", "firefox.exe"),
  ].find((path) => existsSync(path));
}
