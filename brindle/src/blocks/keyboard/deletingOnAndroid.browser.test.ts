import { beforeEach, expect, test } from "vitest";
import { sendToBrowser } from "../../../testing/input.ts";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { createTableDoc, lineAt } from "../../../testing/tables.ts";
import { clientType } from "../../utils/client.ts";

beforeEach(() => {
  clientType.isAndroid = true;
  return () => void (clientType.isAndroid = false);
});

const hush = (event: Event) => event.stopImmediatePropagation();

/**
 * What Chromium does there for a keyboard that deletes before the caret: it selects the letters, asks, deletes them
 * whatever the answer is, and places the caret by its own count. Elsewhere it deletes what is selected after the answer.
 */
async function deleteBefore(e: TestEditor, letters: number): Promise<void> {
  const select = (selectionStart: number) =>
    sendToBrowser("Input.imeSetComposition", { text: "", selectionStart, selectionEnd: 0 });
  const sendKey = (type: string) =>
    sendToBrowser("Input.dispatchKeyEvent", { type, key: "Unidentified", windowsVirtualKeyCode: 229 });
  const selection = getSelection() as Selection;
  window.addEventListener("selectionchange", hush, true);
  await sendKey("rawKeyDown");
  await select(-letters);
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
  const insist = () => {
    if (!startContainer.isConnected || !endContainer.isConnected) return;
    selection.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
  };
  window.addEventListener("beforeinput", insist, { once: true });
  await select(0);
  await sendKey("keyUp");
  window.removeEventListener("selectionchange", hush, true);
  await e.settle();
}

test.each([
  { name: "a letter in a word", start: ["the Playgro‸und"], letters: 1, end: ["the Playgr‸und"] },
  { name: "a word that is corrected", start: ["I say teh‸ and more"], letters: 3, end: ["I say ‸ and more"] },
  { name: "letters of two styles", start: ["a h**el‸lo** you"], letters: 3, end: ["a ‸**lo** you"] },
  { name: "a whole bold word", start: ["a **b‸** c"], letters: 1, end: ["a ‸ c"] },
  { name: "all of a line", start: ["x", "ab‸", "y"], letters: 2, end: ["x", "‸", "y"] },
  { name: "the break before a line", start: ["one", "‸two"], letters: 1, end: ["one‸two"] },
  { name: "a to-do's box", start: ["[ ] one", "[ ] ‸two"], letters: 1, end: ["[ ] one", "‸two"] },
  { name: "a letter behind a box", start: ["a ⟦br⟧x‸ b"], letters: 1, end: ["a ⟦br⟧‸ b"] },
  { name: "a rule that has the caret", start: ["a", "‸<embed:hr>", "b"], letters: 1, end: ["a", "‸", "b"] },
  { name: "nothing yet behind a rule", start: ["a", "<embed:hr>", "‸b"], letters: 1, end: ["a", "<embed:hr>‸", "b"] },
])("a keyboard deletes $name and nothing beside it", async ({ start, letters, end }) => {
  const e = await openEditor(start);
  await deleteBefore(e, letters);
  expect(e.lines()).toEqual(end);
});

test("a keyboard deletes nothing before a table's cell, and the caret stays in that", async () => {
  const e = await openEditor(createTableDoc(["left|right"]));
  e.editor.rootContainer().focus();
  e.editor.selectBlock(lineAt(e, 0, 1), 0);
  await e.settle();
  await deleteBefore(e, 1);
  await e.type("x");
  expect([0, 1].map((col) => lineAt(e, 0, col).textContent)).toEqual(["left", "xright"]);
});
