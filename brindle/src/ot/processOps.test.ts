import { expect, test } from "vitest";
import type { DocOp } from "../../../commons/index.ts";
import { RichTextOperations } from "../text/RichTextOperations.ts";
import { processOps } from "./processOps.ts";

/** The calls for a page that shows the root container only. Longer stories are told by the random walk. */
function callsOf(op: DocOp): unknown[] {
  const calls: unknown[] = [];
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      void calls.push([name, ...args.filter((arg) => arg !== "blocks")]);
  processOps<string, number>(
    {
      getContainer: (key) => (key === "blocks" ? key : null),
      getBlock: (_, index) => index,
      getParentContainer: () => "blocks",
      getBlockIndex: (index) => index,
    },
    op,
    {
      onInsertBlocks: note("insert"),
      onDeleteBlocks: note("delete"),
      onUpdateBlockText: note("text"),
      onUpdateBlockData: note("data"),
      onUpdateComment: note("comment"),
      onUpdateCommentText: note("comment text"),
      onDeleteComment: note("delete comment"),
      onDeleteContainer: note("delete container"),
      onNoContainer: note("no container"),
    },
  );
  return calls;
}

const block = { id: "_a", type: "text", text: [] };

test.each<{ name: string; op: DocOp; calls: unknown[] }>([
  {
    name: "removals go from last to first, before inserts",
    op: ["blocks", [2, { r: true, i: block }], [5, { r: true }]],
    calls: [
      ["delete", [5, 2]],
      ["insert", 2, [block]],
    ],
  },
  {
    name: "neighbours are inserted together",
    op: [
      "blocks",
      [2, { i: block }],
      [3, { i: block }],
      [4, "text", { et: "rich-text", e: [{ insert: "x" }] }],
      [5, { i: block }],
    ],
    calls: [
      ["insert", 2, [block, block]],
      ["text", 4, new RichTextOperations([{ insert: "x" }])],
      ["insert", 5, [block]],
    ],
  },
  {
    name: "a block's fields come at once",
    op: ["blocks", 4, ["align", { r: true, i: "center" }], ["heading", { r: true }]],
    calls: [["data", 4, { align: "center", heading: undefined }]],
  },
  {
    name: "a deleted block gets no fields",
    op: ["blocks", 1, { r: true }, "heading", { r: true }],
    calls: [["delete", [1]]],
  },
  {
    name: "a new block comes with the edits composed into it",
    op: ["blocks", 0, { i: block }, ["heading", { i: 1 }], ["text", { et: "rich-text", e: [{ insert: "x" }] }]],
    calls: [["insert", 0, [{ ...block, heading: 1, text: [{ insert: "x" }] }]]],
  },
  {
    name: "a container that is not shown is skipped",
    op: [
      ["_cell", { i: [block] }],
      ["blocks", 3, { i: block }],
    ],
    calls: [
      ["no container", "_cell"],
      ["insert", 3, [block]],
    ],
  },
  {
    name: "comments are named by id",
    op: ["comments", ["_a", { i: {} }], ["_b", { r: true }], ["_c", "blocks", 0, { r: true }]],
    calls: [
      ["comment", "_a"],
      ["delete comment", "_b"],
      ["comment text", "_c"],
    ],
  },
])("$name", ({ op, calls }) => {
  expect(callsOf(op)).toStrictEqual(calls);
});

test("a shape that the editor never writes is not passed over in silence", () => {
  expect(() => callsOf(["blocks", 0, "embedData", "src", { i: "x" }])).toThrow("unknown op");
  expect(() => callsOf(["blocks", [0, { p: 0 }], [1, { d: 0 }]])).toThrow("unknown op");
});
