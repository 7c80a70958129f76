// Two people in one table.
import { isEqual } from "es-toolkit";
import { expect, test, vi } from "vitest";
import type { TestEditor } from "../../testing/openEditor.ts";
import { createTableDoc, lineAt, putCaret, readCells, selectCells } from "../../testing/tables.ts";
import { getBlockPlainText } from "../blocks/blockData.ts";
import { isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getAllBlocksInComplexBlock } from "../blocks/container/navigation.ts";
import { deleteTable, insertColumn, insertRow, mergeCells, splitCell } from "../blocks/table/structureEdits.ts";
import { getGrid } from "../blocks/table/tableElement.ts";
import { SharedNote } from "./testing/SharedNote.ts";

const LINES = ["above", "<table>", "below"];
const FIRST_ROW = { startRow: 0, startCol: 0, endRow: 0, endCol: 1 };

async function openTogether() {
  const note = await SharedNote.create(createTableDoc(["a|b", "c|d"]));
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const expectCells = async (...outcomes: string[][]) => {
    await vi.waitFor(() => {
      expect(outcomes).toContainEqual(readCells(ann));
      expect(readCells(bob)).toEqual(readCells(ann));
    }, 30_000);
    await note.expectEverywhere([ann, bob], LINES);
  };
  return { note, ann, bob, expectCells };
}

function write(e: TestEditor, row: number, col: number, text: string): void {
  e.editor.insertBlockText(lineAt(e, row, col), 0, text);
}

test("a merged cell grows over a column that another puts through it", async () => {
  const { ann, bob, expectCells } = await openTogether();
  mergeCells(ann.block(1), FIRST_ROW);
  insertColumn(bob.block(1), 1);
  write(bob, 1, 2, "!");
  await expectCells(["a+b|a+b|a+b", "c||!d"]);
});

test.each([
  { name: "live", away: null },
  { name: "while the one who merges is offline", away: "ann" },
  { name: "offline", away: "bob" },
])("words typed $name into cells that another merges stand in the merged cell", async ({ away }) => {
  const note = await SharedNote.create(createTableDoc(["a|b", "c|"]));
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const absent = away === "ann" ? ann : away === "bob" ? bob : null;
  absent?.editor.setOffline(true);
  mergeCells(ann.block(1), { startRow: 0, startCol: 0, endRow: 1, endCol: 1 });
  write(bob, 0, 1, "not ");
  write(bob, 1, 1, "new");
  if (absent) await expect.poll(() => (absent === ann ? bob : ann).editor.isDirty()).toBe(false);
  absent?.editor.setOffline(false);
  await expect
    .poll(() => [readCells(ann), readCells(bob)])
    .toEqual(Array.from({ length: 2 }, () => Array.from({ length: 2 }, () => "a+not b+c+new|a+not b+c+new")));
});

test.each([false, true])("words stand once after another has deleted their table, offline: %s", async (isAway) => {
  const { note, ann, bob } = await openTogether();
  const words = ["not lost ", "nor this "];
  bob.editor.setOffline(isAway);
  deleteTable(ann.block(1));
  words.forEach((text, row) => write(bob, row, 1, text));
  if (isAway) await expect.poll(() => ann.editor.isDirty()).toBe(false);
  bob.editor.setOffline(false);
  await note.expectEverywhere([ann, bob], ["above", ...words, "", "below"]);

  while (ann.editor.undo());
  await expect.poll(() => bob.texts()).toContain("<table>");
  const text = bob.editor.getAllBlocks({ deep: true }).filter(isTextTypeBlock).map(getBlockPlainText).join("|");
  for (const word of words) expect(text.split(word)).toHaveLength(2);
});

test("rows and columns that were added apart are all there, with what was written in them", async () => {
  const { ann, bob, expectCells } = await openTogether();
  ann.editor.setOffline(true);
  await putCaret(ann, 1, 1);
  await ann.press("Tab");
  await ann.type("x");
  insertColumn(bob.block(1), 2);
  insertRow(bob.block(1), 2);
  write(bob, 0, 2, "1");
  write(bob, 2, 2, "2");
  await expect.poll(() => bob.editor.isDirty()).toBe(false);
  ann.editor.setOffline(false);
  await expectCells(["a|b|1", "c|d|", "x||", "||2"], ["a|b|1", "c|d|", "||2", "x||"]);
});

test("a caret, a composition and selected cells outlast what another does to the table", async () => {
  const { ann, bob, expectCells } = await openTogether();
  await putCaret(ann, 1, 1);
  insertRow(bob.block(1), 0);
  await expectCells(["|", "a|b", "c|d"]);
  await ann.compose(["n"]);
  insertColumn(bob.block(1), 0);
  await expect.poll(() => ann.stored(1).cols).toBe(3);
  await ann.compose([], "你");
  await expectCells(["||", "|a|b", "|c|d你"]);

  selectCells(ann, 1, 1, 2, 1);
  insertRow(bob.block(1), 2);
  await expect.poll(() => ann.block(1).querySelectorAll(".table-selected-cell")).toHaveLength(3);
});

test("a caret whose row another deletes goes to the nearest cell", async () => {
  const { ann, bob, expectCells } = await openTogether();
  selectCells(bob, 1, 0, 1, 1);
  bob.editor.executeBlockCommand("table/deleteSelectedRows");
  ann.editor.rootContainer().focus();
  ann.editor.selectBlock(lineAt(ann, 1, 1), 0);
  await expectCells(["a|b"]);
  await ann.type("x");
  await expectCells(["a|xb"]);
});

test("an undo takes away no row that another has written in, and goes around those that another has added", async () => {
  const { ann, bob, expectCells } = await openTogether();
  insertRow(ann.block(1), 2);
  await expectCells(["a|b", "c|d", "|"]);
  write(bob, 2, 0, "mine");
  await expectCells(["a|b", "c|d", "mine|"]);
  expect(ann.editor.undo()).toBe(false);

  mergeCells(ann.block(1), FIRST_ROW);
  await expectCells(["a+b|a+b", "c|d", "mine|"]);
  insertRow(bob.block(1), 1);
  await expectCells(["a+b|a+b", "|", "c|d", "mine|"]);
  ann.editor.undo();
  await expectCells(["a|b", "|", "c|d", "mine|"]);
  ann.editor.redo();
  await expectCells(["a+b|a+b", "|", "c|d", "mine|"]);
});

test.each([
  { change: "a new row", reshape: (table: HTMLElement) => insertRow(table, 1) },
  { change: "a merge", reshape: (table: HTMLElement) => mergeCells(table, FIRST_ROW) },
])("undoing $change through which another has put a column leaves only that column", async ({ reshape }) => {
  const { ann, bob, expectCells } = await openTogether();
  ann.editor.setOffline(true);
  reshape(ann.block(1));
  insertColumn(bob.block(1), 1);
  await expect.poll(() => bob.editor.isDirty()).toBe(false);
  ann.editor.setOffline(false);
  await expect.poll(() => ann.stored(1).cols === 3 && isEqual(ann.stored(1), bob.stored(1))).toBe(true);
  expect(ann.editor.undo()).toBe(true);
  await expectCells(["a||b", "c||d"]);
});

test.each(["table", "code"])("undoing the insertion of a %s leaves it once another has written in it", async (type) => {
  const note = await SharedNote.create(["above", "below"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const textsIn = (e: TestEditor) => getAllBlocksInComplexBlock(e.block(1)).map(getBlockPlainText).join("");
  const block = type === "table" ? ann.editor.insertTable(1, 2, 2) : ann.editor.insertCode(1, "", "");
  for (const line of getAllBlocksInComplexBlock(block).slice(0, 1)) ann.editor.insertBlockText(line, 0, "ann");
  await expect.poll(() => textsIn(bob)).toBe("ann");
  for (const line of getAllBlocksInComplexBlock(bob.block(1)).slice(0, 1)) bob.editor.insertBlockText(line, 3, "bob");
  await expect.poll(() => textsIn(ann)).toBe("annbob");
  while (ann.editor.undo());
  await note.expectEverywhere([ann, bob], ["above", `<${type}>`, "below"]);
  expect(textsIn(bob)).toBe("bob");
});

test.each(["table", "code"])(
  "a %s that is undone while another writes in it offline leaves their words",
  async (type) => {
    const note = await SharedNote.create(["above", "below"]);
    const [ann, bob] = [await note.open("ann"), await note.open("bob")];
    const textOf = (e: TestEditor) => e.editor.getAllBlocks({ deep: true }).map(getBlockPlainText).join("");
    const block = type === "table" ? ann.editor.insertTable(1, 2, 2) : ann.editor.insertCode(1, "let one", "");
    for (const line of getAllBlocksInComplexBlock(block).slice(0, 1)) ann.editor.insertBlockText(line, 0, "ann ");
    await expect.poll(() => textOf(bob)).toContain("ann");
    bob.editor.setOffline(true);
    for (const line of getAllBlocksInComplexBlock(bob.block(1)).slice(0, 1))
      bob.editor.insertBlockText(line, 4, "bob's words ");
    while (ann.editor.undo());
    await expect.poll(() => ann.editor.isDirty()).toBe(false);
    expect(ann.texts()).toEqual(["above", "below"]);
    bob.editor.setOffline(false);
    await expect.poll(() => [textOf(ann), textOf(bob)].map((text) => text.split("bob's words").length)).toEqual([2, 2]);
    expect(textOf(ann)).not.toContain("ann");
    while (ann.editor.redo());
    await expect.poll(() => textOf(bob)).toContain("ann ");
    expect(textOf(ann).split("bob's words")).toHaveLength(2);
  },
);

test("undoing a code block takes one's own lines out of it once another has written in it, and redoing brings them back", async () => {
  const note = await SharedNote.create(["above", "below"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const linesOf = (e: TestEditor) => getAllBlocksInComplexBlock(e.block(1)).map(getBlockPlainText);
  const expectLines = (...lines: string[]) => expect.poll(() => [linesOf(ann), linesOf(bob)]).toEqual([lines, lines]);
  ann.editor.insertCode(1, "let one\nlet two\nlet three", "");
  await expectLines("let one", "let two", "let three");
  const [, line] = getAllBlocksInComplexBlock(bob.block(1));
  if (line) bob.editor.insertBlockText(line, -1, " // why?");
  await expectLines("let one", "let two // why?", "let three");
  expect(ann.editor.undo()).toBe(true);
  await expectLines(" // why?");
  ann.editor.redo();
  await expectLines("let one", "let two // why?", "let three");
});

test.each([1, 2, 3])("random shapes and words, live and offline, lose no word, seed %i", async (seed) => {
  let state = seed * 7919;
  const below = (bound: number) => (state = (state * 48_271) % 0x7fffffff) % bound;
  const note = await SharedNote.create(createTableDoc(["some words|other words", "a third cell|the last cell"]));
  const people = [await note.open("ann"), await note.open("bob")] as const;
  const [ann, bob] = people;
  const linesOf = (e: TestEditor) => getAllBlocksInComplexBlock(e.block(1));
  const marks: string[] = [];
  for (let step = 0; step < 24; step++) {
    const e = people[below(2)] ?? ann;
    if (below(8) === 0) e.editor.setOffline(!e.editor.isOffline());
    const table = e.block(1);
    const { wholeRange, rowCount, colCount } = getGrid(table);
    const [row, col, kind] = [below(rowCount), below(colCount), below(9)];
    const line = linesOf(e)[below(linesOf(e).length)];
    if (kind < 5 && line) {
      const mark = `<${marks.length}>`;
      marks.push(mark);
      e.editor.insertBlockText(line, below(2) - 1, mark);
    } else if (kind === 5) insertRow(table, row);
    else if (kind === 6) insertColumn(table, col);
    else if (kind === 7) mergeCells(table, { ...wholeRange, startRow: row, endRow: row });
    else splitCell(table, wholeRange);
  }
  for (const { editor } of people) editor.setOffline(false);
  await expect
    .poll(
      async () => isEqual(ann.editor.data(), bob.editor.data()) && isEqual(await note.onServer(), ann.editor.data()),
    )
    .toBe(true);
  expect(readCells(bob)).toEqual(readCells(ann));
  const text = linesOf(ann).map(getBlockPlainText).join();
  expect(marks.filter((mark) => !text.includes(mark))).toEqual([]);
});
