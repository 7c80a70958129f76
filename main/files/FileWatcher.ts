import { randomUUID } from "node:crypto";
import { type Stats, unwatchFile, watchFile } from "node:fs";
import type { FileStat, MainEvents } from "../bridge/OrvApp.ts";

const POLL_MS = 500;

/** The status as a plain record. Its dates are getters, which no copy would take along. */
export function statToJson(stats: Stats): FileStat {
  const { atime, mtime, ctime, birthtime } = stats;
  return Object.assign({}, stats, { atime, mtime, ctime, birthtime });
}

/** Watches a path that an outside program edits. It polls, because many programs save by replacing the file. */
export class FileWatcher {
  private static readonly watchers = new Map<string, FileWatcher>();
  readonly key = randomUUID();

  private constructor(
    readonly fileName: string,
    private readonly onChange: (...change: MainEvents["fileChanged"]) => void,
  ) {}

  /** Gives the key of the new watch. */
  static watchFile(path: string, onChange: FileWatcher["onChange"]): string {
    const watcher = new FileWatcher(path, onChange);
    watchFile(path, { interval: POLL_MS, persistent: false }, watcher.report);
    FileWatcher.watchers.set(watcher.key, watcher);
    return watcher.key;
  }

  static getByKey(key: string): FileWatcher | undefined {
    return FileWatcher.watchers.get(key);
  }

  /** Other watches of the same path go on. */
  unwatch(): void {
    unwatchFile(this.fileName, this.report);
    FileWatcher.watchers.delete(this.key);
  }

  private readonly report = (current: Stats, previous: Stats): void => {
    this.onChange(this.fileName, this.key, statToJson(current), statToJson(previous));
  };
}
