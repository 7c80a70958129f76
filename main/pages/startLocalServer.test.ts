import { expect, test } from "vitest";
import { nextRelaunchArgs } from "./startLocalServer.ts";

test.each([
  [["main.js"], ["main.js", "--relaunch-count=1"]],
  [
    ["main.js", "--relaunch-count=x", "-v"],
    ["main.js", "-v", "--relaunch-count=1"],
  ],
  [
    ["main.js", "--relaunch-count=2"],
    ["main.js", "--relaunch-count=3"],
  ],
])("a relaunch of %j counts on", (args, next) => {
  expect(nextRelaunchArgs(args)).toEqual(next);
});
