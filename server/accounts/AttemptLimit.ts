import { ApiError, CODE, EXTERN } from "../http/ApiError.ts";

const WINDOW_MS = 10 * 60_000;

/** Slows down guessing: so many attempts per key within ten minutes, unless one succeeds. */
export class AttemptLimit {
  /** In the order of their first attempt. */
  private readonly attempts = new Map<string, { count: number; since: number }>();

  constructor(private readonly maxAttempts: number) {}

  /** Call before the check, so that attempts that run side by side count too. */
  count(key: string): void {
    const now = performance.now(); // The clock may be set back.
    for (const [oldKey, { since }] of this.attempts) {
      if (since > now - WINDOW_MS) break;
      this.attempts.delete(oldKey);
    }
    const entry = this.attempts.get(key) ?? { count: 0, since: now };
    this.attempts.set(key, entry);
    if (++entry.count > this.maxAttempts) {
      throw new ApiError(CODE.tooOften, "Too many attempts. Try again in a few minutes.", EXTERN.rateLimit);
    }
  }

  forget(key: string): void {
    this.attempts.delete(key);
  }
}
