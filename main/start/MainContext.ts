import type { Translator } from "../menu/Translator.ts";
import type { SettingsStore } from "../settings/SettingsStore.ts";
import type { Shell } from "../shell/Shell.ts";
import type { FileLog } from "./FileLog.ts";

/** What nearly every part of the main process works with. */
export interface MainContext {
  shell: Shell;
  log: FileLog;
  settings: SettingsStore;
  translator: Translator;
  /** Where the local server listens in this run. */
  accountServerPort: number;
}
