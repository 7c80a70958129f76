import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { ShellWindow } from "../shell/Shell.ts";
import type { MainContext } from "../start/MainContext.ts";
import { getAssetPath } from "../start/paths.ts";

/**
 * Chromium looks for a new sync worker only seconds after the start, and lets the one before it finish what it has begun.
 * So after an update, the first sync would still go by the old rules. Here the page begins without one, and gets its own.
 *
 * @param window Without a page yet.
 */
export async function removeOtherWorker({ shell, log }: MainContext, window: ShellWindow): Promise<void> {
  const markFile = join(shell.userDataDir, "syncWorker");
  try {
    const mark = createHash("sha256")
      .update(readFileSync(getAssetPath("pages", "sw.js")))
      .digest("hex");
    if (existsSync(markFile) && readFileSync(markFile, "utf8") === mark) return;
    await window.removeServiceWorkers();
    writeFileSync(markFile, mark);
  } catch (error) {
    log.error("failed to remove the sync worker of another build: ", error);
  }
}
