const FACTOR = 8;
const MOST_TRIES = 10;

async function timeOf(run: () => unknown): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}

/**
 * How the time of `read` grows with the length of a text that repeats a part: near 1 when it follows the length, 8 when it
 * follows the length's square. Times of a few milliseconds count as equal. Only the least times count, and a slow one is
 * measured again, so that other work on the machine doesn't.
 */
export async function measureGrowth(read: (text: string) => unknown, part: string, length = 2000): Promise<number> {
  const textOf = (characters: number) => part.repeat(Math.ceil(characters / part.length));
  const [short, long] = [textOf(length), textOf(FACTOR * length)];
  let [shortMs, longMs, growth] = [Infinity, Infinity, Infinity];
  for (let tries = 0; tries < MOST_TRIES && growth > 2; tries++) {
    shortMs = Math.min(shortMs, await timeOf(() => read(short)));
    longMs = Math.min(longMs, await timeOf(() => read(long)));
    growth = longMs / Math.max(10, shortMs) / FACTOR;
  }
  return growth;
}
