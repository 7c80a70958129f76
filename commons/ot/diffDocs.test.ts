import { range } from "es-toolkit";
import { expect, test } from "vitest";
import type { DocBlock, DocData } from "../doc/DocData.ts";
import { diffDocs } from "./diffDocs.ts";
import { DocType } from "./DocType.ts";
import { invertOp } from "./invertOp.ts";

let state = 17;
const below = (bound: number) => (state = (state * 48_271) % 0x7fffffff) % bound;

/** Some of ten blocks, in any order. A code block keeps its id when it turns into a line. */
function createDoc(): DocData {
  const toBlock = (number: number): DocBlock =>
    below(4) === 0
      ? { id: `_${number}`, type: "code", text: [], children: ["_lines"] }
      : {
          id: `_${number}`,
          type: "text",
          text: [{ insert: `${number} ${below(3)}` }],
          ...(below(2) && { quoted: true }),
        };
  const numbers = range(10).filter(() => below(3) > 0);
  const blocks = numbers.toSorted(() => below(3) - 1).map(toBlock);
  return { blocks, comments: {}, _lines: range(below(3) + 1).map(toBlock) };
}

test("leads from any state of a note to any other, and back", () => {
  for (let run = 0; run < 200; run++) {
    const [from, to] = [createDoc(), createDoc()];
    const op = diffDocs(from, to);
    expect(DocType.apply(from, op)).toEqual(to);
    expect(DocType.apply(to, invertOp(op, from))).toEqual(from);
  }
});
