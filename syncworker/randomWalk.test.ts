import { inject, test } from "vitest";
import { RandomWalk } from "./testing/walk/RandomWalk.ts";

// `npm run walk:sync` takes many more. A seed that fails there belongs in this list once its fault is mended.
test.each([1, 2])(
  "three clients end equal to the server, and with every change, after the random walk %i",
  (seed) => new RandomWalk(inject("serverUrl"), seed).run(150),
  180_000,
);
