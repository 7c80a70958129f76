import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { join } from "node:path";
import { toErrorMessage } from "../../base/index.ts";

const MAX_FILE_BYTES = 1024 * 1024;

/** Code, message and stack. Other members of an error may hold addresses, headers or data, and stay out. */
function describe(error: unknown): string {
  if (!(error instanceof Error)) return toErrorMessage(error);
  const code = "code" in error ? `[${String(error.code)}] ` : "";
  return code + (error.stack ?? error.message);
}

/** The main process's lasting log, "logs/main.log". A full file becomes "main.old.log". */
export class FileLog {
  private readonly folder: string;

  constructor(userDataDir: string) {
    this.folder = join(userDataDir, "logs");
  }

  info(message: string): void {
    this.write("info", message);
  }

  error(message: string, error?: unknown): void {
    this.write("error", error === undefined ? message : message + describe(error));
  }

  /** Synchronous, so that the last line before an exit is there. */
  private write(level: string, message: string): void {
    const file = join(this.folder, "main.log");
    try {
      mkdirSync(this.folder, { recursive: true, mode: 0o700 });
      const bytes = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
      if (bytes > MAX_FILE_BYTES) renameSync(file, join(this.folder, "main.old.log"));
      appendFileSync(file, `[${new Date().toISOString()}] [${level}] ${message}\n`);
    } catch (error) {
      console.error(message, error);
    }
  }
}
