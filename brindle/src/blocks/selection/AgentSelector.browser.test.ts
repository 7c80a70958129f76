/*
 * Drives the special-selector path end to end with a stub that reports table cells as selected
 * while the page itself has no range. Pressing "x" must leave one empty text block in each cell,
 * drop the selection and put the caret in the first cell, and a single undo must bring both cells
 * back.
 */
import { expect, test } from "vitest";
import type { DocBlock } from "../../../../commons/index.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { registerAgentSelector, type SpecialSelector } from "./AgentSelector.ts";

test("a letter typed over selected cells empties them in one step, and is not typed", async () => {
  let cells: HTMLElement[] = [];
  const selector: Partial<SpecialSelector> = {
    destroy() {},
    isSelected: () => cells.length > 0,
    isMultiSelected: () => cells.length > 1,
    getSelectedBlock: () => e.block(0),
    getSelectedSubContainers: () => cells,
    getSelectedBlocks: () => [],
    getCurPopover: () => null,
    clearSelection: () => (cells = []),
  };
  // Has to come before openEditor, because an editor collects its selectors from the registered
  // factories when it is created.
  registerAgentSelector(() => selector as SpecialSelector);
  const item = (id: string, type: string): DocBlock => ({ id, type, text: [{ insert: id }] });
  const table = {
    id: "_table",
    type: "table",
    text: [],
    rows: 1,
    cols: 2,
    colsWidth: [99, 99],
    children: ["_l", "_r"],
  };
  // The left cell starts with a list item, so clearing must also turn that block into plain text.
  const stored = { _l: [item("_item", "list"), item("_more", "text")], _r: [item("_right", "text")] };
  const e = await openEditor({ blocks: [table], comments: {}, ...stored });
  const contents = () => ["_l", "_r"].map((key) => e.editor.data()[key]);

  e.editor.rootContainer().focus();
  cells = [...e.block(0).querySelectorAll<HTMLElement>(".sub-container")];
  document.getSelection()?.removeAllRanges();
  e.editor.rootContainer().dispatchEvent(new KeyboardEvent("keydown", { key: "x", bubbles: true }));

  expect(contents()).toMatchObject([[{ type: "text", text: [] }], [{ type: "text", text: [] }]]);
  expect([cells, e.editor.getCaretPos().blockId]).toEqual([[], "_item"]);
  e.editor.undo();
  expect(contents()).toMatchObject([stored._l, stored._r]);
});
