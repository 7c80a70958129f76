import { delay } from "../../../base/index.ts";

const POLL_MS = 100;
const FIRST_RETRY_MS = 500;
const LONGEST_RETRY_MS = 30_000;

/** Never fails: the caller tests the condition again to learn whether the time ran out. */
export async function waitForCondition(condition: () => boolean, label: string, timeoutMs = 10_000): Promise<void> {
  const start = Date.now();
  while (!condition()) {
    if (Date.now() - start > timeoutMs) {
      console.warn(`timeout waiting for condition ${label}`);
      return;
    }
    await delay(POLL_MS);
  }
}

/** How long to wait after the given number of failures in a row, counted from 1. */
export function retryDelayMs(failures: number): number {
  return Math.min(FIRST_RETRY_MS * 2 ** (failures - 1), LONGEST_RETRY_MS);
}
