import { expect, test } from "vitest";
import { createTextBlockData, type DocBlock, type DocData } from "../../commons/index.ts";
import { findUnsent } from "./findUnsent.ts";

const line = (text: string): DocBlock => createTextBlockData(text);
const table = (id: string, cell: string): [DocBlock, Partial<DocData>] => [
  { id, type: "table", rows: 1, cols: 1, children: [`${id}-cell`] },
  { [`${id}-cell`]: [line(cell)] },
];

test("what a note lacks is found line by line, in whole tables, and in comments", () => {
  const [oldTable, oldCells] = table("a", "Mon");
  const [newTable, newCells] = table("b", "Tue");
  const [changed, changedCells] = table("b", "Tuesday");
  const remark = { id: "c", blocks: [line("Too dear")] } as unknown as DocData["comments"][string];
  const base = { meta: {}, comments: {}, ...oldCells };
  const note: DocData = { ...base, ...newCells, blocks: [line("Plan"), oldTable, newTable] };
  const mine: DocData = {
    ...base,
    ...changedCells,
    comments: { c: remark },
    blocks: [line("Plan"), line("The lamp"), oldTable, changed],
  };
  const { blocks, comments, ...containers } = findUnsent(mine, note);
  expect(blocks.map(({ text, id }) => text?.[0]?.insert ?? id)).toEqual(["The lamp", "b", "Too dear"]);
  expect(comments).toEqual({});
  expect(containers).toMatchObject(changedCells);
});
