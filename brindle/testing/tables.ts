/*
 * Creates a document with a table from rows of text, and reads the table back in the same form, so
 * that a test can compare both as strings. The helpers between them find cells, place the caret
 * and select cells in an open editor. They all expect the table at block index 1, where
 * `createTableDoc` puts it between two paragraphs.
 */
import { createTextBlockData, type DocData, genId, getContainerBlocks, withGrid } from "../../commons/index.ts";
import { getFirstBlock } from "../src/blocks/container/navigation.ts";
import { TableCellGrid } from "../src/blocks/table/TableCellGrid.ts";
import { getCellContainer, getCellElement, getGrid } from "../src/blocks/table/tableElement.ts";
import { printLine } from "./notation.ts";
import type { TestEditor } from "./openEditor.ts";

/** A paragraph, a table and a paragraph. Bars part the cells of a row; slots with the same text are one merged cell. */
export function createTableDoc(rows: readonly string[], fields: object = {}): DocData {
  const line = (insert: string) => ({ ...createTextBlockData(), text: insert ? [{ insert }] : [] });
  const doc: DocData = { blocks: [], comments: {}, meta: {} };
  const idsByText = new Map<string, string>();
  const toId = (text: string) => {
    // An empty slot gets a new id each time, so empty cells are not merged. With "a|a" and "b|",
    // both slots of the first row share one id and the second row has two.
    const id = (text && idsByText.get(text)) || genId();
    idsByText.set(text, id);
    doc[id] = [line(text)];
    return id;
  };
  const ids = rows.map((row) => row.split("|").map(toId));
  const table = {
    ...withGrid({ rows: 0, cols: 0, children: [] }, ids),
    id: genId(),
    type: "table",
    text: [],
    ...fields,
  };
  doc.blocks = [line("above"), table, line("below")];
  return doc;
}

export function cellAt(e: TestEditor, row: number, col: number): HTMLTableCellElement {
  return getCellElement(e.block(1), { row, col });
}

export function lineAt(e: TestEditor, row: number, col: number): HTMLElement {
  return getFirstBlock(getCellContainer(e.block(1), { row, col }));
}

/**
 * The root takes the focus before the caret is set, and settling lets the editor handle the
 * selection before the test goes on.
 */
export async function putCaret(e: TestEditor, row: number, col: number): Promise<void> {
  e.editor.rootContainer().focus({ preventScroll: true });
  e.editor.selectBlock(lineAt(e, row, col), -1);
  await e.settle();
}

export function selectCells(e: TestEditor, startRow: number, startCol: number, endRow: number, endCol: number): void {
  e.editor.getAgentSelector().updateSelection(e.block(1), { startRow, startCol, endRow, endCol });
}

/** The stored table in the form that `createTableDoc` takes; "+" joins lines. Fails when the page shows anything else. */
export function readCells(e: TestEditor): string[] {
  e.expectInStep();
  const grid = TableCellGrid.fromData(e.stored(1));
  const shown = [...e.block(1).querySelectorAll("td")].map((cell) => {
    const { rowIndex } = cell.parentElement as HTMLTableRowElement;
    // The first element in a cell is its container, whose id is the cell's id in the document.
    return [cell.firstElementChild?.id, rowIndex, cell.rowSpan, cell.colSpan].join();
  });
  const stored = grid.realCells.map(({ cellId, row, rowSpan, colSpan }) => [cellId, row, rowSpan, colSpan].join());
  // Row counts are compared too, because a row wholly covered by merged cells has no `td` and
  // would not show up in the lists.
  if (shown.join(" ") !== stored.join(" ") || getGrid(e.block(1)).rowCount !== grid.rowCount)
    throw new Error(`the page shows the cells ${shown.join(" ")}, the document has ${stored.join(" ")}`);
  const textOf = (id: string) =>
    getContainerBlocks(e.editor.data(), id)
      ?.map((block) => printLine(block))
      .join("+");
  // A merged cell's id stands in each slot it covers, so its text repeats there, as
  // `createTableDoc` expects.
  return grid.toIds().map((row) => row.map(textOf).join("|"));
}
