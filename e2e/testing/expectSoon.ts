import { expect, vi } from "vitest";

/** Waits until the answer equals what is expected. A failure counts as "not yet". */
export function expectSoon(ask: () => unknown, expected: unknown): Promise<void> {
  return vi.waitFor(async () => expect(await ask()).toEqual(expected), { timeout: 60_000 });
}
