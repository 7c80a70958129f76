import { inject, test } from "vitest";
import { RandomWalk } from "./testing/walk/RandomWalk.ts";

test(
  "a random walk also ends well on the browser's own databases, caches and locks",
  () => new RandomWalk(inject("serverUrl"), 2).run(120),
  300_000,
);
