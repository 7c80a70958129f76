/*
 * Runs commands on a real editor and compares the note before and after in a short line notation.
 * In it ‸ marks the caret and « » the ends of a selection; lines() includes these marks, while
 * texts() leaves them out. A table covers changes of kind, moves, copies and list numbering, each
 * followed by an undo. The tests after it cover what commands must spare, the queries for current
 * values, the reported status and the deletion of blocks.
 */
import { expect, test } from "vitest";
import { openEditor } from "../../testing/openEditor.ts";

// The first selected block sets the direction for all. If it is plain, toHeading2 makes every
// block a heading 2; if it already is one, the others are turned into body text too, even "# b". A
// block in which the selection ends at offset 0 is not changed.
test.each<[string, string, string[], string[]]>([
  ["makes a heading", "toHeading2", ["a‸b"], ["## a‸b"]],
  ["takes a heading back", "toHeading2", ["## a‸b"], ["a‸b"]],
  ["keeps an item an item", "toHeading1", ["1. a", "2. b‸"], ["1. a", "2. # b‸"]],
  ["lets the rest follow the first", "toHeading2", ["a«a", "## b", "c»c"], ["## a«a", "## b", "## c»c"]],
  ["lets the rest follow it back", "toHeading2", ["## «a", "# b", "- ## c»"], ["«a", "b", "- c»"]],
  ["leaves out a block that is merely reached", "toQuoted", ["«a", "> b", "»c"], ["> «a", "> b", "»c"]],
  ["numbers paragraphs as one list", "toOrderedList", ["«a", "- b", "c»"], ["1. «a", "2. b", "3. »c"]],
  ["continues the list above", "toOrderedList", ["1. a", "‸b"], ["1. a", "2. ‸b"]],
  ["closes the gap in the list it leaves", "toUnorderedList", ["1. a", "2. ‸b", "3. c"], ["1. a", "- ‸b", "2. c"]],
  ["leaves the caret with its writer", "toCheckbox", ["ab‸c"], ["[ ] ab‸c"]],
  ["keeps ticks", "toCheckbox", ["[x] «a", "b»"], ["[x] «a", "[ ] »b"]],
  ["makes body text", "toBodyText", ["1. # «a", "2. b»", "3. c"], ["«a", "b»", "1. c"]],
  ["renumbers", "moveBlockUp", ["3. a", "4. b‸"], ["3. b‸", "4. a"]],
  ["counts the copy", "cloneBlockBelow", ["1. a‸", "2. b"], ["1. a‸", "2. a", "3. b"]],
  ["nests and renumbers once", "indent", ["1. «a", "2. b»", "3. c"], ["  1. «a", "  2. b»", "1. c"]],
  [
    "leaves the rest counting from 1",
    "outdent",
    ["1. a", "  1. «b", "  2. c»", "  3. d"],
    ["1. a", "2. «b", "3. c»", "  1. d"],
  ],
  ["unmakes items", "list/remove", ["- «a", "- b»"], ["«a", "b»"]],
])("%s: %s", async (_name, command, before, after) => {
  const e = await openEditor(before);
  const original = e.texts();
  e.editor.executeBlockCommand(command);
  // The marks count here, so a command that changes the text correctly but loses the caret fails.
  expect(e.lines()).toEqual(after);
  // One undo must bring back everything, including neighbours that were merely renumbered, so the
  // renumbering has to belong to the same step as the command.
  e.editor.undo();
  expect(e.texts()).toEqual(original);
});

test("a command over a selection spares the title and blocks locked by others", async () => {
  const lock = { userId: "bob", displayName: "Bob", locked: 1 };
  // The selection runs over three blocks: the title, a block that bob has locked, and a free one.
  // Only the last may become a quote, and the other two must not stop the command.
  const e = await openEditor(["# «Title", { id: "_locked", type: "text", text: [{ insert: "a" }], lock }, "b»"], {
    titleInEditor: true,
  });
  e.editor.executeBlockCommand("toQuoted");
  expect(e.texts()).toEqual(["# Title", "a", "> b"]);
});

test("padding and styles answer when asked and change when told", async () => {
  const e = await openEditor(["a‸"]);
  const run = (command: string, params = {}) => e.editor.executeBlockCommand(command, e.block(0), params);
  run("padding", { padding: 3 });
  // A value of 13 is refused, and the query below still answers 3.
  run("padding", { padding: 13 });
  run("style-wide", { "style-wide": 1 });
  expect([run("padding"), run("style-wide"), e.stored(0).styles]).toEqual([3, true, ["style-wide"]]);
  // Clearing the last style must remove the whole field from the stored block, not leave an empty
  // list.
  run("style-wide", { "style-wide": 0 });
  expect(e.stored(0)).not.toHaveProperty("styles");
});

test("the status names the block's kind and the link under the caret", async () => {
  // The line combines an indent of two spaces, an ordered marker and a heading, which the status
  // reports as level 2, ordered and heading 2.
  const e = await openEditor(["  2. ## [si‸te](https://example.com/)"]);
  const status = e.editor.getDetailCommandStatus(e.editor.getSelectionDetail());
  expect(status).toMatchObject({
    heading: 2,
    ordered: true,
    level: 2,
    link: "https://example.com/",
    unlink: "enabled",
    undo: "disabled",
  });
  // Nothing is selected, so the command has to find the extent of the link from the caret inside
  // it.
  e.editor.executeTextCommand("unlink");
  expect(e.texts()).toEqual(["  2. ## site"]);
});

test("the title cannot be deleted, and a note never runs out of blocks", async () => {
  const titled = await openEditor(["# Title", "body‸"], { titleInEditor: true });
  expect(() => titled.editor.deleteBlock(titled.block(0), { localAction: true })).toThrow("Access Denied");
  // Deleting the only body block leaves an empty one in its place, so the note does not end with
  // the title.
  titled.editor.deleteBlock(titled.block(1), { localAction: true });
  expect(titled.texts()).toEqual(["# Title", ""]);

  const plain = await openEditor(["- only‸"]);
  plain.editor.deleteBlock(plain.block(0), { localAction: true });
  expect(plain.lines()).toEqual(["‸"]);
  // The undo must also take away the empty paragraph that stood in for the deleted item.
  plain.editor.undo();
  expect(plain.texts()).toEqual(["- only"]);
});
