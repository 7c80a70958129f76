import { expect, test } from "vitest";
import { codeLine, createCodeDoc, selectInCode } from "../../../testing/code.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { getBlockContent } from "../blockElement.ts";

test("a line is as high as its text after each key, and soon after any other change", async () => {
  const e = await openEditor(createCodeDoc(["i".repeat(75), "below"]));
  const line = codeLine(e, 0);
  const heights = new Set<number>();
  const overhang = () => getBlockContent(line).offsetHeight - line.offsetHeight;
  await selectInCode(e, 0, -1);
  for (const key of [...Array<string>(20).fill("a"), ...Array<string>(20).fill("Backspace"), "a"]) {
    await e.press(key);
    heights.add(line.offsetHeight);
    expect(overhang()).toBe(0);
  }
  expect(heights.size).toBe(2);

  e.editor.editorElement.style.width = "300px";
  await expect.poll(overhang).toBe(0);
  e.expectInStep();
});
