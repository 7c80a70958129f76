import { beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { clickOn, dragPointer, expectNoPopup, findShown, movePointer, pointAt } from "../../../testing/pointer.ts";
import { getTextElement } from "../../blocks/blockKinds.ts";

const COLOR_BUTTON = ".toolbar-button[class*=color-]";
const MORE_BUTTON = ".toolbar-button.no-click";

const button = (name: string) => findShown(`.toolbar-button[aria-label="${name}"]`);
const attributes = (e: TestEditor) => e.stored(0).text?.[1]?.attributes;

async function selectWord(e: TestEditor): Promise<void> {
  await dragPointer(pointAt(e.block(0), 4), pointAt(e.block(0), 7));
  await button("Bold");
}

beforeEach(async () => {
  localStorage.clear();
  await page.viewport(820, 640);
});

test.each([
  ["Bold", "one «**two**» three"],
  ["Italic", "one «__two__» three"],
  ["Underline", "one «++two++» three"],
  ["Strikethrough", "one «~~two~~» three"],
  ["Inline code", "one «`two`» three"],
  ["To unordered list", "- one «two» three"],
  ["To ordered list", "1. one «two» three"],
  ["Todo", "[ ] one «two» three"],
])("%s keeps the selection, shows its state and is one undo step", async (name, after) => {
  const e = await openEditor(["one two three"]);
  await selectWord(e);
  await clickOn(await button(name));
  expect(e.lines()).toEqual([after]);
  await findShown(`.toolbar-button.active[aria-label="${name}"]`);
  await e.press("Control+z");
  expect(e.texts()).toEqual(["one two three"]);
});

test("a pressed list button makes a paragraph again, and the drop-down's commands run", async () => {
  const e = await openEditor(["- one two three"]);
  await selectWord(e);
  await clickOn(await button("To unordered list"));
  expect(e.lines()).toEqual(["one «two» three"]);
  await movePointer(await findShown(MORE_BUTTON));
  await clickOn(await button("Superscript"));
  expect(attributes(e)).toEqual({ "style-super": true });
  await findShown('.active[aria-label="Superscript"]');
  await clickOn(await button("Align Center"));
  expect(e.stored(0).align).toBe("center");
  await e.press("ArrowRight");
  await expectNoPopup();
});

test.each(["Delete", "Backspace", "Control+x"])("goes when %s empties the line", async (key) => {
  const e = await openEditor(["one", "two"]);
  await dragPointer(pointAt(e.block(1), 0), pointAt(e.block(1), 3));
  await button("Bold");
  await e.press(key);
  expect(e.lines()).toEqual(["one", "‸"]);
  await expectNoPopup();
});

test("the palette applies and remembers, the button repeats, and Clear takes two undo steps", async () => {
  const e = await openEditor(["one two three"]);
  await selectWord(e);
  await movePointer(await findShown(`${COLOR_BUTTON}.style-bg-color-2`));
  await clickOn(await findShown('[data-color="style-color-4"]'));
  expect(localStorage.getItem("ann_font_color")).toBe('{"color":"style-color-4"}');
  await clickOn(await findShown('[data-color="style-bg-color-9"]'));
  const both = { "style-color-4": true, "style-bg-color-9": true };
  expect(attributes(e)).toEqual(both);

  await clickOn(await findShown(".editor-color-palette-clear"));
  expect(e.stored(0).text).toEqual([{ insert: "one two three" }]);
  await e.press("Control+z");
  expect(attributes(e)).toEqual({ "style-bg-color-9": true });
  await e.press("Control+z", "Control+z", "Control+z");
  expect(e.stored(0).text).toEqual([{ insert: "one two three" }]);

  await e.press("End");
  await expectNoPopup();
  await selectWord(e);
  await clickOn(await findShown(`${COLOR_BUTTON}.style-color-4.style-bg-color-9`));
  expect(attributes(e)).toEqual(both);
  await e.press("Control+z");
  expect(e.stored(0).text).toEqual([{ insert: "one two three" }]);
});

test.each([
  { name: "for a reader", options: { readonly: true }, to: [0, 3] },
  { name: "in the title", options: { titleInEditor: true }, to: [0, 3] },
  { name: "over a bare line break", options: {}, from: 7, to: [1, 0] },
])("there is none $name", async ({ options, from = 0, to: [index = 0, offset = 0] }) => {
  const e = await openEditor(["one two", "three"], options);
  await dragPointer(pointAt(e.block(0), from), pointAt(e.block(index), offset));
  expect(e.editor.getSelectionDetail().collapsed).toBe(false);
  expect(e.editor.textToolbar.isVisible()).toBe(false);
});

test("it leaves with its block, and with the selection when that goes to another editor", async () => {
  const [first, second] = [await openEditor(["one two three", "rest"]), await openEditor(["one two three"])];
  first.editor.editorElement.style.height = "250px";
  await selectWord(first);
  await selectWord(second);
  await expect.poll(() => document.querySelectorAll(".tippy-box").length).toBe(1);
  await clickOn(await button("Bold"));
  expect([first.texts()[0], second.texts()[0]]).toEqual(["one two three", "one **two** three"]);
  second.block(0).remove();
  await expectNoPopup();
});

test("it stays in the window over a selection that begins far above", async () => {
  const e = await openEditor(Array.from({ length: 60 }, () => "one two three"));
  e.editor.editorElement.scrollTop = 10_000;
  await e.select(0, 0, 59, 3);
  e.editor.updateTextToolbar(true);
  const { top, bottom } = (await button("Bold")).getBoundingClientRect();
  expect(top >= 0 && bottom <= innerHeight).toBe(true);
});

test("a selection that reaches out of the text is repaired before the toolbar reads it", async () => {
  const e = await openEditor(["first", "second", "o‸ne"]);
  const text = getTextElement(e.block(2));
  const isInText = () => text.contains(getSelection()?.getRangeAt(0).commonAncestorContainer ?? null);
  getSelection()?.setBaseAndExtent(e.block(2), 0, text, 1);
  e.editor.fixSelection();
  expect(isInText()).toBe(false);
  e.editor.updateTextToolbar(true);
  expect(isInText()).toBe(true);
  await button("Bold");
});

test("Link is disabled once the keys take the selection into a second block", async () => {
  const e = await openEditor(["one two three", "four five six"]);
  await selectWord(e);
  await e.press("Shift+ArrowDown");
  await findShown('.disabled[aria-label="Link"]');
});

test("tooltips and labels are text, never markup", async () => {
  const text = "<img src=x>";
  const items = [
    { id: "", text, icon: "<svg></svg>", showIconAndText: true },
    { id: "", text, icon: "<svg></svg>", className: "hinted" },
  ];
  const onGetBlockCommand = (...args: unknown[]) => (args[3] === "hover" ? items : []);
  const e = await openEditor(["one two three"], { callbacks: { onGetBlockCommand } });
  await selectWord(e);
  await findShown(".editor-button-text", text);
  await movePointer(await findShown(".hinted"));
  await findShown("[data-theme=editor-tooltip] .tippy-content", text);
  await e.press("ArrowRight");
  await expectNoPopup();
});

test("a block has its fixed buttons while the pointer or the caret is on it", async () => {
  const onGetBlockCommand = (...args: unknown[]) => (args[3] === "fixed" ? [{ id: "", text: "Mine" }] : []);
  const e = await openEditor(["o‸ne", "two", "three"], { callbacks: { onGetBlockCommand } });
  const equipped = () => [0, 1, 2].filter((index) => e.block(index).querySelector(".block-tools-button-container"));
  await movePointer(e.block(1));
  await movePointer(e.block(2));
  expect(equipped()).toEqual([0, 2]);
});
