// Tables under the pointer: selecting cells, the toolbar and the menus, the bars, resizing, scrolling and the chart.
import { expect, test } from "vitest";
import { getContainerBlocks } from "../../../../commons/index.ts";
import { embedBlock } from "../../../testing/media.ts";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { clickOn, dragPointer, expectNoPopup, findShown, movePointer } from "../../../testing/pointer.ts";
import { cellAt, createTableDoc, lineAt, putCaret, readCells } from "../../../testing/tables.ts";
import { getBlockContent } from "../blockElement.ts";

const PLAIN = ["a|b|c", "d|e|f", "g|h|i"];

function selectedTexts(e: TestEditor): string {
  return [...e.block(1).querySelectorAll(".table-selected-cell")].map((cell) => cell.textContent).join("");
}

function button(name: string): Promise<HTMLElement> {
  return findShown(`.toolbar-button[aria-label="${name}"]`);
}

test("a drag selects cells, merged ones whole, and the toolbar aligns, colours and merges them", async () => {
  const e = await openEditor(createTableDoc(["a|b|c", "d|e|e", "g|h|i"]));
  await dragPointer(cellAt(e, 0, 0), cellAt(e, 0, 1), cellAt(e, 1, 1));
  await clickOn(await button("Align Right"));
  expect(selectedTexts(e)).toBe("abcde");
  expect(getComputedStyle(lineAt(e, 1, 1)).textAlign).toBe("right");
  await movePointer(await findShown(".menu-font-color"));
  await clickOn(await findShown('[data-color="style-bg-color-3"]'));
  expect(e.stored(1)[`${e.stored(1).children?.[0]}_background`]).toBe("style-bg-color-3");
  await clickOn(await findShown(".editor-color-palette-clear"));
  expect(e.block(1).querySelector(".style-bg-color-3")).toBeNull();

  await clickOn(await button("Merge cells"));
  expect(readCells(e)[1]).toBe("a+b+c+d+e|a+b+c+d+e|a+b+c+d+e");
  await expectNoPopup();
});

test("a drag out of the table selects its first cell, a right click keeps that, and a click ends it", async () => {
  const e = await openEditor(createTableDoc(PLAIN));
  await dragPointer(cellAt(e, 2, 1), cellAt(e, 2, 2), e.block(2));
  await clickOn(cellAt(e, 2, 1), "right");
  await findShown(".menu-text", "Copy");
  expect(selectedTexts(e)).toBe("h");
  await e.press("Escape");
  await clickOn(e.block(0));
  await expect.poll(() => selectedTexts(e)).toBe("");
  await expectNoPopup();
});

test("the bars insert at the nearest boundary, and select what the toolbar then deletes", async () => {
  const e = await openEditor(createTableDoc(PLAIN));
  await movePointer(cellAt(e, 0, 0));
  await findShown(".table-col-bar-item");
  const { right, top } = cellAt(e, 0, 0).getBoundingClientRect();
  await movePointer({ x: right - 20, y: top - 3 });
  await findShown(".table-bar-button.active");
  await expect.poll(() => document.getAnimations()).toEqual([]);
  await clickOn(await findShown(".table-bar-button.active"));
  expect(readCells(e)).toEqual(["a||b|c", "d||e|f", "g||h|i"]);

  await findShown('.table-col-bar-item[data-index="3"]');
  // By their places: the strips are drawn anew whenever the table's size has changed.
  const besideRow = (row: number) => {
    const { x, y } = cellAt(e, row, 0).getBoundingClientRect();
    return { x: x - 3, y: y + 20 };
  };
  await dragPointer(besideRow(2), besideRow(1));
  await expect.poll(() => e.block(1).querySelectorAll(".table-row-bar-item.active")).toHaveLength(2);
  await clickOn(await button("Delete row"));
  await e.type("x");
  expect(readCells(e)).toEqual(["xa||b|c"]);
});

test("the bars' own button shows what it would delete, and deletes it in one undo step", async () => {
  const e = await openEditor(createTableDoc(PLAIN));
  const tinted = () => e.block(1).querySelectorAll(".table-selection-delete-tag").length;
  await movePointer(cellAt(e, 0, 0));
  await findShown(".table-col-bar-item");
  const { left, top, width } = cellAt(e, 0, 1).getBoundingClientRect();
  await clickOn({ x: left + width / 2, y: top - 3 });
  await button("Delete column");
  await movePointer(await findShown('.table-bar-delete-button[aria-label="Delete column"]'));
  await expect.poll(tinted).toBe(2);
  await clickOn(await findShown(".table-bar-delete-button"));
  expect(readCells(e)).toEqual(["a|c", "d|f", "g|i"]);
  await expect.poll(() => e.block(1).querySelector(".table-bar-delete-button, .table-selection-delete-tag")).toBeNull();
  e.editor.undo();
  expect(readCells(e)).toEqual(PLAIN);

  e.editor.selectEntireBlock(e.block(1));
  await clickOn(await findShown('.table-bar-delete-button[aria-label="Delete table"]'));
  expect(e.texts()).not.toContain("<table>");
  await expectNoPopup();
});

test("only the bar under the pointer offers to insert", async () => {
  const e = await openEditor(createTableDoc(PLAIN));
  await movePointer(cellAt(e, 0, 0));
  await findShown(".table-col-bar-item");
  const { left, right, top, bottom } = cellAt(e, 0, 0).getBoundingClientRect();
  await movePointer({ x: right - 20, y: top - 3 });
  await findShown('.table-bar-button.active[data-type="col"]');
  await movePointer({ x: left - 3, y: bottom - 5 });
  await findShown('.table-bar-button.active[data-type="row"]');
  expect(e.block(1).querySelector('.active[data-type="col"]')).toBeNull();
});

async function dragEdge(e: TestEditor, byPx: number): Promise<void> {
  const { right, top } = cellAt(e, 1, 0).getBoundingClientRect();
  await movePointer({ x: right - 3, y: top + 10 });
  await dragPointer({ x: right, y: top + 10 }, { x: right + byPx / 2, y: top }, { x: right + byPx, y: top });
}

test("a column is resized at its edge, down to a least width, in one undo step, and not by a click", async () => {
  const doc = createTableDoc(["|b|c", "|e|f", "|h|i"]);
  const picture = embedBlock("image", { src: "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=" });
  getContainerBlocks(doc, doc.blocks[1]?.children?.[3] ?? "")?.unshift(picture);
  const e = await openEditor(doc);
  await expect.poll(() => e.block(1).querySelector("img")?.naturalWidth).toBe(1);
  await dragEdge(e, 0);
  expect(e.editor.undoState.canUndo()).toBe(false);
  await dragEdge(e, 60);
  expect(e.stored(1).colsWidth).toEqual([160, 100, 100]);
  await dragEdge(e, -150);
  expect(e.stored(1).colsWidth).toEqual([40, 100, 100]);
  e.editor.undo();
  expect(cellAt(e, 0, 0).offsetWidth).toBe(160);
});

test("a column grows with a long word, which no drag can break", async () => {
  const e = await openEditor(createTableDoc(PLAIN));
  await putCaret(e, 0, 0);
  const widths = [100];
  for (const letter of "nticonstitutional") {
    await e.press(letter);
    widths.push(cellAt(e, 0, 0).offsetWidth);
    expect(lineAt(e, 0, 0).offsetHeight).toBe(lineAt(e, 1, 0).offsetHeight);
  }
  expect(widths).toEqual(widths.toSorted((a, b) => a - b));
  expect(widths.at(-1)).toBeGreaterThan(120);
  expect(cellAt(e, 0, 1).offsetWidth).toBe(100);
  await dragEdge(e, -50);
  expect(e.stored(1).colsWidth).toEqual([widths.at(-1), 100, 100]);

  await putCaret(e, 1, 1);
  await e.press("Home");
  await e.type("- counterrevolutionariness");
  await expect.poll(() => lineAt(e, 1, 1).offsetWidth).toBeGreaterThan(200);
  expect(lineAt(e, 1, 1).offsetHeight).toBeLessThan(40);
});

test("a word that just fits its column stays whole while one writes on behind it", async () => {
  const words = ["administration", "electricity", "transportation", "groceries and", "reimbursements", "subscription"];
  const e = await openEditor(createTableDoc([words.join("|")]));
  for (const col of words.keys()) {
    const { width } = cellAt(e, 0, col).getBoundingClientRect();
    await putCaret(e, 0, col);
    await e.type(" fees");
    expect(cellAt(e, 0, col).getBoundingClientRect().width).toBe(width);
  }
});

test("the undo of a resized column shows the table to who had scrolled away from the caret", async () => {
  const doc = createTableDoc(PLAIN);
  doc.blocks.push(...Array.from({ length: 60 }, (_, index) => ({ id: `line${index}`, type: "text", text: [] })));
  const e = await openEditor(doc);
  e.editor.selectBlock(e.block(60), 0);
  e.block(1).scrollIntoView({ block: "center" });
  await dragEdge(e, 60);
  await e.press("Control+z");
  expect(e.block(1).contains(e.editor.getSelectionDetail().startBlock ?? null)).toBe(true);
});

test("a column that is resized far from the caret leaves it in its cell of the same table", async () => {
  const e = await openEditor(createTableDoc(Array.from({ length: 60 }, () => "|")));
  await putCaret(e, 50, 0);
  e.block(0).scrollIntoView();
  await dragEdge(e, 60);
  expect(e.editor.getSelectionDetail().startBlock).toBe(lineAt(e, 50, 0));
});

test("the line at a column's edge stays and grows with the table while somebody writes in it", async () => {
  const e = await openEditor(createTableDoc(PLAIN));
  await putCaret(e, 1, 1);
  const { right, top } = cellAt(e, 0, 0).getBoundingClientRect();
  await movePointer({ x: right - 3, y: top + 10 });
  const line = await findShown(".table-resize-tool.active");
  const { offsetHeight } = line;
  await e.press("Enter");
  await expect.poll(() => line.offsetHeight).toBeGreaterThan(offsetHeight);
  expect(line.offsetHeight).toBe(e.block(1).querySelector("table")?.offsetHeight);
  await putCaret(e, 1, 0);
  await e.type("nticonstitutional");
  const middle = () => line.getBoundingClientRect().x + line.offsetWidth / 2;
  await expect.poll(() => Math.abs(middle() - cellAt(e, 0, 0).getBoundingClientRect().right)).toBeLessThan(2);
});

test("a column to which the browser gives no box is followed by another, and resized", async () => {
  const e = await openEditor(createTableDoc(["a|b|b"], { colsWidth: [0, 0, 0] }));
  const merged = cellAt(e, 0, 1);
  const { right, top, width } = merged.getBoundingClientRect();
  await movePointer(merged);
  await findShown(".table-col-bar-item");
  await movePointer({ x: right - 5, y: top - 3 });
  await findShown(".table-bar-button.active");
  await expect.poll(() => document.getAnimations()).toEqual([]);
  await clickOn(await findShown(".table-bar-button.active"));
  expect(readCells(e)).toEqual(["a|b|b|"]);
  e.editor.undo();

  await movePointer({ x: right - 3, y: top + 10 });
  await dragPointer({ x: right, y: top + 10 }, { x: right + 30, y: top }, { x: right + 60, y: top });
  expect(merged.offsetWidth).toBeGreaterThan(width + 50);
});

test("a task can be read and clicked in a narrow column, and has its buttons beside it in a wide one", async () => {
  const e = await openEditor(createTableDoc(["call Bob|call Bob"], { colsWidth: [100, 300] }));
  for (const col of [0, 1]) {
    await putCaret(e, 0, col);
    await e.press("Home");
    await e.type("[] ");
    await movePointer(cellAt(e, 0, col));
    await expect.poll(() => lineAt(e, 0, col).querySelector(".block-tools-button-container")).not.toBeNull();
    const text = lineAt(e, 0, col).querySelector(".text-element") ?? expect.unreachable("no text");
    const { right, top, width } = text.getBoundingClientRect();
    expect(width).toBeGreaterThan(40);
    expect(document.elementFromPoint(right - 8, top + 12)).toBe(text);
  }
  const tools = lineAt(e, 0, 1).querySelector(".block-tools-button-container");
  expect(tools?.getBoundingClientRect().width).toBeGreaterThan(20);
});

test("a read-only table offers no tools", async () => {
  const e = await openEditor(createTableDoc(PLAIN), { readonly: true });
  await dragPointer(cellAt(e, 0, 0), cellAt(e, 1, 1));
  const { right, top } = cellAt(e, 1, 0).getBoundingClientRect();
  await movePointer({ x: right - 3, y: top + 10 });
  expect(e.block(1).querySelector(".table-selected-cell, .table-toolbar, .table-resize-tool")).toBeNull();
});

test("the block menu draws up a new table, and the handle selects one whole", async () => {
  const e = await openEditor(["above", "‸"]);
  await movePointer(e.block(1));
  await movePointer(await findShown(".block-menu-button"));
  await movePointer(await findShown(".menu-text", "Table"));
  await clickOn(await findShown("#table-creator-cell-2-1"));
  expect(readCells(e)).toEqual(["|", "|", "|"]);
  await expectNoPopup();

  await movePointer(cellAt(e, 0, 0));
  await clickOn(await findShown(".block-menu-button.for-table"));
  expect(e.block(1).querySelectorAll(".table-selected-cell")).toHaveLength(6);
  await e.press("Delete");
  expect(e.texts()).not.toContain("<table>");
  await expectNoPopup();
});

test("the context menu shows a chart, which comes into view and follows the cells", async () => {
  const e = await openEditor(createTableDoc(["bar|x|y", "|1|2", ...Array<string>(40).fill("||")]));
  for (const col of [0, 1]) {
    e.editor.selectBlock(lineAt(e, 1, col), 0);
    await e.editor.insertBox("tag", null, { text: "t" }, { disableAppendSpace: true });
  }
  const toggleChart = async (name: string) => {
    // A menu closes when it hears late of the caret that its own click has moved.
    await clickOn(cellAt(e, 1, 1));
    await e.settle();
    await clickOn(cellAt(e, 1, 1), "right");
    await movePointer(await findShown(".menu-text", "Table"));
    await clickOn(await findShown(".menu-text", name));
    await expectNoPopup();
  };
  await toggleChart("Show chart");
  const canvas = (await findShown(".editor-chartjs-canvas")) as HTMLCanvasElement;
  expect(canvas.getBoundingClientRect().bottom).toBeLessThanOrEqual(innerHeight);
  const { Chart } = window as unknown as typeof import("chart.js");
  await putCaret(e, 1, 2);
  await e.type("0");
  await expect.poll(() => Chart.getChart(canvas)?.data.datasets[0]).toMatchObject({ label: "t", data: [1, 20] });

  await putCaret(e, 0, 0);
  await e.press("Home", "Shift+End");
  await e.type("pie");
  const getPartColors = () =>
    Chart.getChart(document.querySelector<HTMLCanvasElement>(".editor-chartjs-canvas")!)?.data.datasets[0]?.borderColor;
  await expect.poll(getPartColors).toEqual(e.editor.options.colors.slice(0, 2));
  await toggleChart("Hide chart");
  expect([canvas.isConnected, Chart.getChart(canvas)]).toEqual([false, undefined]);
});

test("a wide table and its scrollbar follow each other, with a shadow where it goes on", async () => {
  const e = await openEditor(createTableDoc(["a|b|c"], { colsWidth: [500, 500, 500] }));
  const bar = await findShown(".editor-block-scrollbar");
  const content = getBlockContent(e.block(1));
  const shadows = () => [...e.block(1).querySelectorAll(".table-border-shadow")].map((one) => one.matches(".active"));
  expect(shadows()).toEqual([false, true]);
  const { right, top } = cellAt(e, 0, 0).getBoundingClientRect();
  await movePointer({ x: right - 3, y: top + 10 });
  const edge = await findShown(".table-resize-tool.active");
  const turn = (wheel: WheelEventInit) =>
    edge.dispatchEvent(new WheelEvent("wheel", { ...wheel, bubbles: true, cancelable: true }));
  // What scrolls the table must not scroll it again by itself; the page scrolls as ever.
  expect([turn({ deltaX: 200 }), turn({ deltaY: 100, shiftKey: true }), turn({ deltaY: 9 })]).toEqual([
    false,
    false,
    true,
  ]);
  await expect.poll(() => [bar.scrollLeft, shadows()]).toEqual([300, [true, true]]);
  bar.scrollLeft = 5000;
  await expect.poll(shadows).toEqual([true, false]);
  expect(content.scrollLeft).toBe(content.scrollWidth - content.clientWidth);
});

test("a column that is added beyond the edge comes into view, and a second click adds another", async () => {
  const e = await openEditor(createTableDoc(["all|all|all", "a|b|c"], { colsWidth: [500, 500, 500] }));
  const content = getBlockContent(e.block(1));
  await movePointer(cellAt(e, 1, 0));
  await findShown(".table-col-bar-item");
  const { right, top } = content.getBoundingClientRect();
  content.scrollLeft = cellAt(e, 1, 1).getBoundingClientRect().right - right + 40;
  await movePointer({ x: right - 40, y: top - 3 });
  await findShown(".table-bar-button.active");
  await expect.poll(() => document.getAnimations()).toEqual([]);
  const { x, y } = (await findShown(".table-bar-button.active")).getBoundingClientRect();
  for (const [col, cells] of [
    [2, "a|b||c"],
    [3, "a|b|||c"],
  ] as const) {
    await clickOn({ x: x + 10, y: y + 10 });
    await expect.poll(() => readCells(e)[1]).toBe(cells);
    await e.settle();
    expect(cellAt(e, 1, col).getBoundingClientRect().right).toBeLessThanOrEqual(right);
  }
});
