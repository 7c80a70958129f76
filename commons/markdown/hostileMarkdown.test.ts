import { expect, test } from "vitest";
import { measureGrowth } from "../../base/testing/measureGrowth.ts";
import { readMarkdown } from "./readMarkdown.ts";

const read = (markdown: string) =>
  readMarkdown(markdown, {}, { html2Doc: () => undefined, htmlDecode: (text) => text });

test.each([
  "f[i](x,",
  "![a](b =",
  '[a](b "',
  "![a]((",
  "[x](http://a.b/c_(d",
  "[[a",
  "*a ",
  "*a_",
  "/* ",
  "`a",
  "$$a\n",
  "- ",
  "x**2 ",
  "a*b ",
  "a.*, ",
  "<a ",
  "\\\\a\\",
  "~a",
  "$a",
  "__a_b",
  "a[b](",
  ">1\n",
])("the time for text that repeats %j grows with its length", async (part) =>
  expect(await measureGrowth(read, part)).toBeLessThan(4),
);

test.each(["[a]: b\n", "[a#]\n\n[a#]: http://b.c\n\n"])(
  "so does the time for thousands of definitions like %j, numbered at #",
  async (part) => {
    let count = 0;
    const readNumbered = (text: string) => read(text.replaceAll("#", () => String(count++ >> 1)));
    expect(await measureGrowth(readNumbered, part, 12_000)).toBeLessThan(4);
  },
);

test("what is nested too deeply is text", () => {
  const { blocks } = read(`${"> ".repeat(5000)}kept\n\nafter`);
  expect(blocks.map(({ text }) => text?.at(-1)?.insert.slice(-5))).toEqual([" kept", "after"]);
});

test("a paragraph of many megabytes is read", () => {
  const text = `${"a word ".repeat(1_600_000)}more`;
  expect(read(text).blocks[0]?.text?.[0]?.insert?.length).toBe(text.length);
});
