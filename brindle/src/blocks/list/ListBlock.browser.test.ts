import { describe, expect, test, vi } from "vitest";
import { clickAt } from "../../../testing/input.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { dragPointer, sendPointerEvent } from "../../../testing/pointer.ts";
import { getCheckboxRect } from "./listMarker.ts";

describe("keys in a list", () => {
  test.each<[string, string[], string[], string[]]>([
    ["Enter splits an item", ["1. a‸b", "2. c"], ["Enter"], ["1. a", "2. ‸b", "3. c"]],
    ["Enter at the start opens an item above", ["3. ‸a", "4. b"], ["Enter"], ["3. ", "4. ‸a", "5. b"]],
    ["Enter replaces a selection", ["- a«b»c"], ["Enter"], ["- a", "- ‸c"]],
    ["Enter after a done item opens an undone one", ["[x] a‸"], ["Enter"], ["[x] a", "[ ] ‸"]],
    ["Enter on an empty item ends the list", ["1. a", "2. ‸", "3. b"], ["Enter"], ["1. a", "‸", "2. b"]],
    ["Enter on an empty nested item outdents", ["1. a", "  1. ‸", "2. b"], ["Enter"], ["1. a", "2. ‸", "3. b"]],
    ["Tab nests", ["1. a", "2. b‸", "3. c"], ["Tab"], ["1. a", "  1. b‸", "2. c"]],
    ["Tab nests a selection", ["1. a", "2. «b", "3. c»", "4. d"], ["Tab"], ["1. a", "  1. «b", "  2. c»", "2. d"]],
    [
      "Shift+Tab lifts a selection",
      ["1. a", "  1. «b", "  2. c»", "  3. d"],
      ["Shift+Tab"],
      ["1. a", "2. «b", "3. c»", "  1. d"],
    ],
    ["a list shortcut leaves the caret where it is", ["a‸b"], ["Control+Shift+u"], ["1. a‸b"]],
    ["the one for to-dos does, too", ["a‸b", "- c"], ["Control+Alt+t"], ["[ ] a‸b", "- c"]],
    ["a quotation's key may be pressed as it is listed", ["a‸"], ["Control+Alt+Shift+>"], ["> a‸"]],
    ["and so does ending the list with it", ["- a«b", "- c»d"], ["Control+Shift+l"], ["a«b", "c»d"]],
    ["which it does only when all are items", ["a«b", "- c»d"], ["Control+Shift+l"], ["- a«b", "- c»d"]],
    ["Shift+Tab at the top makes a paragraph", ["1. a‸", "2. b"], ["Shift+Tab"], ["a‸", "1. b"]],
    ["Shift+Tab leaves a top to-do alone", ["[ ] a‸"], ["Shift+Tab"], ["[ ] a‸"]],
    ["two Backspaces make a paragraph", ["1. a", "2. ‸b", "3. c"], ["Backspace", "Backspace"], ["1. a", "‸b", "2. c"]],
    ["one Backspace does for a to-do", ["[x] ‸a"], ["Backspace"], ["‸a"]],
    ["deleting items closes the numbers up", ["1. a«", "2. b", "3. c»", "4. d"], ["Delete"], ["1. a‸", "2. d"]],
  ])("%s", async (_name, before, keys, after) => {
    const e = await openEditor(before);
    const original = e.texts();
    await e.press(...keys);
    expect(e.lines()).toEqual(after);

    const changed = e.texts();
    await e.press(...keys.map(() => "Control+z"));
    expect(e.texts()).toEqual(original);
    await e.press(...keys.map(() => "Control+y"));
    expect(e.texts()).toEqual(changed);
  });

  test("Backspace hides a number, and Enter after that paragraph takes the numbering up again", async () => {
    const e = await openEditor(["- top", "  1. a", "  2. ‸b", "  3. c"]);
    await e.press("Backspace");
    expect([e.stored(2).textOnly, e.stored(3).start]).toEqual([true, 2]);
    await e.press("End", "Enter");
    expect(e.lines().slice(3)).toEqual(["  2. ‸", "  3. c"]);
  });
});

test("a to-do's buttons go and come with the read-only switch", async () => {
  const e = await openEditor(["[ ] a‸"]);
  const hasButtons = () => e.block(0).querySelector(".block-tools-button-container") !== null;
  await expect.poll(hasButtons).toBe(true);
  e.editor.setReadOnly(true);
  expect(hasButtons()).toBe(false);
  e.editor.setReadOnly(false);
  expect(hasButtons()).toBe(true);
});

test("deleting the first item hands its number on", async () => {
  const e = await openEditor(["3. a", "4. b", "5. c"]);
  e.editor.deleteBlock(e.block(0), { localAction: true });
  expect(e.texts()).toEqual(["3. b", "4. c"]);
});

test("an item is deleted with its children, or they find a new parent", async () => {
  const e = await openEditor(["1. a", "  1. b", "2. c", "  1. d", "3. e"]);
  e.editor.deleteBlock(e.block(2), { localAction: true });
  expect(e.texts()).toEqual(["1. a", "  1. b", "  2. d", "2. e"]);
  e.editor.deleteBlock(e.block(0), { localAction: true, withChildren: true });
  expect(e.texts()).toEqual(["1. e"]);
});

test.each([
  ["whoever writes elsewhere writes on there", "notes‸", ["notes!‸", "[x] buy milk"]],
  ["what is selected isn't written over", "«notes»", ["notes", "[x] !‸buy milk"]],
])("ticking a box: %s", async (_name, line, lines) => {
  const e = await openEditor([line, "[ ] buy milk"]);
  const box = getCheckboxRect(e.block(1));
  await clickAt(box.x + box.width / 2, box.y + box.height / 2);
  await e.type("!");
  expect(e.lines()).toEqual(lines);
});

test("a drag that begins on a box selects, also for who writes elsewhere", async () => {
  const e = await openEditor(["notes‸", "[ ] buy milk", "[ ] pay rent"]);
  const { x, y } = getCheckboxRect(e.block(1));
  await dragPointer({ x: x + 5, y: y + 5 }, { x: x + 7, y: y + 7 }, e.block(2));
  expect(getSelection()?.toString()).toMatch(/^buy milk\s/);
  expect(e.texts()).toEqual(["notes", "[ ] buy milk", "[ ] pay rent"]);
});

test("a press on a box with Shift selects up to its item", async () => {
  const e = await openEditor(["notes‸", "more", "[ ] buy milk"]);
  const { x, y } = getCheckboxRect(e.block(2));
  const press = { button: "left", clickCount: 1, modifiers: 8 };
  for (const type of ["mousePressed", "mouseReleased"]) await sendPointerEvent(type, { x: x + 5, y: y + 5 }, press);
  expect(getSelection()?.toString()).toContain("more");
});

test("a click on the box ticks it and tells the host; one on the text, or by a reader, does not", async () => {
  const onCheckboxChanged = vi.fn();
  const e = await openEditor(["[ ] # buy milk"], { callbacks: { onCheckboxChanged } });
  const clickBox = (dx: number) => {
    const box = getCheckboxRect(e.block(0));
    return clickAt(box.x + box.width / 2 + dx, box.y + box.height / 2);
  };
  await clickBox(80);
  expect(e.stored(0).checkbox).toBe("unchecked");
  await clickBox(0);
  expect(e.stored(0).checkbox).toBe("checked");
  expect(onCheckboxChanged.mock.calls.map((call) => call.slice(1, 3))).toEqual([
    ["buy milk", expect.objectContaining({ checkbox: "checked" })],
  ]);
  e.editor.setReadOnly(true);
  await clickBox(0);
  expect(e.texts()).toEqual(["[x] # buy milk"]);
});
