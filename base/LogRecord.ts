export const LogLevel = { debug: 1, info: 2, warn: 3, error: 4 } as const;
export type LogLevelName = keyof typeof LogLevel;

/** One entry of the run log, with whatever further fields its caller gave. */
export interface LogRecord {
  level: LogLevelName;
  message: string;
  scope: "render" | "worker";
  /** Milliseconds since 1970; the record's key in the store. */
  logged: number;
  /** The same moment as local text. */
  time: string;
  [field: string]: unknown;
}

/** The console form of a record: `key=value` pairs joined by " | ". */
export function formatLogLine(record: Record<string, unknown>): string {
  return Object.entries(record)
    .map(([key, value]) => `${key}=${formatValue(value)}`)
    .join(" | ");
}

function formatValue(value: unknown): string {
  if (typeof value === "string") return value;
  try {
    return JSON.stringify(value);
  } catch {
    // A circular value must not make logging fail.
    return String(value);
  }
}
