import {
  formatLogLine,
  type LogFields,
  LogLevel,
  type LogLevelName,
  type LogRecord,
  logDb,
  toErrorMessage,
} from "../../base/index.ts";
import { BaseInjectClass } from "./BaseInjectClass.ts";
import { sdkEnv } from "./sdkEnv.ts";

const RANKS: Partial<Record<string, number>> = LogLevel;

/**
 * Writes to the console and the run log, and stamps each record with the user and knowledge base that it concerns.
 * Among the fields, `err` carries a failure and `class` says who writes.
 */
export class SdkLogger extends BaseInjectClass {
  private readonly logLevel = this.context.getAccount()?.logLevel ?? "info";

  debug(message: string, fields?: LogFields): void {
    this.log("debug", message, fields);
  }

  info(message: string, fields?: LogFields): void {
    this.log("info", message, fields);
  }

  warn(message: string, fields?: LogFields): void {
    this.log("warn", message, fields);
  }

  error(message: string, fields?: LogFields): void {
    this.log("error", message, fields);
  }

  private log(level: LogLevelName, message: string, { err, ...fields }: LogFields = {}): void {
    const { logLevel = this.logLevel, logFormat } = sdkEnv();
    if (LogLevel[level] < (RANKS[logLevel] ?? Infinity)) return;

    if (err) console.error(err);
    const now = new Date();
    const record: LogRecord = {
      level,
      message: err ? `${message}: ${toErrorMessage(err)}` : message,
      ...fields,
      scope: typeof window === "undefined" ? "worker" : "render",
      logged: now.getTime(),
      time: now.toLocaleString(),
      ...this.origin(),
    };
    const { userGuid, logged, error, ...printed } = record;
    console[level](logFormat === "json" ? record : formatLogLine(printed));
    logDb.put(record).catch(() => {
      // The line is on the console, and there is no other place to report a failing log to.
    });
  }

  private origin(): LogFields {
    const { type, owner } = this.container;
    if (type === "as") return { type, user: owner.userId, userGuid: owner.userGuid };
    if (type === "ks") return { type, user: owner.userId, kb: owner.kbGuid };
    return { type };
  }
}
