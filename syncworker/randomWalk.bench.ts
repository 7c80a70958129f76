// `npm run walk:sync` takes any number of walks: VITE_WALKS of them from the seed VITE_FIRST_SEED, of VITE_STEPS steps.
import { beforeEach, inject, test, vi } from "vitest";
import { RandomWalk } from "./testing/walk/RandomWalk.ts";

const { VITE_FIRST_SEED = 1, VITE_WALKS = 20, VITE_STEPS = 300 } = import.meta.env;
const seeds = Array.from({ length: Number(VITE_WALKS) }, (_, index) => Number(VITE_FIRST_SEED) + index);

beforeEach(() => {
  // The clients log every fault that they are handed.
  for (const level of ["info", "warn", "error", "log"] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

test.each(seeds)(`seed %i, ${VITE_STEPS} steps`, (seed) =>
  new RandomWalk(inject("serverUrl"), seed).run(Number(VITE_STEPS)),
);
