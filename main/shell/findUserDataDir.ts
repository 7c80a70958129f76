import { homedir } from "node:os";
import { join, resolve } from "node:path";

/** Where this installation keeps everything: `ORVELLA_USER_DATA`, else the system's place for application data. */
export function findUserDataDir(): string {
  const { ORVELLA_USER_DATA, APPDATA, XDG_CONFIG_HOME } = process.env;
  if (ORVELLA_USER_DATA) return resolve(ORVELLA_USER_DATA);
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support", "Orvella");
  return join((process.platform === "win32" ? APPDATA : XDG_CONFIG_HOME) || join(homedir(), ".config"), "Orvella");
}
