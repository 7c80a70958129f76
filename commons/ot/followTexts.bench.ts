// What the page does for another person's edit that meets one of ours, which is not confirmed yet.
import { median, range } from "es-toolkit";
import { test } from "vitest";
import type { DocData, TextChangeOp } from "../doc/DocData.ts";
import { deleteBlockOp, editTextOp, insertBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { followTexts } from "./followTexts.ts";

const WORDS = "the quick brown fox jumps over the lazy dog and goes home again to sleep";
const RUNS = 5;

function createDoc(count: number): DocData {
  const blocks = range(count).map((index) => ({
    id: `_${index}`,
    type: "text",
    text: [{ insert: `${WORDS} ${index}` }],
  }));
  return { blocks, comments: {} };
}

function typeAt(index: number, retain: number, insert: string): DocOp {
  const change: TextChangeOp[] = [{ retain }, { insert }];
  return editTextOp("blocks", index, change);
}

test.each([1000, 5000, 20_000])("merging in a note of %i blocks", (count) => {
  const base = createDoc(count);
  const edited = Math.min(count, 3000);
  const moved = Math.floor(edited / 3);
  const write = (at: number, words: string) => composeOps(range(edited).map((index) => typeAt(index, at, words)));
  const remove = (lines: number) => range(lines).map(() => deleteBlockOp("blocks", 0));
  const put = (line: (index: number) => string, lines: number, from: number) =>
    range(lines).map((index) => {
      const text = [{ insert: line(index) }];
      return insertBlockOp("blocks", from + index, { id: `_new${index}`, type: "text", text });
    });
  const move = composeOps([...remove(moved), ...put((index) => `${WORDS} ${index}`, moved, count - moved)]);
  const replace = composeOps([
    ...remove(count),
    ...put((index) => `It was a bright cold day, number ${index}`, count, 0),
  ]);

  const cases: [name: string, mine: DocOp, theirs: DocOp][] = [
    ["a key each in two lines", typeAt(5, 3, "x"), typeAt(count - 5, 3, "y")],
    ["a key each in one line", typeAt(5, 3, "x"), typeAt(5, 9, "y")],
    [`${edited} lines edited by both`, write(4, "one "), write(10, "two ")],
    [`${moved} lines moved by one, ${edited} edited by the other`, move, write(10, "two ")],
    [`all deleted by one, ${edited} edited by the other`, composeOps(remove(count - 1)), write(10, "two words ")],
    [`all replaced by one, ${edited} edited by the other`, replace, write(10, "two words ")],
  ];
  for (const [name, mine, theirs] of cases) {
    const times = range(RUNS).map(() => {
      const start = performance.now();
      followTexts(base, mine, theirs, DocType.transform(mine, theirs, "left"));
      return performance.now() - start;
    });
    process.stdout.write(`${count} blocks, ${name}: median ${median(times).toFixed(1)} ms\n`);
  }
});
