import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { pressKey } from "../../../testing/input.ts";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { clickOn, expectNoPopup, findShown, movePointer, pointAt } from "../../../testing/pointer.ts";
import { getBlockToolsContainer } from "../../blocks/blockElement.ts";
import type { SuggestItem, SuggestOptions } from "./SuggestOptions.ts";

const toItems = (...texts: string[]) => texts.map((text) => ({ id: text, text }));
const activeRow = (text: string) => findShown(".suggest-item.active", text);

async function openList(options: Partial<SuggestOptions> = {}) {
  const e = await openEditor(["first", "call %‸"]);
  const [block, chosen] = [e.block(1), [] as string[]];
  e.editor.autoSuggest.show(getBlockToolsContainer(block, true), null, {
    target: block,
    keyword: "",
    data: { block, offset: 6 },
    boxClass: { prefix: "%" },
    getSuggest: () => Promise.resolve(toItems("a", "b", "c")),
    selectSuggest: (_, item) => chosen.push(item.id),
    ...options,
  });
  return { e, chosen };
}

beforeEach(async () => {
  await page.viewport(820, 640);
  await movePointer({ x: 810, y: 630 });
});

test("keys move the highlight without wrapping, and the pointer only borrows it", async () => {
  const { e, chosen } = await openList();
  await activeRow("a");
  await e.press("ArrowUp", "ArrowDown", "ArrowDown", "ArrowDown", "ArrowUp");
  await movePointer(await findShown(".suggest-item", "a"));
  await activeRow("a");
  await movePointer(e.block(0));
  const field = e.editor.rootContainer();
  const told = document.getElementById(field.getAttribute("aria-activedescendant") ?? "");
  expect([told?.role, told?.textContent, told?.parentElement?.role]).toEqual(["option", "b", "listbox"]);
  await e.press("Enter");
  expect(field.hasAttribute("aria-activedescendant")).toBe(false);
  expect([chosen, e.lines()]).toEqual([["b"], ["first", "call %‸"]]);
  await expectNoPopup();
});

test("a click behind the trigger keeps the list, and a click on a row keeps the focus", async () => {
  const { e, chosen } = await openList();
  await activeRow("a");
  await clickOn(pointAt(e.block(1), 6));
  await clickOn(await findShown(".suggest-item", "c"));
  expect([chosen, document.activeElement]).toEqual([["c"], e.editor.rootContainer()]);
});

test("an answer for an older keyword is dropped, and a failed one counts as empty", async () => {
  const answers = new Map<string, (items: SuggestItem[] | Promise<never>) => void>();
  const { e, chosen } = await openList({ getSuggest: (word) => new Promise((resolve) => answers.set(word, resolve)) });
  e.editor.autoSuggest.updateKeyword("o");
  await expect.poll(() => answers.has("o")).toBe(true);
  e.editor.autoSuggest.updateKeyword("on");
  await expect.poll(() => answers.has("on")).toBe(true);
  answers.get("on")?.(Promise.reject(new Error("offline")));
  await findShown(".suggest-item.disabled", "No Match");
  answers.get("o")?.(toItems("old"));
  await e.press("Enter");
  expect(chosen).toEqual([]);
  await expectNoPopup();
});

test.each<{ name: string; options: Partial<SuggestOptions> }>([
  { name: "whose trigger may be text", options: { mayBeText: true } },
  { name: "without a match", options: { getSuggest: async () => [{ id: "a", text: "a", aside: true }] } },
])("a list $name takes Enter only after an arrow key, and lets the caret go", async ({ options }) => {
  const { e, chosen } = await openList(options);
  await findShown(".suggest-item:not(.active)", "a");
  await e.press("ArrowDown", "Enter");
  expect([chosen, e.lines()]).toEqual([["a"], ["first", "call %‸"]]);

  const other = await openList(options);
  await findShown(".suggest-item:not(.active)", "a");
  await other.e.press("ArrowLeft", "Enter");
  expect([other.chosen, other.e.lines()]).toEqual([[], ["first", "call ", "‸%"]]);
  await expectNoPopup();
});

test("an Enter before the rows waits no longer than until the next key", async () => {
  const { e, chosen } = await openList({ keyword: "x", getSuggest: () => new Promise(() => {}) });
  // Without a clock of its own, a stalled machine ends the waiting before the next key comes.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  await pressKey("Enter");
  await vi.advanceTimersByTimeAsync(500);
  expect(e.lines()).toEqual(["first", "call %‸"]);
  await pressKey("Shift+a");
  await vi.advanceTimersByTimeAsync(50);
  expect([chosen, e.lines()]).toEqual([[], ["first", "call %", "A‸"]]);
});

test.each([
  { name: "the row that was in view", typed: "b", after: [["b"], ["first", "call %‸"]] },
  { name: "nothing that does not match", typed: "bx", after: [[], ["first", "call %", "‸"]] },
])("an Enter before slow rows takes $name", async ({ typed, after }) => {
  let isSlow = false;
  const getSuggest = () => (isSlow ? new Promise<never>(() => {}) : Promise.resolve(toItems("b", "c")));
  const { e, chosen } = await openList({ getSuggest });
  await activeRow("b");
  isSlow = true;
  e.editor.autoSuggest.updateKeyword(typed);
  await e.press("Enter");
  await expect.poll(() => [chosen, e.lines()]).toEqual(after);
});

test("the Enter that ends a composition chooses nothing", async () => {
  const { e, chosen } = await openList();
  await activeRow("a");
  vi.setSystemTime(Date.now());
  onTestFinished(() => void vi.useRealTimers());
  e.editor.compositionData.endTime = Date.now();
  expect(e.editor.autoSuggest.handleKeydown(new KeyboardEvent("keydown", { key: "Enter" }))).toBe(true);
  expect([chosen, e.editor.autoSuggest.isVisible()]).toEqual([[], true]);
});

test.each<{ name: string; act: (e: TestEditor) => unknown }>([
  { name: "Escape", act: (e: TestEditor) => e.press("Escape") },
  { name: "a click elsewhere", act: (e: TestEditor) => clickOn(pointAt(e.block(0), 1)) },
  { name: "the removal of its block", act: (e: TestEditor) => e.block(1).remove() },
  { name: "the editor's end", act: (e: TestEditor) => e.editor.destroy() },
])("it closes on $name and says so once", async ({ act }) => {
  const onHidden = vi.fn();
  const { e } = await openList({ onHidden });
  await activeRow("a");
  await act(e);
  await expectNoPopup();
  expect(onHidden).toHaveBeenCalledOnce();
});
