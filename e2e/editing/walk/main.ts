// npm run walk:editing -- [how many seeds] [first seed] [steps per walk] [1: lines are moved, joined and split]
import { walk, type Tally } from "./Walk.ts";

const [count = 200, firstSeed = 1, steps = 300, arranges = 0] = process.argv.slice(2).map(Number);
const tally: Tally = new Map();
const failed: number[] = [];

for (let seed = firstSeed; seed < firstSeed + count; seed++) {
  try {
    await walk(seed, steps, arranges === 1, tally);
  } catch (error) {
    failed.push(seed);
    console.error(error);
  }
  if ((seed - firstSeed + 1) % 25 === 0) console.log(`${seed - firstSeed + 1} walks done, ${failed.length} failed`);
}

for (const [kind, times] of [...tally].sort((a, b) => b[1] - a[1]))
  console.log(`${String(times).padStart(9)}  ${kind}`);
console.log(
  `${count} walks of ${steps} steps; ${failed.length > 0 ? `failed seeds: ${failed.join(", ")}` : "none failed"}`,
);
process.exit(failed.length > 0 ? 1 : 0);
