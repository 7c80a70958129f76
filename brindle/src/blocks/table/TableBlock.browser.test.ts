// Tables as they are made and changed by keys, commands and the clipboard.
import { range } from "es-toolkit";
import { describe, expect, test } from "vitest";
import { getAllResources } from "../../../../commons/index.ts";
import { copy, paste } from "../../../testing/clipboard.ts";
import { commitComposition } from "../../../testing/input.ts";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { cellAt, createTableDoc, lineAt, putCaret, readCells, selectCells } from "../../../testing/tables.ts";
import { getBlockCommandStatus } from "../blockHooks.ts";
import { getGrid } from "./tableElement.ts";

const PLAIN = ["a|b|c", "d|e|f", "g|h|i"];

function run(e: TestEditor, command: string, params?: Record<string, unknown>): void {
  e.editor.executeBlockCommand(`table/${command}`, null, params);
}

describe("a table is made", () => {
  test("from titles between bars, and one undo gives the line back", async () => {
    const e = await openEditor(["above", "|a| |b|‸rest"]);
    await e.type("\nx");
    expect(readCells(e)).toEqual(["a|b", "x|", "|"]);
    expect(e.texts()).toEqual(["above", "<table>", "rest"]);
    e.editor.undo();
    e.editor.undo();
    expect(e.texts()).toEqual(["above", "|a| |b|rest"]);
  });

  test("by its prefix, and never inside another", async () => {
    const e = await openEditor(["above", "‸"]);
    await e.type("/:tx");
    expect(readCells(e)).toEqual(["x||", "||", "||"]);
    e.editor.insertLayout(-2, 2);
    expect(e.texts()).toEqual(["above", "<table>", "<table>", ""]);
    expect(e.stored(2)).toMatchObject({ rows: 1, cols: 2 });
    expect(() => e.editor.insertLayout(-2, 6)).toThrow("Invalid Param");
  });
});

test("a damaged table shows as a card and is saved back as it was", async () => {
  const doc = createTableDoc(PLAIN, { cols: 2 });
  const e = await openEditor(structuredClone(doc));
  expect(e.block(1).querySelector("table")).toBeNull();
  await e.select(2, 0);
  await e.type("x");
  e.expectInStep();
  expect(e.stored(1)).toEqual(doc.blocks[1]);
});

test("Tab and the arrows go from cell to cell, and Tab in the last adds a row", async () => {
  const e = await openEditor(createTableDoc(["a|b", "c|b"]));
  await putCaret(e, 0, 0);
  await e.type("\t1\t2\t3");
  await e.press("ArrowUp", "End", "4");
  expect(readCells(e)).toEqual(["a|b1", "c24|b1", "3|"]);
});

test.each<[string, string[], [number, number, number, number], string[]]>([
  ["mergeCells", ["|b|c", "d||f"], [0, 0, 1, 1], ["b+d|b+d|c", "b+d|b+d|f"]],
  ["mergeCells", ["a|a|c", "d|e|f"], [0, 1, 1, 2], ["a|c+e+f|c+e+f", "d|c+e+f|c+e+f"]],
  ["splitCell", ["a|a", "a|a"], [0, 0, 1, 1], ["a|", "|"]],
  ["insertRowBelow", ["a|b", "a|c"], [0, 0, 1, 0], ["a|b", "a|c", "|"]],
  ["insertColLeft", PLAIN, [1, 1, 1, 1], ["a||b|c", "d||e|f", "g||h|i"]],
  ["deleteSelectedRows", PLAIN, [1, 0, 2, 2], ["a|b|c"]],
  ["deleteSelectedCols", PLAIN, [0, 2, 2, 2], ["a|b", "d|e", "g|h"]],
])("%s is one undo step and leaves the caret in the table", async (command, before, corners, after) => {
  const e = await openEditor(createTableDoc(before));
  await e.select(0, 0);
  e.editor.saveSelectionState();
  selectCells(e, ...corners);
  run(e, command);
  expect(readCells(e)).toEqual(after);
  expect(e.editor.getSelectionDetail().startComplexBlock).toBe(e.block(1));
  e.editor.undo();
  expect(readCells(e)).toEqual(before);
  e.editor.redo();
  expect(readCells(e)).toEqual(after);
});

test("a folded section is merged with its hidden lines", async () => {
  const e = await openEditor(createTableDoc(["a|title|c"]));
  await putCaret(e, 0, 1);
  await e.type("\nhidden");
  e.editor.executeBlockCommand("toHeading2", lineAt(e, 0, 1));
  e.editor.collapseHeadingBlock(lineAt(e, 0, 1));
  selectCells(e, 0, 0, 0, 2);
  run(e, "mergeCells");
  expect(readCells(e)).toEqual(["a+## title+hidden+c"].flatMap((cell) => Array(3).fill(cell).join("|")));
});

test("after a table is pasted into cells, the caret is in the last that it filled", async () => {
  const e = await openEditor(createTableDoc(PLAIN));
  await putCaret(e, 0, 0);
  await paste(e, { "text/html": "<table><tr><td>1</td><td rowspan=2>2</td></tr><tr><td>3</td></tr></table>" });
  await e.type("x");
  expect(readCells(e)).toEqual(["1|2x|c", "3|e|f", "g|h|i"]);
});

test("with its last row goes the table", async () => {
  const e = await openEditor(createTableDoc(PLAIN));
  selectCells(e, 0, 0, 2, 0);
  run(e, "deleteSelectedRows");
  expect(e.lines()).toEqual(["above", "‸", "below"]);
  e.editor.undo();
  expect(readCells(e)).toEqual(PLAIN);
});

test("a cell that somebody has locked is neither removed nor pasted over", async () => {
  const doc = createTableDoc(PLAIN);
  Object.assign((doc[doc.blocks[1]?.children?.[4] ?? ""] as object[])[0] ?? {}, {
    lock: { userId: "bob", displayName: "Bob", locked: 1 },
  });
  const e = await openEditor(doc);
  selectCells(e, 1, 0, 1, 0);
  for (const command of ["deleteSelectedRows", "delete"]) run(e, command);
  await putCaret(e, 1, 0);
  await paste(e, { "text/html": "<table><tr><td>1</td><td>2</td></tr></table>" });
  // The table has no room beside the locked cell, so its lines go where the caret is.
  expect(readCells(e)).toEqual(PLAIN.with(1, "d1+2|e|f"));
});

test("the embedded pictures of pasted cells become files of the note", async () => {
  const e = await openEditor(createTableDoc(PLAIN), { callbacks: { onUploadResource: () => "pixel.gif" } });
  const pixel = "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=";
  await putCaret(e, 1, 0);
  await paste(e, { "text/html": `<table><tr><td><img src="${pixel}"></td><td>2</td></tr></table>` });
  expect(readCells(e)[1]).toMatch(/\|2\|f$/);
  await expect.poll(() => getAllResources(e.editor.data())).toEqual(["pixel.gif"]);
});

describe("what no cell can hold is pasted as its lines,", () => {
  const mixed = "<p>one</p><pre>x = 1\ny</pre><table><tr><td>2</td><td>3</td></tr></table><p>two</p>";
  test.each<[string, (e: TestEditor) => void, string[]]>([
    ["over selected text", (e) => e.editor.selectBlock(lineAt(e, 1, 0), 0, -1), ["a|b|c", "one+x = 1+y+2+3+two|e|f"]],
    ["over selected cells", (e) => selectCells(e, 0, 0, 1, 1), ["one+x = 1+y+2+3+two||c", "||f"]],
    ["at a caret", (e) => e.editor.selectBlock(lineAt(e, 1, 0), -1), ["a|b|c", "done+x = 1+y+2+3+two|e|f"]],
  ])("%s", async (_name, select, cells) => {
    const e = await openEditor(createTableDoc(PLAIN));
    e.editor.rootContainer().focus({ preventScroll: true });
    select(e);
    await e.settle();
    await paste(e, { "text/html": mixed });
    expect(readCells(e)).toEqual([...cells, "g|h|i"]);
    e.editor.undo();
    expect(readCells(e)).toEqual(PLAIN);
    expect(e.editor.undoState.canUndo()).toBe(false);
  });
});

test("commands tell what they can do, and colour the cell with the caret", async () => {
  const e = await openEditor(createTableDoc(["a|a|c", "d|e|f"]));
  const available = () =>
    Object.keys(getBlockCommandStatus(e.block(1))).filter((id) => /merge|split|delete|style/.test(id));
  await putCaret(e, 0, 0);
  expect(available()).toEqual(["table/splitCell"]);
  run(e, "setCellBackground", { color: "no colour" });
  expect(cellAt(e, 0, 0).className).toBe("");
  run(e, "setCellBackground", { color: "style-bg-color-3" });
  selectCells(e, 0, 0, 0, 2);
  expect(available()).toEqual(["style-bg-color-3", "table/splitCell", "table/mergeCells"]);
  selectCells(e, 1, 0, 1, 2);
  expect(available()).toEqual(["table/mergeCells", "table/deleteSelectedRows"]);
});

describe("selected cells", () => {
  test("are emptied by a key, which goes into the first", async () => {
    const e = await openEditor(createTableDoc(PLAIN));
    selectCells(e, 0, 1, 1, 2);
    await e.press("Shift+x");
    expect(readCells(e)).toEqual(["a|X|", "d||", "g|h|i"]);
    await e.press("Control+z");
    expect(readCells(e)).toEqual(PLAIN);
    await e.press("Control+y");
    selectCells(e, 2, 0, 2, 0);
    await e.press("Delete");
    selectCells(e, 2, 1, 2, 2);
    await e.compose(["n"], "你");
    expect(readCells(e)).toEqual(["a|X|", "d||", "|你|"]);
    // As from an emoji picker, or a key with AltGr.
    selectCells(e, 0, 0, 0, 1);
    await commitComposition("😀");
    await e.settle();
    expect(readCells(e)[0]).toBe("😀||");
  });

  test("take formats, and give way to a caret at an arrow key", async () => {
    const e = await openEditor(createTableDoc(PLAIN));
    selectCells(e, 0, 0, 0, 1);
    await e.press("Control+b");
    expect(e.block(1).querySelectorAll(".table-selected-cell .style-bold")).toHaveLength(2);
    await e.press("ArrowRight");
    expect(e.editor.getSelectionDetail().startBlock).toBe(lineAt(e, 0, 1));
    expect(e.block(1).querySelector(".table-selected-cell")).toBeNull();
  });

  test("copy as a table of their own, in which a merged cell without its first slot is empty", async () => {
    const e = await openEditor(createTableDoc(["a|b", "a|c", "a|d"]));
    selectCells(e, 1, 0, 2, 1);
    const clip = copy();
    expect(clip["text/html"]).toMatch(/<td rowspan="2"[^>]*><\/td><td.*>c<.*>d</);
    const other = await openEditor(["above", "‸"]);
    await paste(other, clip);
    expect(readCells(other)).toEqual(["|c", "|d"]);
    expect(cellAt(other, 0, 0).rowSpan).toBe(2);
  });
});

test.each(range(4))("random commands, undone and redone, keep page and document equal (seed %i)", async (seed) => {
  let state = seed + 7;
  const below = (limit: number) => (state = (state * 48271) % 2147483647) % limit;
  const commands = [
    "mergeCells",
    "mergeCells",
    "splitCell",
    "insertRowAbove",
    "insertRowBelow",
    "insertColLeft",
    "insertColRight",
  ];
  const e = await openEditor(createTableDoc(PLAIN));
  for (let step = 0; step < 40; step++) {
    const { rowCount, colCount } = getGrid(e.block(1));
    const [row, col] = [below(rowCount), below(colCount)];
    e.editor.insertBlockText(lineAt(e, row, col), 0, "x");
    const before = readCells(e);
    selectCells(e, row, col, Math.min(row + below(2), rowCount - 1), Math.min(col + below(2), colCount - 1));
    const all = [
      ...commands,
      ...(rowCount > 2 ? ["deleteSelectedRows"] : []),
      ...(colCount > 2 ? ["deleteSelectedCols"] : []),
    ];
    const stored = e.stored(1);
    run(e, all[below(all.length)] ?? "");
    if (e.stored(1) === stored) continue;
    const after = readCells(e);
    e.editor.undo();
    expect(readCells(e)).toEqual(before);
    e.editor.redo();
    expect(readCells(e)).toEqual(after);
  }
  while (e.editor.undo());
  expect(readCells(e)).toEqual(PLAIN);
});
