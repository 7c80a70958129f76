import { describe, expect, test } from "vitest";
import type { DocBlock, DocData } from "../../../../commons/index.ts";
import { copy, paste } from "../../../testing/clipboard.ts";
import { embedBlock } from "../../../testing/media.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { clickOn, dragPointer, pointAt, sendPointerEvent } from "../../../testing/pointer.ts";
import { tryMoveCaretToBlock } from "./caretPlacement.ts";
import { clearContainer } from "./clearSelection.ts";
import { remoteDeleteBlocks } from "./remoteDeleteBlocks.ts";
import { selectBlocksWithDirect } from "./selectBlocks.ts";
import { getSelectedBlocksInDeep, getSelectedBlocksInRoot } from "./selectedBlocks.ts";
import type { SelectedBlockRange } from "./SelectionDetail.ts";

const PIXEL = "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=";
/** A tenth of a second. */
const SILENCE = `UklGRkQDAABXQVZFZm10IBAAAAABAAEAQB8AAEAfAAABAAgAZGF0YR8DAACA${"gICA".repeat(266)}`;
const paragraph = (id: string, insert: string): DocBlock => ({ id, type: "text", text: [{ insert }] });
const ranges = (entries: SelectedBlockRange[]) => entries.map(({ block, start, end }) => [block.id, start, end]);
const texts = (blocks: unknown) => (blocks as DocBlock[]).map(({ text }) => text?.map(({ insert }) => insert).join(""));

async function openWithTable() {
  const table = {
    id: "_table",
    type: "table",
    text: [],
    rows: 1,
    cols: 2,
    colsWidth: [99, 99],
    children: ["_l", "_r"],
  };
  const doc: DocData = {
    blocks: [paragraph("_above", "above"), table, paragraph("_below", "below")],
    comments: {},
    _l: [paragraph("_l1", "left"), paragraph("_l2", "more")],
    _r: [paragraph("_r1", "right")],
  };
  const e = await openEditor(doc);
  await e.select(0, 0);
  const byId = (id: string) => e.editor.getBlockById(id) as HTMLElement;
  const select = (from: string, start: number, to = from, end = start, direction = 1) =>
    selectBlocksWithDirect(byId(from), start, byId(to), end, direction);
  const contents = () => ["blocks", "_l", "_r"].map((key) => texts(e.editor.data()[key]));
  return { e, byId, select, contents };
}

test.each([
  ["over", "_l1", 0],
  ["from behind", "_picture", 1],
])("a selection %s a picture that has its cell to itself takes that at once", async (_name, from, offset) => {
  const table = { id: "_table", type: "table", text: [], rows: 1, cols: 3, children: ["_l", "_m", "_r"] };
  const picture = { id: "_picture", type: "embed", embedType: "image", embedData: { src: PIXEL } };
  const doc = { blocks: [paragraph("_above", "above"), table], comments: {} };
  const cells = { _l: [paragraph("_l1", "left")], _m: [picture], _r: [paragraph("_r1", "right")] };
  const e = await openEditor({ ...doc, ...cells } as DocData);
  const byId = (id: string) => e.editor.getBlockById(id) as HTMLElement;
  await expect.poll(() => byId("_picture").querySelector("img")?.naturalWidth).toBe(1);
  await e.select(0, 0);
  selectBlocksWithDirect(byId(from), offset, byId("_r1"), 2, 1);
  await e.press("Delete");
  const data = e.editor.data();
  expect(["_l", "_m", "_r"].map((key) => (data[key] as DocBlock[]).map(({ type }) => type))).toEqual([
    ["text"],
    ["text"],
    ["text"],
  ]);
  expect(texts(data._r)).toEqual(["ght"]);
});

describe("around a table", () => {
  test("a selection into a cell is told deep and in root blocks", async () => {
    const { e, byId, select } = await openWithTable();
    select("_above", 1, "_l2", 2, -1);
    expect(e.editor.getSelectionDetail()).toMatchObject({ type: "MULTI_BLOCKS", direction: -1, endOffset: 2 });
    expect(e.editor.getSelectionDetail().endComplexBlock).toBe(byId("_table"));
    expect(ranges(getSelectedBlocksInDeep(e.editor))).toEqual([
      ["_above", 1, -1],
      ["_l1", 0, -1],
      ["_l2", 0, 2],
    ]);
    expect(ranges(getSelectedBlocksInRoot(e.editor))).toEqual([
      ["_above", 1, -1],
      ["_table", 0, 1],
    ]);
  });

  test("a boundary on the table's own markup moves into a cell", async () => {
    const { byId } = await openWithTable();
    const row = byId("_table").querySelector("tr") as Node;
    expect(tryMoveCaretToBlock(row, 0, "start").block?.id).toBe("_l1");
    expect(tryMoveCaretToBlock(byId("_table"), 1, "end")).toEqual({ block: byId("_r1"), offset: -1 });
  });

  test.each<[string, [string, number, string, number], string[][]]>([
    ["into a cell", ["_above", 1, "_l2", 2], [["ax", "", "below"], ["re"], ["right"]]],
    ["across cells", ["_l1", 1, "_r1", 2], [["above", "", "below"], ["lx"], ["ght"]]],
    ["out of a cell", ["_r1", 1, "_below", 2], [["above", "", "low"], ["left", "more"], ["rx"]]],
    ["over it", ["_above", 1, "_below", 2], [["axlow"], ["left", "more"], ["right"]]],
  ])("typing over a selection %s", async (_name, selection, after) => {
    const { e, select, contents } = await openWithTable();
    select(...selection);
    await e.press("x");
    expect(contents()).toEqual(after);
  });

  test("the arrows walk through it", async () => {
    const { e, select } = await openWithTable();
    select("_above", 0);
    const visited = [];
    for (const key of ["ArrowDown", "ArrowDown", "ArrowDown", "ArrowLeft", "ArrowUp"]) {
      await e.press(key);
      visited.push(e.editor.getCaretPos().blockId);
    }
    expect(visited).toEqual(["_l1", "_l2", "_below", "_r1", "_above"]);
  });

  test("a copy holds the table only when it is selected whole", async () => {
    const { e, select } = await openWithTable();
    select("_above", 4, "_below", 1);
    const whole = e.editor.selectionToDoc();
    expect([whole.blocks, whole._l, whole._r].map(texts)).toEqual([["e", "", "b"], ["left", "more"], ["right"]]);
    select("_l2", 1, "_r1", 2);
    expect(texts(e.editor.selectionToDoc().blocks)).toEqual(["ore", "ri"]);
  });

  test("a cleared cell keeps one empty paragraph", async () => {
    const { e, contents } = await openWithTable();
    clearContainer(e.editor.getContainerById("_l") as HTMLElement);
    expect(contents()[1]).toEqual([""]);
  });
});

test("a table inside a table, which only shows as a placeholder, survives cut and paste", async () => {
  const table = (id: string, cell: string): DocBlock => ({ id, type: "table", rows: 1, cols: 1, children: [cell] });
  const e = await openEditor({
    blocks: [paragraph("_above", "above"), table("_outer", "_outerCell"), paragraph("_below", "below")],
    _outerCell: [table("_inner", "_innerCell"), paragraph("_beside", "beside")],
    _innerCell: [paragraph("_deep", "deep")],
    comments: {},
    meta: {},
  });
  await e.select(0, 2, 2, 2);
  await paste(e, copy("cut"));
  const cellOf = (block?: DocBlock) => e.editor.data()[block?.children?.[0] ?? ""] as DocBlock[] | undefined;
  const outer = e.editor.data().blocks.find(({ type }) => type === "table");
  expect(outer?.id).not.toBe("_outer");
  expect(cellOf(cellOf(outer)?.[0])).toMatchObject([{ text: [{ insert: "deep" }] }]);
});

test("a selection outside the editor is invalid", async () => {
  const e = await openEditor(["a‸"]);
  document.getSelection()?.collapse(document.body, 0);
  expect(e.editor.getSelectionDetail()).toMatchObject({ type: "INVALID", collapsed: false });
});

test("a copy keeps the fields of whole blocks only, and numbers lists from 1", async () => {
  const e = await openEditor(["# he«ad", "4. a", "5. b", "> c»d"]);
  const doc = e.editor.selectionToDoc();
  expect(doc.blocks[0]).toEqual({ id: e.block(0).id, type: "text", text: [{ insert: "ad" }] });
  expect(doc.blocks.map(({ start, quoted }) => start ?? quoted)).toEqual([undefined, 1, 2, undefined]);
  expect([doc.meta?.firstBlockId, e.stored(1).start]).toEqual([e.block(0).id, 4]);
  expect(e.editor.getSelectedText()).toBe("ad\n1. a\n2. b\nc");
});

test.each<[string[], object]>([
  [["## x«**a**", "## ", "## **__b__**»y"], { heading: 2, "style-bold": true }],
  [["## «**a**", "b»"], {}],
  [["[ ] «a", "[x] b»"], { list: true, checkbox: true, level: 1 }],
  [["[a‸b](http://x)"], { link: "http://x" }],
])("the status of %j", async (lines, shared) => {
  const e = await openEditor(lines);
  const always = { undo: "disabled", redo: "disabled", selectAll: "enabled", align: "left" };
  expect(e.editor.getCommandStatus()).toEqual({ ...always, ...shared });
});

describe("a selection by the pointer takes nothing in below the line", () => {
  const cells = { id: "_table", type: "table", text: [], rows: 1, cols: 1, colsWidth: [99], children: ["_cell"] };
  const code = { id: "_code", type: "code", text: [], children: ["_lines"] };
  const contents: [string, DocBlock, Partial<DocData>][] = [
    ["a paragraph", paragraph("_next", "next"), {}],
    ["an embed", { id: "_rule", type: "embed", embedType: "hr", embedData: {} } as DocBlock, {}],
    ["a table", cells, { _cell: [paragraph("_left", "left")] }],
    ["a code block", code, { _lines: [{ id: "_line", type: "code-line", text: [{ insert: "x" }] }] }],
  ];

  test.each(contents)("above %s", async (_name, next, containers) => {
    const blocks = [paragraph("_above", "two words"), next, paragraph("_last", "last")];
    const e = await openEditor({ blocks, comments: {}, meta: {}, ...containers } as DocData);
    const below = () => e.editor.data().blocks.slice(1);
    const before = structuredClone(below());
    const [word, end] = [pointAt(e.block(0), 2), pointAt(e.block(0), 9)];

    await clickOn(word, "left", 3);
    await e.type("caption");
    expect([e.stored(0).text, below()]).toEqual([[{ insert: "caption" }], before]);

    await clickOn({ ...end, x: end.x + 60 }, "left", 2);
    await e.type("s");
    expect([e.stored(0).text, below()]).toEqual([[{ insert: "captions" }], before]);

    const { bottom } = e.block(0).getBoundingClientRect();
    await dragPointer(pointAt(e.block(0), 3), end, { x: end.x, y: bottom + 6 });
    await e.type("e");
    expect([e.stored(0).text, below()]).toEqual([[{ insert: "cape" }], before]);
  });

  test.each(contents)(
    "nor, with a triple click in an empty last line, %s above it",
    async (_name, above, containers) => {
      const blocks = [paragraph("_first", "first"), above, paragraph("_last", "")];
      const e = await openEditor({ blocks, comments: {}, meta: {}, ...containers } as DocData);
      const before = structuredClone(e.editor.data().blocks);
      const { x, y, height } = e.block(2).getBoundingClientRect();
      await clickOn({ x: x + 60, y: y + height / 2 }, "left", 3);
      await e.type("x");
      expect(e.editor.data().blocks).toEqual([...before.slice(0, 2), { ...before[2], text: [{ insert: "x" }] }]);
    },
  );

  test("when it begins below the line", async () => {
    const e = await openEditor(["above", "<embed:hr>"]);
    const { left, bottom } = e.block(0).getBoundingClientRect();
    await dragPointer({ x: left + 60, y: bottom + 6 }, pointAt(e.block(0), 2), pointAt(e.block(0), 1));
    expect(e.lines()).toEqual(["a«bove»", "<embed:hr>"]);
  });
});

test.each<[string, string, number, string[]]>([
  ["the word whose right half of the last letter it hits", "one two‸", -2, ["one «two»", "next"]],
  ["the last word of a line from just behind it", "one two‸", 8, ["one «two»", "next"]],
  ["the word before a line break", "one two‸⟦br⟧three", -2, ["one «two»⟦br⟧three", "next"]],
  ["nothing far behind a line", "one two‸", 60, ["one two‸", "next"]],
])("a double click selects %s", async (_name, line, distancePx, after) => {
  const e = await openEditor([line, "next"]);
  const point = pointAt(e.block(0), 7);
  await clickOn({ ...point, x: point.x + distancePx }, "left", 2);
  await e.settle();
  expect(e.lines()).toEqual(after);
});

async function openWithPlayer(content: (string | DocBlock)[], sound: string) {
  const onBuildResourceUrl = () => `data:audio/wav;base64,${sound}`;
  const e = await openEditor(content, { callbacks: { onBuildResourceUrl } });
  const player = e.block(1).querySelector("audio") as HTMLAudioElement;
  await expect.poll(() => player.readyState > 0 || player.error !== null).toBe(true);
  return { e, player };
}

test.each([
  { name: "which tells of no press", sound: SILENCE },
  { name: "also without its file", sound: "" },
])("a selection ends with a click on a sound's player, $name", async ({ sound }) => {
  const { e, player } = await openWithPlayer(["above", embedBlock("audio", { src: "a.wav" }), "below‸"], sound);
  await e.press("Control+a");
  await clickOn(player);
  await e.type("x");
  expect(e.texts()).toEqual(["abovex", "<embed:audio>", "below"]);
});

test("who writes down what a sound says has the keys after a click on its player", async () => {
  const { e, player } = await openWithPlayer(["above", embedBlock("audio", { src: "a.wav" }), "be‸low"], SILENCE);
  await clickOn(player);
  await e.type("x y");
  expect(e.texts()).toEqual(["above", "<embed:audio>", "bex ylow"]);
});

test("Shift+click above a caret at the start of a line takes the break between", async () => {
  const e = await openEditor(["ab", "‸cd"]);
  for (const type of ["mousePressed", "mouseReleased"])
    await sendPointerEvent(type, pointAt(e.block(0), 1), { button: "left", clickCount: 1, modifiers: 8 });
  await e.settle();
  expect(e.lines()).toEqual(["a«b", "»cd"]);
});

test.each<[string[], number[], [number, number]]>([
  [["ab", "c‸d"], [1], [0, 2]],
  [["a‸b", "cd"], [0], [1, 0]],
  [["a«b", "c»d"], [1], [0, 1]],
  [["a‸b", "cd"], [1], [0, 1]],
  [
    ["ab", "cd", "ef", "gh‸"],
    [0, 2, 3],
    [1, 2],
  ],
  [
    ["a‸b", "cd", "ef"],
    [0, 1],
    [2, 0],
  ],
])("in %j the caret gets out of the way when somebody else deletes blocks %j", async (lines, indexes, place) => {
  const e = await openEditor(lines);
  const [home, offset] = place;
  const blockId = e.block(home).id;
  const blocks = indexes.map((index) => e.block(index));
  remoteDeleteBlocks(e.editor.rootContainer(), blocks, { fixCaret: true });
  expect(e.editor.getCaretPos()).toMatchObject({ blockId, offset });
  expect(e.editor.undoState.canUndo()).toBe(false);
});
