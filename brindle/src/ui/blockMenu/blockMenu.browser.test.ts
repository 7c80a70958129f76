import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { clickOn, expectNoPopup, findShown, movePointer, pointAt, tapOn } from "../../../testing/pointer.ts";
import { createTableDoc, readCells, selectCells } from "../../../testing/tables.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { listen } from "../listen.ts";
import { getBlockCommands } from "./getBlockCommands.ts";

const HANDLE = ".block-menu-button:not(.editor-heading-expand-button)";
const FAR_AWAY = { x: 780, y: 620 };

const row = (text: string) => findShown(".menu-text", text);
const entry = (name: string) => findShown(`.toolbar-button[aria-label="${name}"]`);

async function insertBelow(name: string): Promise<void> {
  await clickOn(await row("Insert below"));
  await clickOn(await row(name));
}

async function openMenu(e: TestEditor, index: number): Promise<void> {
  await movePointer(e.block(index));
  await movePointer(await findShown(`[id="${e.block(index).id}"] ${HANDLE}`));
  await findShown(".editor-menu-container");
}

beforeEach(async () => {
  await page.viewport(820, 640);
  await movePointer(FAR_AWAY);
});

test.each([
  { find: entry, name: "Heading 2", before: "two", after: ["## two"] },
  { find: entry, name: "Heading 2", before: "## two", after: ["two"] },
  { find: entry, name: "Todo", before: "two", after: ["[ ] two"] },
  { find: entry, name: "To ordered list", before: "1. two", after: ["two"] },
  { find: entry, name: "Quote", before: "two", after: ["> two"] },
  { find: row, name: "Delete", before: "two", after: [] },
])("$name on '$before' acts on the handle's block, in one undo step", async ({ find, name, before, after }) => {
  const e = await openEditor(["o‸ne", before]);
  await openMenu(e, 1);
  await clickOn(await find(name));
  expect(e.texts()).toEqual(["one", ...after]);
  await expectNoPopup();
  await e.press("Control+z");
  expect(e.texts()).toEqual(["one", before]);
});

describe("who had scrolled away from the caret", () => {
  async function openFarFromCaret(): Promise<TestEditor> {
    const e = await openEditor(["o‸ne", ...Array.from({ length: 60 }, (_, index) => `L${index}`)]);
    e.block(40).scrollIntoView({ block: "center" });
    return e;
  }

  test.each([
    { name: "Quote", choose: async () => clickOn(await entry("Quote")) },
    { name: "Lock", choose: async () => clickOn(await row("Lock")) },
    { name: "Delete", choose: async () => clickOn(await row("Delete")) },
    { name: "Line", choose: () => insertBelow("Line") },
    {
      name: "Table",
      async choose() {
        await insertBelow("Table");
        await clickOn(await findShown("#table-creator-cell-1-1"));
      },
    },
  ])("has it at the block after an undo of $name", async ({ choose }) => {
    const e = await openFarFromCaret();
    await openMenu(e, 40);
    await choose();
    await e.press("Control+z");
    expect(e.lines()[40]).toBe("‸L39");
  });

  test("and writes in another field goes on there", async () => {
    const e = await openFarFromCaret();
    const field = document.body.appendChild(document.createElement("input"));
    onTestFinished(() => field.remove());
    field.focus({ preventScroll: true });
    await openMenu(e, 40);
    await clickOn(await entry("Quote"));
    expect(e.texts()[40]).toBe("> L39");
    expect(document.activeElement).toBe(field);
  });
});

test("the sub menu follows the pointer, and its entries insert below", async () => {
  const e = await openEditor(["o‸ne", "two"]);
  await openMenu(e, 0);
  await movePointer(await row("Insert below"));
  await row("Text");
  await movePointer(await row("Copy"));
  await expect.poll(() => document.querySelectorAll(".tippy-box").length).toBe(1);
  await clickOn(await row("Insert below"));
  await clickOn(await row("Text"));
  await e.type("x");
  expect(e.lines()).toEqual(["one", "x‸", "two"]);
  await expectNoPopup();

  await openMenu(e, 2);
  await movePointer(await row("Insert below"));
  await clickOn(await row("Link"));
  await findShown(".editor-link-text-input:focus");
  await e.type("go\na.org\n");
  expect(e.lines()).toEqual(["one", "x", "two", "[go](http://a.org)‸"]);
});

test.each<{ name: string; act: (e: TestEditor) => unknown }>([
  { name: "the pointer leaves", act: () => movePointer(FAR_AWAY) },
  { name: "there is a click outside", act: () => tapOn(FAR_AWAY) },
  { name: "its block goes", act: (e: TestEditor) => e.editor.deleteBlock(e.block(1), { localAction: true }) },
  { name: "the note turns read-only", act: (e: TestEditor) => e.editor.setReadOnly(true) },
])("the menu closes and the caret stays when $name", async ({ act }) => {
  const e = await openEditor(["o‸ne", "two"]);
  await openMenu(e, 1);
  await act(e);
  await expectNoPopup();
  expect(e.lines()[0]).toBe("o‸ne");
});

test("a key closes the menu with its sub menu; Escape does no more, a letter is typed", async () => {
  const e = await openEditor(["o‸ne", "two"]);
  const ofHost = vi.fn((event: KeyboardEvent) => event.key);
  onTestFinished(listen(window, "keydown", ofHost));
  for (const key of ["Escape", "x"]) {
    await openMenu(e, 1);
    await movePointer(await row("Insert below"));
    await row("Link");
    await e.press(key);
    await expectNoPopup();
  }
  expect(ofHost).not.toHaveReturnedWith("Escape");
  expect(e.lines()).toEqual(["ox‸ne", "two"]);
});

test("the context menu of a key has all keys until it closes, also in its sub menu", async () => {
  const onClick = vi.fn();
  const subItems = [
    { id: "", text: "One" },
    { id: "", text: "Two", onClick },
  ];
  const onGetBlockCommand = () => [{ id: "", text: "Mine", subItems }];
  const e = await openEditor(["a «b» c", "two"], { callbacks: { onGetBlockCommand } });
  await e.press("Shift+F10");
  await row("Mine");
  await e.press("ArrowUp", "x", "ArrowRight", "Enter");
  expect(onClick).toHaveBeenCalledOnce();
  await expectNoPopup();
  await e.press("Shift+F10", "ArrowDown", "Escape", "ArrowRight", "y");
  expect(e.lines()).toEqual(["a by‸ c", "two"]);
});

test("selected cells have the context menu of a key too, and stay selected after it", async () => {
  const e = await openEditor(createTableDoc(["a|b", "c|d"]));
  selectCells(e, 0, 0, 0, 1);
  await e.press("Shift+F10");
  await row("Copy");
  await e.press("Escape", "Delete");
  expect(readCells(e)).toEqual(["|", "c|d"]);
});

test("a note that is read has the context menu of a key too, and a press on a disabled entry leaves it the keys", async () => {
  const e = await openEditor(["o‸ne"]);
  e.editor.setReadOnly(true);
  e.editor.editorElement.tabIndex = -1;
  e.editor.editorElement.focus();
  await e.press("Shift+F10");
  await clickOn(await row("Copy"));
  await e.press("Escape");
  await expectNoPopup();
});

test("which entries a block gets", async () => {
  const lock = { userId: "bob", displayName: "Bob", locked: 1 };
  const blockMenuItems = [
    { id: "", text: "Z" },
    { id: "", text: "Y" },
    { id: "", text: "Early", order: 2 },
  ];
  const e = await openEditor(["", { id: "locked", type: "text", text: [{ insert: "x" }], lock }], { blockMenuItems });
  const texts = (index: number) =>
    getBlockCommands(e.block(index)).map(({ text, disabled }) => (disabled ? `(${text})` : text));
  expect(texts(0).join()).toMatch(/^Styles,,Common,Early,.*Link,.*Y,Z/);
  expect(texts(0)).not.toContain("Text");
  expect(texts(1)).toEqual(["Actions", "Copy", "(Cut)", "(Delete)", "(Locked by Bob)", "Comment", "-", "Insert below"]);
  expect(texts(0)).toContain("Web Page");
  const lite = await openEditor([""], { markdownOnly: true });
  expect(getBlockCommands(lite.block(0)).map(({ text }) => text)).not.toContain("Web Page");
});

test("the handle skips the title, and a click on it selects the block and leaves the menu open", async () => {
  const onBlockMenuButtonClick = vi.fn();
  const e = await openEditor(["# title", "two"], { titleInEditor: true, callbacks: { onBlockMenuButtonClick } });
  await movePointer(e.block(0));
  expect(document.querySelector(HANDLE)).toBeNull();
  await movePointer(e.block(1));
  await clickOn(await findShown(HANDLE));
  expect(e.editor.getEntireSelectedBlock()).toBe(e.block(1));
  expect(onBlockMenuButtonClick).toHaveBeenCalledOnce();
  await findShown(".editor-menu-container");
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(e.editor.blockMenuButton?.isShowMenu()).toBe(true);
});

test.each([
  {
    name: "the context menu",
    shown: ".editor-menu-container",
    open: (e: TestEditor) => clickOn(pointAt(e.block(0), 5), "right"),
  },
  {
    name: "a block selected whole",
    shown: `.${EDITOR_CLASS.ENTIRE_SELECTED}`,
    open: async (e: TestEditor) => e.editor.selectEntireBlock(e.block(0)),
  },
])(
  "$name outlasts a late report of its own caret move and a redraw of its text, and ends with the next move",
  async ({ shown, open }) => {
    const e = await openEditor(["one two", "three‸"]);
    await open(e);
    await findShown(shown);
    e.editor.updateBlockText(e.block(0), new RichTextDocument([{ insert: "zero one two" }]), { updateBlock: true });
    const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 5000);
    document.dispatchEvent(new Event("selectionchange"));
    clock.mockRestore();
    expect(Boolean(e.editor.contextMenu.isVisible?.() || e.editor.getEntireSelectedBlock())).toBe(true);
    e.editor.selectBlock(e.block(0), 1);
    await expect.poll(() => document.querySelector(shown)).toBeNull();
  },
);

test("the context menu at the window's foot opens above the pointer, with the line in view", async () => {
  const e = await openEditor(["one «two» three"]);
  const clientY = innerHeight - 50;
  e.block(0).dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, clientX: 100, clientY }));
  const menu = (await row("Cut")).closest(".tippy-box");
  await expect.poll(() => menu?.getBoundingClientRect().bottom).toBeLessThanOrEqual(clientY);
});

test("the context menu keeps the selection, and gives the keys back to the note", async () => {
  const onClick = vi.fn();
  const onGetBlockCommand = (...args: unknown[]) => (args[3] === "menu" ? [{ id: "", text: "Mine", onClick }] : []);
  const e = await openEditor(["one «two» three"], { callbacks: { onGetBlockCommand } });
  const closings = [() => e.press("Escape"), () => tapOn(FAR_AWAY), async () => clickOn(await row("Mine"))];
  for (const close of closings) {
    await clickOn(pointAt(e.block(0), 5), "right");
    await row("Cut");
    await close();
    await expect.poll(() => document.querySelector(".editor-menu-container")).toBeNull();
    expect(e.lines()).toEqual(["one «two» three"]);
  }
  expect(onClick).toHaveBeenCalledOnce();
  await e.type("x");
  expect(e.lines()).toEqual(["one x‸ three"]);
});
