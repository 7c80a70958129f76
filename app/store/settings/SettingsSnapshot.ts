import type { ZodType } from "zod";
import { Logger } from "../../../base/index.ts";

/** Settings as they were at one moment. Every value is stored as text; this class knows how to read it. */
export class SettingsSnapshot {
  constructor(private readonly values: ReadonlyMap<string, string | undefined>) {}

  get(key: string): string | undefined {
    return this.values.get(key);
  }

  /** Only "1" is true. */
  getBool(key: string, fallback = false): boolean {
    const text = this.get(key);
    return text === undefined ? fallback : text === "1";
  }

  /** The integer that the text begins with; 0 when it begins with none. */
  getInt(key: string, fallback = 0): number {
    const text = this.get(key);
    return text === undefined ? fallback : Number.parseInt(text, 10) || 0;
  }

  getString(key: string, fallback = ""): string {
    return this.get(key) ?? fallback;
  }

  /** A damaged value is logged and reads as absent: one bad setting must not lock the user out. */
  getObject<T>(key: string, schema: ZodType<T>): T | undefined {
    const text = this.get(key);
    if (text === undefined) return undefined;
    try {
      return schema.parse(JSON.parse(text));
    } catch {
      // Without the error, whose message may quote the value: one of these settings holds the lock password.
      Logger.error(`unreadable setting, taking its default: ${key}`);
      return undefined;
    }
  }
}
