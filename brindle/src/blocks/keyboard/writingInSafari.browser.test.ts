import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { createTableDoc, lineAt, readCells } from "../../../testing/tables.ts";

beforeEach(() => {
  const agent = vi.spyOn(navigator, "userAgent", "get").mockReturnValue("AppleWebKit/605.1.15 (KHTML, like Gecko)");
  return () => agent.mockRestore();
});

/** Text that comes without a key. Safari asks, and writes over what was selected then, if that is still in the page. */
async function insert(e: TestEditor, text: string, inputType: string): Promise<void> {
  const selection = getSelection() as Selection;
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
  const data = inputType ? text : null;
  const question = new InputEvent("beforeinput", { inputType, data, bubbles: true, cancelable: true });
  if (e.editor.rootContainer().dispatchEvent(question) && endContainer.isConnected) {
    selection.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
    document.execCommand("insertText", false, text);
  }
  await e.settle();
}

test.each([
  { name: "a better spelling", inputType: "insertText", start: ["my «lettre» to you"], end: ["my letter‸ to you"] },
  { name: "a word over lines", inputType: "insertText", start: ["a «b", "- c", "d»e"], end: ["a letter‸e"] },
  { name: "a dictated word that could be another", inputType: "", start: ["my ‸"], end: ["my letter‸"] },
  { name: "a syllable", inputType: "insertFromComposition", start: ["my ‸ to you"], end: ["my letter‸ to you"] },
])("$name is written, and nothing beside it goes", async ({ inputType, start, end }) => {
  const e = await openEditor(start);
  await insert(e, "letter", inputType);
  expect(e.lines()).toEqual(end);
});

test("a key right behind a composed syllable counts, and one that the input method has used doesn't", async () => {
  const e = await openEditor(["‸"]);
  await e.compose(["하", "한"], "한");
  await e.type(" x");
  const used = new KeyboardEvent("keydown", { key: "Enter", keyCode: 229, bubbles: true, cancelable: true });
  e.editor.rootContainer().dispatchEvent(used);
  expect(e.lines()).toEqual(["한 x‸"]);
});

test("the keyboard hears of Enter and Backspace in a text", async () => {
  const e = await openEditor(["a‸b"], { quickInsertMenuTrigger: { "/": true } });
  const unheard: string[] = [];
  const note = (event: KeyboardEvent) => event.defaultPrevented && unheard.push(event.key);
  e.editor.rootContainer().addEventListener("keydown", note);
  await e.press("Enter", "x", "y", "Backspace");
  expect([unheard, e.lines()]).toEqual([[], ["a", "x‸b"]]);

  await e.select(1, 2);
  await e.press("Enter");
  await e.type("/quote");
  await expect.poll(() => e.editor.autoSuggest.isVisible()).toBe(true);
  await e.press("Enter");
  await expect.poll(() => [unheard, e.lines()]).toEqual([[], ["a", "xb", "> ‸"]]);
});

test.each([
  { name: "a text", findBlock: (e: TestEditor) => e.block(0), end: ["above now", "a"] },
  { name: "a table", findBlock: (e: TestEditor) => lineAt(e, 0, 0), end: ["above", "a now"] },
])("a word that is still being composed in $name stays when one clicks elsewhere", async ({ findBlock, end }) => {
  const e = await openEditor(createTableDoc(["a"]));
  const root = e.editor.rootContainer();
  const compose = (text: string) => {
    root.focus();
    e.editor.selectBlock(findBlock(e), -1);
    root.dispatchEvent(new CompositionEvent("compositionstart"));
    document.execCommand("insertText", false, text);
  };
  const read = () => [e.texts()[0], ...readCells(e)];

  compose(" n");
  e.editor.selectBlock(e.block(2), 0);
  root.dispatchEvent(new CompositionEvent("compositionend"));
  await e.type("x");
  expect(e.lines().at(-1)).toBe("x‸below");

  // Another field hears of the end in the note's place.
  compose("ow");
  const field = document.body.appendChild(document.createElement("input"));
  onTestFinished(() => field.remove());
  field.focus();
  await e.settle();
  expect([read(), document.activeElement]).toEqual([end, field]);
});
