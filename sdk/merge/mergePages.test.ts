import { describe, expect, test } from "vitest";
import { markdownToHtml } from "../../base/index.ts";
import { mergePages } from "./mergePages.ts";

const MINE = "Milk, cold";
const page = (body: string, attributes = "") => `<!DOCTYPE html><html><body${attributes}>${body}</body></html>`;

// Each took minutes, or ended the worker.
describe("my words stay when another has made of the page", () => {
  test.each([
    { name: "300,000 elements in each other", theirs: page(`<p>Milk</p>${"<b>w ".repeat(300_000)}`) },
    { name: "one tag of 9 MB", theirs: page("<p>Milk</p>", ` ${"a".repeat(9_000_000)}`) },
    { name: "300,000 tags that don't end", theirs: `<html>${"<body ".repeat(300_000)}` },
    { name: "a million blanks", theirs: page(`<p>Milk</p>${" ".repeat(1_000_000)}x`) },
    { name: "three million signs", theirs: page(`<p>Milk</p>${".".repeat(3_000_000)}`) },
    { name: "one word of nine million letters", theirs: page(`<p>Milk</p>${"a".repeat(9_000_000)}`) },
  ])("$name", ({ theirs }) => {
    for (const before of [page("<p>Milk</p>"), undefined])
      expect(mergePages("", before, theirs, page(`<p>${MINE}</p>`))).toContain(MINE);
  });

  test("a table of 100,000 rows", () => {
    const write = (cell: string) => markdownToHtml(`|a|\n|-|${"\n|b|".repeat(100_000)}\n|${cell}|`);
    expect(mergePages("lite/markdown", write("Milk"), write("Milk|"), write(MINE))).toContain(MINE);
    expect(mergePages("lite/markdown", write("Milk"), write("Milk, warm"), write(MINE))).toContain("cold");
  });
});
