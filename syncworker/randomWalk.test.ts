import { inject, test } from "vitest";
import { RandomWalk } from "./testing/walk/RandomWalk.ts";

// `npm run walk:sync` takes many more. A seed means something else once the walk's steps change, so a fault that one
// finds is kept as a case of its own in sync/Sync.test.ts.
test(
  "three clients end equal to the server after a random walk, with every change that no later one replaced",
  () => new RandomWalk(inject("serverUrl"), 3).run(200),
  300_000,
);
