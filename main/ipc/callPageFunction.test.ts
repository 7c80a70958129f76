import { runInNewContext } from "node:vm";
import { expect, test, vi } from "vitest";
import { callPageFunction } from "./callPageFunction.ts";

const done = vi.fn();
const window = { done };
const page = { evaluate: async (script: string): Promise<unknown> => runInNewContext(script, { window }) };

test("arguments arrive as data", async () => {
  await callPageFunction(page, "done", '"); evil("', { a: 1 }, undefined);
  expect(done).toHaveBeenCalledExactlyOnceWith('"); evil("', { a: 1 }, null);
});

test("a picture arrives that is longer than Chromium takes at once", async () => {
  const evaluate = vi.spyOn(page, "evaluate");
  const picture = `data:image/png;base64,${"A".repeat(100_000_000)}`;
  await callPageFunction(page, "done", picture);
  expect(done.mock.lastCall?.[0] === picture).toBe(true);
  expect(Math.max(...evaluate.mock.calls.map(([script]) => script.length))).toBeLessThan(100_000_000);
  expect(window).toEqual({ done });
});

test.each(["done.call", "done()", "done[0]", "a b", "1a", "done\n"])("%j is no name of a function", async (name) => {
  await expect(callPageFunction(page, name)).rejects.toThrow("not a function name");
});
