import { logDb } from "./LogDb.ts";
import { formatLogLine, type LogLevelName, type LogRecord } from "./LogRecord.ts";
import { toErrorMessage } from "./toErrorMessage.ts";

/** Further fields of a record. An error in `err` is printed in full; only its message is stored. */
export type LogFields = Record<string, unknown>;

function log({ err, ...fields }: LogFields & { level: LogLevelName; message: string }): void {
  const now = new Date();
  const record: LogRecord = {
    ...fields,
    scope: typeof window === "undefined" ? "worker" : "render",
    logged: now.getTime(),
    time: now.toLocaleString(),
  };
  if (err) {
    console.error(err);
    record.message += `: ${toErrorMessage(err)}`;
  }
  console.log(formatLogLine(record));
  // The main process has no run-log database.
  if (typeof indexedDB === "undefined") return;
  logDb.put(record).catch(() => {
    // The line is on the console, and there is no other place to report a failing log to.
  });
}

/** The logger of pages, worker and main process. It never waits for the store and never fails. */
export const Logger = {
  log,
  debug: (message: string, fields?: LogFields): void => log({ level: "debug", message, ...fields }),
  info: (message: string, fields?: LogFields): void => log({ level: "info", message, ...fields }),
  warn: (message: string, fields?: LogFields): void => log({ level: "warn", message, ...fields }),
  error: (message: string, fields?: LogFields): void => log({ level: "error", message, ...fields }),
};
