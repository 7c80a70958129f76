const FACTOR = 8;

/** The least of three tries, so that a busy machine doesn't count. */
async function timeOf(run: () => unknown): Promise<number> {
  let leastMs = Infinity;
  for (let tries = 0; tries < 3; tries++) {
    const start = performance.now();
    await run();
    leastMs = Math.min(leastMs, performance.now() - start);
  }
  return leastMs;
}

/**
 * How the time of `read` grows with the length of a text that repeats a part: near 1 when it follows the length, 8 when it
 * follows the length's square. Times of a few milliseconds count as equal.
 */
export async function measureGrowth(read: (text: string) => unknown, part: string, length = 2000): Promise<number> {
  const textOf = (characters: number) => part.repeat(Math.ceil(characters / part.length));
  const shortMs = await timeOf(() => read(textOf(length)));
  const longMs = await timeOf(() => read(textOf(FACTOR * length)));
  return longMs / Math.max(10, shortMs) / FACTOR;
}
