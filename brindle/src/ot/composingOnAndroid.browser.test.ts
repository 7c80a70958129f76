import { beforeEach, expect, onTestFinished, test } from "vitest";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import { getTextElement } from "../blocks/blockKinds.ts";
import { toggleCheckbox } from "../blocks/list/checkbox.ts";
import { clientType } from "../utils/client.ts";
import { SharedNote } from "./testing/SharedNote.ts";

beforeEach(() => {
  clientType.isAndroid = true;
  return () => void (clientType.isAndroid = false);
});

test("a word stays when the caret has left its line before the keyboard ends it", async () => {
  const e = await openEditor(["one ‸", "other"]);
  await e.compose(["t", "tw", "two"]);
  await e.select(1, 2);
  e.editor.rootContainer().dispatchEvent(new CompositionEvent("compositionend", { data: "two", bubbles: true }));
  expect(e.lines()).toEqual(["one two", "ot‸her"]);
});

test("an undo in the middle of a word takes back that word alone", async () => {
  const e = await openEditor(["one ‸"]);
  await e.compose(["t", "tw"], "two");
  await e.compose(["t", "th"]);
  await e.press("Control+z");
  expect(e.lines()).toEqual(["one two‸"]);
  await e.compose(["f", "fo"], "four");
  expect(e.lines()).toEqual(["one twofour‸"]);
});

test.each([
  { name: "ticked", change: (e: TestEditor) => toggleCheckbox(e.block(0)), line: "[x] call Ann‸ now" },
  {
    name: "quoted",
    change: (e: TestEditor) => e.editor.executeBlockCommand("toQuoted"),
    line: "> [ ] call Ann‸ now",
  },
])("a line that is $name in the middle of a word keeps both", async ({ change, line }) => {
  const e = await openEditor(["[ ] call ‸ now"]);
  await e.compose(["A", "An"]);
  change(e);
  await e.compose(["Ann"], "Ann");
  expect(e.lines()).toEqual([line]);
});

test("a letter that is erased behind a box leaves the caret there", async () => {
  const e = await openEditor(["one ⟦mention⟧«x» two"]);
  await e.compose(["x"], "");
  expect(e.lines()).toEqual(["one ⟦mention⟧‸ two"]);
});

test("letters that are erased behind a lone box leave the caret there, though Firefox takes it to the next line", async () => {
  clientType.isFirefox = true;
  onTestFinished(() => void (clientType.isFirefox = false));
  const e = await openEditor(["⟦mention⟧‸", "other"]);
  await e.compose(["x"]);
  getTextElement(e.block(0)).lastChild?.remove();
  await e.select(1, 0);
  e.editor.rootContainer().dispatchEvent(new CompositionEvent("compositionend", { data: "", bubbles: true }));
  expect(e.lines()).toEqual(["⟦mention⟧‸", "other"]);
});

test("a word keeps its place when another writes before it in the same line", async () => {
  const note = await SharedNote.create(["one  three"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  await ann.select(0, 4);
  await ann.compose(["t", "tw"]);
  bob.editor.insertBlockText(bob.block(0), 0, "zero ");
  await expect.poll(() => ann.editor.compositionLockData?.remoteOps).toHaveLength(1);
  await ann.compose([], "two");
  expect(ann.lines()[0]).toBe("zero one two‸ three");
  await expect.poll(() => bob.texts()[0]).toBe("zero one two three");
});

test("a table that is inserted in the middle of a word shows", async () => {
  const note = await SharedNote.create(["one", ""]);
  const ann = await note.open("ann");
  await ann.select(1, 0);
  await ann.compose(["t", "ta"]);
  const table = ann.editor.insertTable(1, 1, 1);
  expect(table.querySelector("td")).not.toBeNull();
});

test("and stays when another writes meanwhile", async () => {
  const note = await SharedNote.create(["one", "two ", "three"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  await ann.select(1, -1);
  await ann.compose(["t", "ta"]);
  bob.editor.insertBlockText(bob.block(0), 0, "zero ");
  await expect.poll(() => ann.editor.compositionLockData?.remoteOps).toHaveLength(1);
  ann.editor.insertTable(2, 1, 1);
  await ann.compose(["tab"], "table");
  expect(ann.lines()).toEqual(["zero one", "two table‸", "<table>", "three"]);
  await note.expectEverywhere([ann, bob], ["zero one", "two table", "<table>", "three"]);
});
