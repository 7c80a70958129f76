import { expect, vi } from "vitest";

/** Waits until the answer equals what is expected. Unlike `expect.poll` it works in tests that run side by side. */
export function expectSoon(ask: () => unknown, expected: unknown): Promise<void> {
  return vi.waitFor(async () => expect(await ask()).toEqual(expected), { timeout: 30_000 });
}
