import { describe, expect, test } from "vitest";
import { createTableDoc, putCaret, readCells } from "../../testing/tables.ts";
import { insertRow } from "../blocks/table/structureEdits.ts";
import { sendToBrowser } from "../../testing/input.ts";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";

/** The note after each undo, until there is nothing left to undo. */
async function undoAll(e: TestEditor): Promise<string[]> {
  const states: string[] = [];
  while (e.editor.undoState.canUndo()) {
    await e.press("Control+z");
    states.push(e.lines().join("\n"));
  }
  return states;
}

/** Changes the document past the history, as another user's operation does. */
const BY_ANOTHER = { fromUndo: true, updateBlock: true };

function anotherInserts(e: TestEditor, index: number, offset: number, text: string): void {
  const current = RichTextDocument.from(e.stored(index).text);
  e.editor.updateBlockText(e.block(index), current.insert(offset, RichTextDocument.fromText(text)), BY_ANOTHER);
}

test.each([
  { name: "words and spaces are one step", start: ["‸"], keys: "a b Space c", undone: ["‸"] },
  { name: "a digit after letters is a new step", start: ["‸"], keys: "a b 1", undone: ["ab‸", "‸"] },
  {
    name: "deletions merge, but not with typing",
    start: ["abcd‸"],
    keys: "Backspace Backspace x",
    undone: ["ab‸", "abcd‸"],
  },
  { name: "a jump of the caret ends a step", start: ["‸one"], keys: "a End b", undone: ["aone‸", "‸one"] },
  { name: "another block is another step", start: ["‸", "b"], keys: "a ArrowDown End c", undone: ["a\nb‸", "‸\nb"] },
  { name: "Enter is a step of its own", start: ["a‸b"], keys: "Enter c", undone: ["a\n‸b", "a‸b"] },
  { name: "joining two blocks is one step", start: ["# a", "‸b"], keys: "Backspace", undone: ["# a\n‸b"] },
  { name: "a format over blocks is one step", start: ["«a", "b»"], keys: "Control+b", undone: ["‸a\nb"] },
  { name: "typing over a word is one step", start: ["a «b» c"], keys: "x y", undone: ["a ‸b c"] },
  {
    name: "typing over a letter is a step of its own",
    start: ["abc‸"],
    keys: "Backspace Shift+ArrowLeft x",
    undone: ["a‸b", "abc‸"],
  },
  { name: "typing over blocks is one step", start: ["a«b", "- c", "d»e"], keys: "x y", undone: ["a‸b\n- c\nde"] },
  { name: "deleting over blocks is one step", start: ["a«b", "- c", "d»e"], keys: "Delete", undone: ["a‸b\n- c\nde"] },
])("$name", async ({ start, keys, undone }) => {
  const e = await openEditor(start);
  await e.press(...keys.split(" ").map((key) => (key === "Space" ? " " : key)));
  const end = e.texts();
  expect(await undoAll(e)).toEqual(undone);
  await e.press(...undone.map(() => "Control+y"));
  expect(e.texts()).toEqual(end);
});

test("writing over a word by an input method is one step", async () => {
  const e = await openEditor(["给 «张伟» 付款"]);
  await sendToBrowser("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "Process", windowsVirtualKeyCode: 229 });
  await e.compose(["w", "wang"], "王芳");
  expect(e.lines()).toEqual(["给 王芳‸ 付款"]);
  expect(await undoAll(e)).toEqual(["给 ‸张伟 付款"]);
});

test("redo puts the caret behind the change, and a new change ends redo", async () => {
  const e = await openEditor(["a‸z"]);
  await e.type("bc");
  await e.press("Control+z", "Home", "Control+Shift+z");
  expect(e.lines()).toEqual(["abc‸z"]);
  await e.press("Control+z", "1", "Control+y");
  expect(e.lines()).toEqual(["a1‸z"]);
});

test("the system's undo command reaches the editor's history, not the browser's", async () => {
  const e = await openEditor(["a‸"]);
  await e.type("b");
  const event = new InputEvent("beforeinput", { inputType: "historyUndo", bubbles: true, cancelable: true });
  e.editor.rootContainer().dispatchEvent(event);
  expect([event.defaultPrevented, ...e.lines()]).toEqual([true, "a‸"]);
});

test("undo inside an open group takes back what the group holds, and the group still closes", async () => {
  const e = await openEditor(["‸"]);
  await e.type("a");
  e.editor.beginUndoGroup();
  e.editor.inUndoGroup(() => e.editor.insertTextBlock(null, -1, "uploading"));
  e.editor.undo();
  expect(e.texts()).toEqual(["a"]);
  e.editor.endUndoGroup();
  e.editor.redo();
  expect(e.texts()).toEqual(["a", "uploading"]);
});

describe("what another user did", () => {
  test("stays in the text through undo and redo", async () => {
    const e = await openEditor(["‸."]);
    await e.type("mine");
    anotherInserts(e, 0, 2, "THEIRS");
    e.editor.undo();
    expect(e.texts()).toEqual(["THEIRS."]);
    anotherInserts(e, 0, 7, "!");
    e.editor.redo();
    expect(e.texts()).toEqual(["miTHEIRSne.!"]);
  });

  test("is told from one's own text when it surrounds it and has the same letters", async () => {
    const e = await openEditor(["‸"]);
    await e.type("an1");
    anotherInserts(e, 0, 0, "a banana and ");
    anotherInserts(e, 0, 16, " in a van");
    e.editor.undo();
    e.editor.undo();
    expect(e.texts()).toEqual(["a banana and  in a van"]);
    anotherInserts(e, 0, 0, "an ");
    e.editor.redo();
    expect(e.texts()).toEqual(["an a banana and an in a van"]);
  });

  test("does not become part of a run of typing", async () => {
    const e = await openEditor(["‸."]);
    await e.type("a");
    anotherInserts(e, 0, 2, "X");
    await e.type("b");
    expect((await undoAll(e)).at(-1)).toBe("‸.X");
  });

  test("stays when a block turns back into what it was", async () => {
    const e = await openEditor(["‸a"]);
    e.editor.executeBlockCommand("toUnorderedList");
    anotherInserts(e, 0, 1, "X");
    e.editor.undo();
    expect(e.texts()).toEqual(["aX"]);
  });

  test.each([
    {
      name: "stays in the block that Enter made at the end of a line",
      start: "ab‸",
      undone: ["ab", "X"],
      redone: ["ab", "X"],
    },
    {
      name: "follows the text that Enter put on a line of its own",
      start: "a‸b",
      undone: ["abX"],
      redone: ["a", "bX"],
    },
  ])("$name", async ({ start, undone, redone }) => {
    const e = await openEditor([start]);
    await e.press("Enter");
    anotherInserts(e, 1, -1, "X");
    e.editor.undo();
    expect(e.texts()).toEqual(undone);
    e.editor.redo();
    expect(e.texts()).toEqual(redone);
  });

  test("keeps its place in a text that Enter put on a line of its own, also between equal words", async () => {
    const e = await openEditor(["one ‸two three four"]);
    await e.press("Enter");
    anotherInserts(e, 1, 0, "only ");
    anotherInserts(e, 1, 9, "and ");
    anotherInserts(e, 1, -1, ", five");
    e.editor.undo();
    expect(e.texts()).toEqual(["one only two and three four, five"]);
    e.editor.redo();
    expect(e.texts()).toEqual(["one ", "only two and three four, five"]);
  });

  test("goes along with a line whose move is undone and redone", async () => {
    const e = await openEditor(["one", "two‸", "three"]);
    await e.press("Alt+ArrowUp");
    anotherInserts(e, 0, 0, "not ");
    e.editor.undo();
    expect(e.texts()).toEqual(["one", "not two", "three"]);
    anotherInserts(e, 1, -1, "!");
    e.editor.redo();
    expect(e.texts()).toEqual(["not two!", "one", "three"]);
  });

  test("keeps a block whose deletion is redone", async () => {
    const e = await openEditor(["a", "b"]);
    e.editor.deleteBlock(e.block(1), { localAction: true });
    e.editor.undo();
    anotherInserts(e, 1, 0, "X");
    e.editor.redo();
    expect(e.texts()).toEqual(["a", "X"]);
  });

  test("stays in the fields, even in the one that is undone", async () => {
    const e = await openEditor(["‸a"]);
    e.editor.alignBlock(e.block(0), "center");
    e.editor.indentBlock(e.block(0));
    e.editor.updateBlockData(e.block(0), { quoted: true, align: "right" }, { ...BY_ANOTHER, partial: true });
    await undoAll(e);
    expect(e.stored(0)).toEqual({
      id: e.block(0).id,
      type: "text",
      text: [{ insert: "a" }],
      quoted: true,
      align: "right",
    });
  });

  test("makes undo skip a deleted block, and restore a block after the nearest one that is left", async () => {
    const e = await openEditor(["a", "b", "c", "d", "e‸"]);
    e.editor.deleteBlock(e.block(2), { localAction: true });
    await e.type("x");
    for (const index of [3, 1]) e.editor.deleteBlock(e.block(index), { fromUndo: true });
    expect(e.editor.undo()).toBe(true);
    expect(e.texts()).toEqual(["a", "c", "d"]);
    expect(e.editor.undo()).toBe(false);
  });

  test("cannot make undo leave the note without a block", async () => {
    const e = await openEditor(["a"]);
    e.editor.insertTextBlock(null, -1, "b");
    e.editor.deleteBlock(e.block(0), { fromUndo: true });
    e.editor.undo();
    expect(e.lines()).toEqual(["‸"]);
  });
});

test("a local note takes back what was typed in a table to which another device has added a row", async () => {
  const doc = createTableDoc(["a|b"]);
  const e = await openEditor(doc);
  await putCaret(e, 0, 0);
  await e.type("x");
  const other = await openEditor(e.editor.data());
  insertRow(other.block(1), 1);
  e.editor.takeInLocalData(other.editor.data());
  expect(readCells(e)).toEqual(["ax|b", "|"]);
  e.editor.undo();
  expect(readCells(e)).toEqual(["a|b", "|"]);
});
