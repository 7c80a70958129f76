import { inject, test } from "vitest";
import { RandomWalk } from "./testing/walk/RandomWalk.ts";

// `npm run walk:sync` takes many more. A seed that fails there belongs in this list once its fault is mended.
test.each([
  { seed: 1, steps: 150, about: "nothing in particular" },
  { seed: 200, steps: 130, about: "attachments that come back from the trash with an uploaded note" },
])(
  "three clients end equal to the server, with every change: walk $seed, about $about",
  ({ seed, steps }) => new RandomWalk(inject("serverUrl"), seed).run(steps),
  180_000,
);
