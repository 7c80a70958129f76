import { existsSync, readdirSync, rmSync } from "node:fs";
import { basename, join } from "node:path";
import { Logger } from "../../../base/index.ts";

/**
 * For when Chromium has ended. An entry of the response cache that is deleted while something still has it open is only
 * renamed, and may stay until the next start. It may be the readable copy of a protected note.
 */
export function removeDeletedCacheFiles(profileDir: string): void {
  const caches = join(profileDir, "Default", "Service Worker", "CacheStorage");
  if (!existsSync(caches)) return;
  try {
    for (const name of readdirSync(caches, { recursive: true, encoding: "utf8" })) {
      if (basename(name).startsWith("todelete_")) rmSync(join(caches, name), { force: true });
    }
  } catch (err) {
    Logger.error("failed to remove deleted cache files", { err });
  }
}
