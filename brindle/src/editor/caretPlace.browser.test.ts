import { expect, test } from "vitest";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";

const deleteBlock = ({ editor }: TestEditor, index: number) =>
  editor.deleteBlock(editor.getBlockByIndex(editor.rootContainer(), index), { localAction: false });

test.each([
  { name: "still there", change: () => {}, end: ["a", "# h", "oneX", "two"] },
  { name: "further down", change: (e: TestEditor) => deleteBlock(e, 0), end: ["# h", "oneX", "two"] },
  { name: "gone", change: (e: TestEditor) => deleteBlock(e, 2), end: ["a", "# hX", "two"] },
  {
    name: "folded away",
    change: (e: TestEditor) => e.editor.collapseHeadingBlock(e.block(1)),
    end: ["a", "# Xh", "one", "two"],
  },
])("the way back leads to words that are $name, or near them", async ({ change, end }) => {
  const e = await openEditor(["a", "# h", "one‸", "two"]);
  const goBack = e.editor.keepPlace();
  await e.select(3, 0);
  change(e);
  expect(goBack()).toBe(true);
  await e.type("X");
  expect(e.texts()).toEqual(end);
});
