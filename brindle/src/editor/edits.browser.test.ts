import { describe, expect, onTestFinished, test, vi } from "vitest";
import { clickAt } from "../../testing/input.ts";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import { createTableDoc, readCells } from "../../testing/tables.ts";
import { getBlockContent, getBlockToolsContainer } from "../blocks/blockElement.ts";
import type { InsertBlockOptions } from "../interface/editOptions.ts";
import type { TocEntry } from "./toc.ts";

const RULE = "<embed:hr>";

function insertRule({ editor }: TestEditor, index: number, options?: InsertBlockOptions): void {
  const data = editor.createBlockData("embed", { embedType: "hr", embedData: {} });
  editor.insertBlock(index < 0 ? null : editor.rootContainer(), index, "embed", data, options);
}

test.each([
  { name: "takes the place of an empty block", start: ["a", "‸", "b"], index: -2, end: ["a", RULE, "b"] },
  { name: "goes before a text whose start has the caret", start: ["‸a"], index: -2, end: [RULE, "a"] },
  { name: "goes after a text otherwise", start: ["a‸b", "c"], index: -2, end: ["ab", RULE, "c"] },
  { name: "splits the text on request", start: ["a‸b"], index: -2, breakText: true, end: ["a", RULE, "b"] },
  { name: "gets a line below it at the end", start: ["a"], index: -1, end: ["a", RULE, ""] },
  { name: "never replaces the title", start: ["# ‸", "a"], index: -2, titled: true, end: ["# ", RULE, "a"] },
  { name: "never precedes the title", start: ["# t", "a"], index: 0, titled: true, end: ["# t", RULE, "a"] },
])("a new block $name, in one undo step", async ({ start, index, breakText, titled, end }) => {
  const e = await openEditor(start, { titleInEditor: titled });
  const before = structuredClone(e.editor.data());
  insertRule(e, index, { breakText });
  expect(e.texts()).toEqual(end);
  e.editor.undo();
  expect(e.editor.data()).toEqual(before);
});

test("a new list item can be fitted to the list above", async () => {
  const e = await openEditor(["1. a‸"]);
  e.editor.insertTextBlock(null, -2, "b", { type: "list" }, { autoCorrectList: true });
  expect(e.stored(1)).toMatchObject({ ordered: true, level: 1, groupId: e.stored(0).groupId });
});

test("a full update removes the fields that it lacks, except the marker", async () => {
  const marker = { markerData: "<svg/>", markerWidth: 10, markerExpired: false };
  const e = await openEditor([{ id: "_marked01", type: "text", text: [], padding: 2, align: "right", ...marker }]);
  const { id, type, text } = e.editor.getBlockData(e.block(0));
  e.editor.updateBlockData(e.block(0), { id, type, text }, { updateBlock: true });
  expect(e.stored(0)).toStrictEqual({ id, type, text: [], ...marker });
  e.expectInStep();
});

test("moving keeps the caret, a folded heading's section and the title's place", async () => {
  const e = await openEditor(["# t", "a‸b", "## h", "c"], { titleInEditor: true });
  const move = (index: number, type: "up" | "down") => e.editor.moveBlock(e.block(index), { type });
  expect([move(0, "down"), move(1, "up"), move(3, "down"), move(1, "down")]).toEqual([false, false, false, true]);
  expect(e.lines()).toEqual(["# t", "## h", "a‸b", "c"]);
  e.editor.collapseHeadingBlock(e.block(1));
  expect(move(1, "down")).toBe(false);
  e.editor.insertTextBlock(null, -1, "i", { heading: 2 });
  move(4, "up");
  expect(e.texts()).toEqual(["# t", "## i", "## h", "ab", "c"]);
  move(2, "up");
  expect(e.texts()).toEqual(["# t", "## h", "ab", "c", "## i"]);
  expect(e.editor.getAllBlocks().map((block) => block.checkVisibility())).toEqual([true, true, false, false, true]);
});

test("new contents replace the title's text, and all other blocks", async () => {
  const e = await openEditor(["# old", "a", "b"], { titleInEditor: true });
  const blocks = ["new", "c"].map((insert, index) => ({ id: `_new${index}`, type: "text", text: [{ insert }] }));
  e.editor.replaceContainerData(e.editor.rootContainer(), blocks);
  expect(e.texts()).toEqual(["# new", "c"]);
  e.editor.undo();
  expect(e.texts()).toEqual(["# old", "a", "b"]);
});

test("a clone has no lock, and boxes of its own", async () => {
  const e = await openEditor(["a⟦br⟧b‸"]);
  e.editor.lockBlock(e.block(0));
  e.editor.cloneBlock(e.block(0), { type: "below", focusToNewBlock: true });
  expect(e.lines()).toEqual(["a⟦br⟧b", "a⟦br⟧b‸"]);
  expect(e.stored(1).lock).toBeUndefined();
  expect(e.stored(1).text?.[1]?.attributes?.id).not.toBe(e.stored(0).text?.[1]?.attributes?.id);
});

test("another user's lock holds until the password is given, and again after a reload", async () => {
  const ann = await openEditor(["a"]);
  ann.editor.lockBlock(ann.block(0));
  ann.editor.setBlockLockPassword(ann.block(0), "tide");
  expect(ann.stored(0).lock?.password).toBe("07dea0b517c07b9b7e03f4ba41080a3e");

  const bob = await openEditor(ann.editor.data(), {}, { userId: "bob" });
  const { editor } = bob;
  expect(() => editor.insertBlockText(bob.block(0), 0, "x")).toThrow("Access Denied");
  expect(() => editor.unlockBlock(bob.block(0))).toThrow("Access Denied");
  expect(() => editor.unlockBlockByPassword(bob.block(0), "wrong")).toThrow("Access Denied");
  expect(editor.executeBlockCommand("toQuoted", bob.block(0))).toEqual([]);
  editor.unlockBlockByPassword(bob.block(0), "tide");
  editor.insertBlockText(bob.block(0), -1, "b\r\nc\nd");
  expect(bob.texts()).toEqual(["ab c d"]);
  await editor.reload();
  expect(editor.isBlockWritable(bob.block(0))).toBe(false);
});

test("a saved selection moves with the text that is typed before it", async () => {
  const e = await openEditor(["a«b", "c»d"]);
  const state = e.editor.saveSelectionState();
  e.editor.insertBlockText(e.block(0), 0, "12");
  await e.select(1, 2);
  expect(e.editor.restoreSelectionState(state)).toBe(true);
  expect(e.lines()).toEqual(["12a«b", "c»d"]);
  e.editor.deleteBlock(e.block(1), {});
  expect(e.editor.restoreSelectionState(state)).toBe(false);
});

test("the outline nests by level under the title and leaves out empty headings", async () => {
  const onUpdateToc = vi.fn<(editor: unknown, toc: TocEntry[]) => void>();
  const lines = ["# T", "### a", "# b", "### c", "text", "## ", "1. ## d"];
  const e = await openEditor(lines, { titleInEditor: true, callbacks: { onUpdateToc } });
  const print = (entries: TocEntry[] = []): string =>
    entries.map(({ text, children }) => text + (children.length > 0 ? `(${print(children)})` : "")).join(" ");
  expect(print(onUpdateToc.mock.lastCall?.[1])).toBe("T(a b(c d))");
  expect(e.editor.getBlockTocInfo(e.block(4))).toEqual({
    prevHeadingBlockId: e.block(3).id,
    nextHeadingBlockId: e.block(5).id,
  });
});

describe("events", () => {
  test("the host can take a key", async () => {
    const e = await openEditor(["a‸b"], { callbacks: { onKeyDown: (_, event) => event.key === "Enter" } });
    await e.press("Enter", "c");
    expect(e.lines()).toEqual(["ac‸b"]);
  });

  test("a key that meets a caret behind a block's buttons is written into its text", async () => {
    const e = await openEditor(["one‸", "two"]);
    getBlockToolsContainer(e.block(1), true);
    // As after Ctrl+End, until the browser reports where the caret is.
    const behind = e.block(1).appendChild(document.createTextNode("\u00a0"));
    const misplace = () => document.getSelection()?.collapse(behind, 1);
    window.addEventListener("keydown", misplace, { capture: true, once: true });
    await e.type("!");
    expect(e.texts()).toEqual(["one", "two!"]);
  });

  test("a key that meets a caret behind a table is written into the last cell", async () => {
    const e = await openEditor(createTableDoc(["a|b"]));
    await e.select(0, 0);
    const misplace = () => document.getSelection()?.collapse(getBlockContent(e.block(1)), 1);
    window.addEventListener("keydown", misplace, { capture: true, once: true });
    await e.type("!?");
    expect(readCells(e)).toEqual(["a|b!?"]);
  });

  test("at maxLength no key adds to the text, but all others work", async () => {
    const e = await openEditor(["a", "b‸"], { maxLength: 3 });
    await e.type("cd\n");
    await e.press("Backspace", "e");
    expect(e.lines()).toEqual(["a", "be‸"]);
    await e.press("ArrowLeft", "Shift+ArrowLeft", "f", "g");
    expect(e.lines()).toEqual(["a", "f‸e"]);
    await e.press("Delete", "Control+z", "Control+a", "Control+x");
    expect(e.texts()).toEqual([""]);
  });

  test.each([
    { address: "https://example.com/", opened: 1 },
    { address: "javascript:alert`1`", opened: 0 },
    { address: "file:///etc/passwd", opened: 0 },
  ])("a click on a link to $address opens $opened windows", async ({ address, opened }) => {
    const open = vi.spyOn(window, "open").mockReturnValue(null);
    onTestFinished(() => open.mockRestore());
    const e = await openEditor([`[link](${address})`]);
    const { x, y, height } = (e.block(0).querySelector(".link") as HTMLElement).getBoundingClientRect();
    await clickAt(x + 5, y + height / 2);
    expect(e.editor.hasFocus()).toBe(true);
    expect(open).toHaveBeenCalledTimes(opened);
  });

  test("cut and paste go through the document", async () => {
    const e = await openEditor(["a«b", "c»d"]);
    const clipboardData = new DataTransfer();
    const send = (type: string) =>
      e.block(0).dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
    send("cut");
    expect(e.lines()).toEqual(["a‸d"]);
    send("paste");
    await expect.poll(() => e.lines()).toEqual(["ab", "c‸d"]);
    e.editor.undo();
    expect(e.texts()).toEqual(["ad"]);
  });
});
