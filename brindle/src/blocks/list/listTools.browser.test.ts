import { beforeEach, describe, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { parseLines } from "../../../testing/notation.ts";
import { paste } from "../../../testing/clipboard.ts";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { clickOn, dragPointer, expectNoPopup, findShown, movePointer } from "../../../testing/pointer.ts";
import { cellAt, createTableDoc } from "../../../testing/tables.ts";
import { getBulletRect } from "./listMarker.ts";

beforeEach(async () => {
  await page.viewport(820, 800);
  await movePointer({ x: 810, y: 790 });
});

async function pointAtNumber(e: TestEditor, index: number): Promise<void> {
  const { x, y, width, height } = getBulletRect(e.block(index));
  await movePointer({ x: x + width / 2, y: y + height / 2 });
}

async function clickNumber(e: TestEditor, index: number): Promise<void> {
  await pointAtNumber(e, index);
  await clickOn(await findShown(".list-bullet-mask"));
}

async function clickButton(e: TestEditor, index: number, selector: string): Promise<void> {
  await movePointer(e.block(index));
  await clickOn(await findShown(`[id="${e.block(index).id}"] ${selector}`));
}

test("all items begin in one line, and the first digit of a long number belongs to it, too", async () => {
  const e = await openEditor(["9. a", "10. b", "100. c"]);
  const numbers = [0, 1, 2].map((index) => getBulletRect(e.block(index)));
  expect(new Set(numbers.map(({ right }) => right)).size).toBe(1);
  const [short = 0, longer = 0, longest = 0] = numbers.map(({ width }) => width);
  expect([longer > short, longest > longer]).toEqual([true, true]);
});

test("a long number stays in its table cell", async () => {
  const doc = createTableDoc(["a|b"]);
  const [cell = ""] = doc.blocks[1]?.children ?? [];
  doc[cell] = parseLines(["123456. c"]).map(({ block }) => block);
  const e = await openEditor(doc);
  const [item] = cellAt(e, 0, 0).querySelectorAll<HTMLElement>(".list-block");
  expect(getBulletRect(item ?? expect.unreachable()).left).toBeGreaterThan(
    cellAt(e, 0, 0).getBoundingClientRect().left,
  );
});

describe("the numbering menu", () => {
  test("starts a new list, and continues the old one", async () => {
    const e = await openEditor(["1. a", "2. b", "3. c"]);
    await clickNumber(e, 1);
    await clickOn(await findShown(".menu-text", "Start a new list"));
    await expectNoPopup();
    expect(e.lines()).toEqual(["1. a", "1. ‸b", "2. c"]);
    await clickNumber(e, 1);
    await clickOn(await findShown(".menu-text", "Continue numbering"));
    await e.type("x");
    expect(e.lines()).toEqual(["1. a", "2. x‸b", "3. c"]);
  });

  test("is at the right in Arabic and Hebrew", async () => {
    const e = await openEditor(["1. a", "2. ב"]);
    const [left, right] = [0, 1].map((index) => getBulletRect(e.block(index)).x);
    expect(right).toBeGreaterThan(Number(left) + 500);
    await clickNumber(e, 1);
    await findShown(".menu-text", "Start a new list");
  });

  test.each([
    { typed: "7", end: "Enter", after: ["1. a", "7. ‸b", "8. c"] },
    { typed: "7", end: "OK", after: ["1. a", "7. ‸b", "8. c"] },
    { typed: "0", end: "OK", after: ["1. a", "2. ‸b", "3. c"] },
    { typed: "7", end: "Escape", after: ["1. a", "2. ‸b", "3. c"] },
  ])("takes the value $typed and $end", async ({ typed, end, after }) => {
    const e = await openEditor(["1. a", "2. b", "3. c"]);
    await clickNumber(e, 1);
    await clickOn(await findShown(".menu-text", "Set numbering value"));
    await findShown(".editor-popover-input:focus");
    await e.type(typed);
    await (end === "OK" ? clickOn(await findShown(".editor-popover-button")) : e.press(end));
    await movePointer({ x: 810, y: 790 });
    await expectNoPopup();
    expect(e.lines()).toEqual(after);
    expect(document.querySelector(".list-bullet-mask")).toBeNull();
  });

  test("is left to a host that wants the click", async () => {
    const onClickListNumber = vi.fn();
    const e = await openEditor(["1. a"], { callbacks: { onClickListNumber } });
    await clickNumber(e, 0);
    const status = { continueList: false, restartList: false, changeListStart: true };
    expect(onClickListNumber.mock.lastCall?.[2]).toMatchObject({ status });
    expect(document.querySelector(".menu-text")).toBeNull();
  });

  test.each([{ disableListBulletClick: true }, { readonly: true }])("is not offered with %o", async (options) => {
    const e = await openEditor(["1. a"], options);
    await pointAtNumber(e, 0);
    await findShown(".list-hover");
    expect(document.querySelector(".list-bullet-mask")).toBeNull();
  });
});

test("an item tells its place in its list and level, which follow a change", async () => {
  const e = await openEditor(["- a", "  - b", "- c", "- d‸"]);
  const places = () =>
    [...e.editor.rootContainer().querySelectorAll("li")].map((item) =>
      [item.ariaPosInSet, item.ariaSetSize, item.ariaLevel].join(),
    );
  await expect.poll(places).toEqual(["1,3,1", "1,1,2", "2,3,1", "3,3,1"]);
  e.editor.deleteBlock(e.block(3), { localAction: true });
  await expect.poll(places).toEqual(["1,2,1", "1,1,2", "2,2,1"]);
});

describe("a to-do item", () => {
  const statesOf = (e: TestEditor) =>
    [...e.editor.rootContainer().querySelectorAll('[role="checkbox"]')].map((control) => control.ariaChecked);

  test("tells its state, and is ticked through what tells it", async () => {
    const e = await openEditor(["[ ] a", "[x] b", "- c"]);
    expect(statesOf(e)).toEqual(["false", "true"]);
    document.querySelector<HTMLElement>('[role="checkbox"]')?.click();
    expect([statesOf(e), e.texts()]).toEqual([
      ["true", "true"],
      ["[x] a", "[x] b", "- c"],
    ]);
    e.editor.undo();
    expect(statesOf(e)).toEqual(["false", "true"]);
  });

  test("is ticked by a key, together with the others that are selected", async () => {
    const e = await openEditor(["[ ] «a", "[x] b", "c»"]);
    await e.press("Alt+Enter");
    expect(e.texts()).toEqual(["[x] a", "[x] b", "c"]);
    await e.press("Alt+Enter");
    expect(e.texts()).toEqual(["[ ] a", "[ ] b", "c"]);
    await e.select(2, 1);
    await e.press("Alt+Enter");
    expect([statesOf(e), e.lines()]).toEqual([
      ["false", "false"],
      ["[ ] a", "[ ] b", "c‸"],
    ]);
  });
});

test("the buttons of a to-do item mention somebody and set a date", async () => {
  const onAddMention = vi.fn();
  const e = await openEditor(["‸above", "[ ] task"], { callbacks: { onAddMention } });
  await clickButton(e, 1, ".editor-add-mention-button");
  expect(onAddMention.mock.lastCall?.[2]).toMatchObject({ startBlock: e.block(1), startOffset: 4 });
  await clickButton(e, 1, ".editor-add-reminder-button");
  await expect.poll(() => e.editor.autoSuggest.isVisible()).toBe(true);
});

test("the buttons of a to-do item stand in one row, also in large text", async () => {
  const e = await openEditor(["[ ] task"], { callbacks: { onAddMention: vi.fn() } });
  e.editor.rootElement.style.setProperty("--editor-font-size", "24px");
  await movePointer(e.block(0));
  await findShown(".editor-add-mention-button");
  const icons = e.block(0).querySelectorAll(":is(.editor-add-mention-button, .editor-add-reminder-button) svg");
  const [mention, date] = Array.from(icons, (icon) => icon.getBoundingClientRect().top);
  expect(mention).toBe(date);
});

test("an item that somebody else has locked has no buttons", async () => {
  const blocks = parseLines(["[ ] task", "- item", "- free"]).map(({ block }) => block);
  for (const block of blocks.slice(0, 2)) block.lock = { userId: "bob", displayName: "Bob", locked: 1 };
  const e = await openEditor(blocks);
  const hasButtons: boolean[] = [];
  for (const index of blocks.keys()) {
    await movePointer(e.block(index));
    await expect.poll(() => e.block(index).classList.contains("hover")).toBe(true);
    hasButtons.push(e.block(index).querySelector(".block-tools-button-container") !== null);
  }
  expect(hasButtons).toEqual([false, false, true]);
});

describe("the mind map", () => {
  const labels = () => Array.from(document.querySelectorAll(".editor-mindmap-node"), (node) => node.textContent);
  const hidden = () => Array.from(document.querySelectorAll(".editor-hidden"), (block) => block.textContent);

  function openMapped(lines: string[]): Promise<TestEditor> {
    const blocks = parseLines(lines).map(({ block }) => block);
    Object.assign(blocks.find(({ type }) => type === "list") ?? {}, { viewAsMindmap: true });
    return openEditor(blocks);
  }

  test("shows the whole run of the item, takes no keys, and closes", async () => {
    const lines = ["above", "- a", "  - <img src=x>", "- c", "below", "- other"];
    const e = await openEditor(lines);
    const texts = e.texts();
    await clickButton(e, 3, ".view-as-mindmap");
    expect(labels()).toEqual(["root", "a", "<img src=x>", "c"]);
    expect(hidden()).toEqual(["<img src=x>", "c"]);
    expect([e.stored(1).viewAsMindmap, e.stored(3).viewAsMindmap]).toEqual([true, undefined]);
    await e.press("x", "Enter", "Backspace", "Delete", "Tab", "ArrowDown");
    await e.select(1, 0);
    await paste(e, { "text/plain": "unseen" });
    await e.select(4, 0);
    await e.press("Backspace");
    await e.select(0, -1);
    await e.press("Delete");
    expect(e.texts()).toEqual(texts);

    // The view has followed the caret below the map, and follows it back only right after a key.
    e.editor.editorElement.scrollTop = 0;
    await clickOn(await findShown(".editor-mindmap-close-button"));
    expect([labels(), hidden(), e.stored(1).viewAsMindmap]).toEqual([[], [], false]);
    await e.press("Control+z");
    expect(labels()).not.toEqual([]);
    await e.press("Control+y");
    expect([labels(), hidden()]).toEqual([[], []]);
    await expect.poll(() => document.querySelector(".to-mindmap-highlight")).toBeNull();
  });

  test("comes into view, being much higher than its list", async () => {
    const e = await openEditor([...Array.from({ length: 60 }, () => "above"), "- a"]);
    e.block(60).scrollIntoView({ block: "end" });
    await clickButton(e, 60, ".view-as-mindmap");
    const { top, bottom } = (await findShown(".editor-mindmap-svg")).getBoundingClientRect();
    expect([top >= 0, bottom <= innerHeight]).toEqual([true, true]);
  });

  test("is where a jump to one of its items leads", async () => {
    const e = await openMapped([...Array.from({ length: 60 }, () => "above"), "- a", "  - b"]);
    expect(e.editor.animateScrollToBlock(e.block(61))).toBe(e.block(60));
    await expect.poll(() => Math.abs(e.block(60).getBoundingClientRect().top - innerHeight / 2)).toBeLessThan(50);
  });

  test("takes nothing from an input method or an emoji picker", async () => {
    const e = await openMapped(["above", "- a", "  - b"]);
    await expect.poll(hidden).toEqual(["b"]);
    await e.select(1, 0);
    await e.compose([], "☺");
    await e.compose(["ni"], "你");
    e.editor.insertBlockText(e.block(2), 1, "!");
    await expect.poll(() => [labels(), hidden()]).toEqual([["a", "b!"], ["b!"]]);
    expect(e.stored(1).text).toEqual([{ insert: "a" }]);
  });

  test("is passed by the arrow keys", async () => {
    const e = await openMapped(["above", "- a", "  - b", "below"]);
    await e.select(0, 0);
    await e.press("ArrowDown", "ArrowDown");
    expect(e.editor.getSelectionDetail().startBlock).toBe(e.block(3));
    await e.press("ArrowUp", "ArrowUp");
    expect(e.editor.getSelectionDetail().startBlock).toBe(e.block(0));
  });

  test("opens with the note, is dragged, and fits again", async () => {
    await openMapped(["- a", "  - b"]);
    const label = () => document.querySelector(".editor-mindmap-node")?.getBoundingClientRect().x ?? 0;
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    expect(labels()).toEqual(["a", "b"]);
    const fitted = label();
    await dragPointer({ x: 300, y: 100 }, { x: 320, y: 100 }, { x: 400, y: 100 });
    expect(label()).toBeGreaterThan(fitted + 50);
    await clickOn(await findShown(".editor-mindmap-fit-button"));
    expect(label()).toBeCloseTo(fitted);
  });

  test("goes full screen, and leaves it on closing", async () => {
    await openMapped(["- a"]);
    await clickOn(await findShown(".editor-mindmap-fullscreen-button"));
    await findShown('.editor-fullscreen [aria-label="Exit fullscreen"]');
    (await findShown(".editor-mindmap-close-button")).click();
    await expect.poll(() => document.fullscreenElement).toBeNull();
  });

  test("follows its run, and leaves nothing hidden when the first item goes", async () => {
    const e = await openMapped(["above", "- a", "  - b", "  - c"]);
    e.editor.insertTextBlock(e.editor.rootContainer(), 3, "between");
    await expect.poll(labels).toEqual(["a", "b"]);
    expect(hidden()).toEqual(["b"]);
    e.editor.executeBlockCommand("toUnorderedList", e.block(0));
    await expect.poll(labels).toEqual(["root", "above", "a", "b"]);
    e.editor.deleteBlock(e.block(0), { localAction: true });
    await expect.poll(hidden).toEqual([]);
    expect(labels()).toEqual([]);
  });
});
