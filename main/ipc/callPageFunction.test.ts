import { runInNewContext } from "node:vm";
import { expect, test, vi } from "vitest";
import { callPageFunction } from "./callPageFunction.ts";

const done = vi.fn();
const page = { evaluate: async (script: string): Promise<unknown> => runInNewContext(script, { window: { done } }) };

test("arguments arrive as data", async () => {
  await callPageFunction(page, "done", '"); evil("', { a: 1 }, undefined);
  expect(done).toHaveBeenCalledExactlyOnceWith('"); evil("', { a: 1 }, null);
});

test.each(["done.call", "done()", "done[0]", "a b", "1a", "done\n"])("%j is no name of a function", async (name) => {
  await expect(callPageFunction(page, name)).rejects.toThrow("not a function name");
});
