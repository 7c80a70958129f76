import { test } from "vitest";
import { countWord } from "./countWord.ts";

test("counting", async () => {
  const text = "Some words, 一些字。and more ".repeat(50_000).slice(0, 1_000_000);
  await countWord("");
  const start = performance.now();
  await countWord(text);
  console.log(`1,000,000 characters, there and back: ${Math.round(performance.now() - start)} ms`);
});
