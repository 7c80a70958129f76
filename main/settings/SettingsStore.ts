import { join } from "node:path";
import type { FileLog } from "../start/FileLog.ts";
import { readJsonFile, writeJsonFile } from "./jsonFile.ts";
import type { Secrets } from "./Secrets.ts";

const PASSWORD_KEY = "proxy.password";

function isSealed(value: unknown): value is { sealed: string } {
  return typeof value === "object" && value !== null && "sealed" in value;
}

/** The settings of this installation, under dotted keys in "settings.json". Every read goes to the file. */
export class SettingsStore {
  private readonly path: string;

  constructor(
    userDataDir: string,
    private readonly secrets: Secrets,
    private readonly log: FileLog,
  ) {
    this.path = join(userDataDir, "settings.json");
  }

  get(key: string): unknown {
    const values = readJsonFile(this.path, this.log);
    const value = Object.hasOwn(values, key) ? values[key] : undefined;
    if (key !== PASSWORD_KEY || !isSealed(value)) return value;
    try {
      return this.secrets.unseal(value.sealed);
    } catch (error) {
      this.log.error("the proxy password cannot be read any more: ", error);
      return undefined;
    }
  }

  /** The empty text for a key that is missing or holds something else. */
  getText(key: string): string {
    const value = this.get(key);
    return typeof value === "string" ? value : "";
  }

  set(key: string, value: unknown): void {
    const stored = key === PASSWORD_KEY && typeof value === "string" ? { sealed: this.secrets.seal(value) } : value;
    writeJsonFile(this.path, { ...readJsonFile(this.path, this.log), [key]: stored });
  }
}
