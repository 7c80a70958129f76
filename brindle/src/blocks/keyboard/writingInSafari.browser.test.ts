import { beforeEach, expect, test, vi } from "vitest";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";

beforeEach(() => {
  const agent = vi.spyOn(navigator, "userAgent", "get").mockReturnValue("Version/26.0 Safari/605.1.15");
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
  const e = await openEditor(["a‸b"]);
  const unheard: string[] = [];
  const note = (event: KeyboardEvent) => event.defaultPrevented && unheard.push(event.key);
  e.editor.rootContainer().addEventListener("keydown", note);
  await e.press("Enter", "x", "y", "Backspace");
  expect([unheard, e.lines()]).toEqual([[], ["a", "x‸b"]]);
});

test("a word that is still being composed stays when one clicks elsewhere", async () => {
  const e = await openEditor(["한‸"]);
  await e.compose(["ㄱ", "글"]);
  e.editor.rootContainer().dispatchEvent(new CompositionEvent("compositionend"));
  expect(e.lines()).toEqual(["한글‸"]);
});
