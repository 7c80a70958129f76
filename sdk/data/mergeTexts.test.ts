import { describe, expect, test } from "vitest";
import { mergeTexts } from "./mergeTexts.ts";

test.each([
  ["other lines", "a\nb", "a one\nb", "a\nb two", "a one\nb two"],
  ["the end of one line", "Call Ann", "Call Ann at noon", "Call Ann tomorrow", "Call Ann at noon tomorrow"],
  ["new lines at one place", "Buy\n", "Buy\nLunch 25\n", "Buy\nLunch 30\n", "Buy\nLunch 25\nLunch 30\n"],
  [
    "a line that both set apart",
    "# A\nBuy\n\nC",
    "# A\n\nBuy one\n\nC",
    "# A\n\nBuy two\n\nC",
    "# A\n\nBuy one two\n\nC",
  ],
  ["new items in the middle", "Buy\n\nEnd", "Buy\n25\n\nEnd", "Buy\n30\n\nEnd", "Buy\n25\n30\n\nEnd"],
  ["one number", "Buy\n5", "Buy\n6", "Buy\n7", "Buy\n6 7"],
  ["the same", "teh cat", "the cat", "the cat", "the cat"],
  [
    "a line that the other has deleted",
    "one\ntwo words\nthree",
    "one\nthree",
    "one\ntwo more words\nthree",
    "one\ntwo more words\nthree",
  ],
  ["text without spaces", "我喜欢苹果", "我喜欢红苹果", "我喜欢苹果派", "我喜欢红苹果派"],
  ["an entity", "a &lt; b", "a &gt; b", "a &lt; b c", "a &gt; b c"],
  [
    "a page, which both have written anew",
    "<p>Go home</p><p>Yours</p>",
    "<html><body><p>Go home</p><p>New</p><p>Yours</p></body></html>",
    "<html><body><p>Go <b>home</b></p><p>Yours two</p></body></html>",
    "<html><body><p>Go <b>home</b></p><p>New</p><p>Yours two</p></body></html>",
  ],
])("what two have written in %s is put together", (_, before, theirs, mine, merged) => {
  expect(mergeTexts(before, theirs, mine)).toBe(merged);
});

test("a long page stands once when both have also written all of its tags in another way", () => {
  const write = (tag: string, edit: Record<number, string> = {}) =>
    Array.from({ length: 1200 }, (_, line) => `<${tag}>line ${line}${edit[line] ?? ""}</${tag}>`).join("\n");
  const merged = mergeTexts(write("P"), write("p", { 5: " theirs" }), write("p", { 900: " mine" }));
  expect(merged.match(/line \d+ (?:theirs|mine)/g)).toEqual(["line 5 theirs", "line 900 mine"]);
  expect(merged.match(/line 700\b/g)).toHaveLength(1);
});

describe("of two people's random edits", () => {
  test.each([1, 2, 3, 4, 5, 6, 7, 8])("every new word stays, and all else that both have kept, seed %i", (seed) => {
    let state = seed * 7919;
    const random = (limit: number) => (state = (state * 48271) % 2147483647) % limit;
    const words = (lines: string[]) => lines.join("\n").split(/\s+/).filter(Boolean);
    for (let round = 0; round < 100; round++) {
      const before = Array.from({ length: 1 + random(6) }, (_, line) =>
        Array.from({ length: 1 + random(5) }, (__, word) => `old${line}x${word}`).join(" "),
      );
      const edit = (name: string) => {
        const lines = before.slice();
        for (let count = 1 + random(4); count > 0; count--) {
          const index = random(lines.length);
          const line = (lines[index] ?? "").split(" ");
          const added = `${name}${round}x${count}`;
          if (random(4) === 0) lines.splice(index, 1);
          else if (random(3) === 0) lines.splice(index, 0, added);
          else lines[index] = line.toSpliced(random(line.length + 1), random(2), added).join(" ");
        }
        return lines;
      };
      const [theirs, mine] = [edit("their"), edit("my")];
      const merged = words([mergeTexts(before.join("\n"), theirs.join("\n"), mine.join("\n"))]);
      const [others, own] = [words(theirs), words(mine)];
      const expected = [...others, ...own].filter(
        (word) => !word.startsWith("old") || (others.includes(word) && own.includes(word)),
      );
      expect(
        expected.filter((word) => !merged.includes(word)),
        JSON.stringify({ before, theirs, mine }),
      ).toEqual([]);
    }
  });
});
