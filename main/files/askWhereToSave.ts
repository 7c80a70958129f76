import type { DialogFilter } from "../bridge/OrvApp.ts";
import { assert } from "../ipc/assert.ts";
import type { Shell, ShellWindow } from "../shell/Shell.ts";
import { appLock } from "../windows/appLock.ts";
import { toPlainFileName } from "./writeTemporaryCopy.ts";

/**
 * Gives the chosen path, or the empty text. The name may come from a note, so it cannot lead to another folder. While the
 * application is locked, the question waits.
 */
export async function askWhereToSave(
  shell: Pick<Shell, "getDownloadsDir">,
  window: Pick<ShellWindow, "showSaveDialog"> | undefined,
  name: string,
  filters: DialogFilter[] = [],
): Promise<string> {
  assert(window);
  if (!(await appLock.whenUnlocked())) return "";
  return window.showSaveDialog(shell.getDownloadsDir(), toPlainFileName(name), filters);
}
