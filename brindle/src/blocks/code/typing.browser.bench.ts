// A key in the middle of 500 coloured lines of code, beside one in the middle of 500 paragraphs.
import { expect, test } from "vitest";
import { codeLine, createCodeDoc, selectInCode, tokens } from "../../../testing/code.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { reportTypingCost } from "../../../testing/typingCost.ts";

const LINES = Array.from({ length: 500 }, (_, index) => `const depth${index} = sound("line", ${index}); // fathoms`);

test("typing in paragraphs", async () => {
  const e = await openEditor(LINES);
  e.block(250).scrollIntoView({ block: "center" });
  await e.select(250, 8);
  await reportTypingCost("paragraphs");
});

test("typing in code", async () => {
  const e = await openEditor(createCodeDoc(LINES, "js"));
  await expect.poll(() => tokens(e, "keyword"), { timeout: 60_000 }).not.toHaveLength(0);
  codeLine(e, 250).scrollIntoView({ block: "center" });
  await selectInCode(e, 250, 8);
  await reportTypingCost("code");
  e.block(-1).scrollIntoView({ block: "center" });
  await e.select(-1, 2);
  await reportTypingCost("a paragraph of the same note");
});
