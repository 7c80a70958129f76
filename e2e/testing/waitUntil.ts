import { delay } from "../../base/index.ts";

/** Asks again and again until the answer is truthy. A failure counts as "not yet". */
export async function waitUntil<T>(ask: () => T | Promise<T>, timeoutMs = 60_000): Promise<NonNullable<T>> {
  const deadline = Date.now() + timeoutMs;
  let cause: unknown;
  while (Date.now() < deadline) {
    try {
      const answer = await ask();
      if (answer) return answer;
    } catch (error) {
      cause = error;
    }
    await delay(25);
  }
  throw new Error(`Gave up waiting for ${String(ask)}`, { cause });
}
