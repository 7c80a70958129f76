import { test } from "vitest";
import { walk } from "./walk/Walk.ts";

// `npm run walk:editing` runs any number of seeds. One that fails there is added here.
test.each([1, 2, 3, 4, 5, 6, 25, 38, 125, 1060, 1193, 1286, 1292, 1334, 232290])(
  "nothing is lost, doubled or misplaced in the walk of seed %i",
  (seed) => walk(seed, 300),
);

test.each([7, 9, 13, 15, 20, 44, 81, 132, 1319, 3044, 3046, 3108, 71035, 220389, 241201])(
  "nothing is lost when lines are moved, joined and split in the walk of seed %i",
  (seed) => walk(seed, 300, true),
);
