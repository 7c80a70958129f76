const FACTOR = 8;
const MOST_TRIES = 10;

const { process } = globalThis as { process?: { cpuUsage?(): { user: number; system: number } } };

/** On a busy machine the clock goes on while others work. Only Node tells what this process has taken of the processors. */
function readClock(): number {
  const usage = process?.cpuUsage?.();
  return usage ? (usage.user + usage.system) / 1000 : performance.now();
}

async function timeOf(run: () => unknown): Promise<number> {
  const start = readClock();
  await run();
  return readClock() - start;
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
