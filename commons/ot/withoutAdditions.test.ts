import { expect, test } from "vitest";
import type { DocData } from "../doc/DocData.ts";
import { editTextOp, insertBlockOp, insertContainerOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType } from "./DocType.ts";
import { withoutAdditions } from "./withoutAdditions.ts";

test("what an edit has added can be taken out again, wherever it is", () => {
  const line = { id: "_1", type: "text", text: [{ insert: "one" }] };
  const base: DocData = { blocks: [line], comments: {} };
  const op = composeOps([
    insertContainerOp("_cell", [{ id: "_2", type: "text", text: [] }]),
    editTextOp("blocks", 0, [{ retain: 3 }, { insert: " more" }]),
    updateBlockOp("blocks", 0, line, { ...line, heading: 1 }),
    insertBlockOp("blocks", 0, { id: "_3", type: "text", text: [] }),
    insertBlockOp("blocks", 2, { id: "_4", type: "text", text: [] }),
    editTextOp("blocks", 2, [{ insert: "new" }]),
  ]);
  expect(withoutAdditions(DocType.apply(base, op), op)).toEqual(base);
});
