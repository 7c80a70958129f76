// A key in the middle of 500 coloured lines of code, beside one in the middle of 500 paragraphs.
import { expect, test } from "vitest";
import { codeLine, createCodeDoc, selectInCode, tokens } from "../../../testing/code.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { compareTypingCost, TypingPlace } from "../../../testing/typingCost.ts";

const LINES = Array.from({ length: 500 }, (_, index) => `const depth${index} = sound("line", ${index}); // fathoms`);

test("typing in code", async () => {
  const code = await openEditor(createCodeDoc(LINES, "js"));
  await expect.poll(() => tokens(code, "keyword"), { timeout: 60_000 }).not.toHaveLength(0);
  const text = await openEditor(LINES);
  const inText = new TypingPlace("paragraphs", text, () => {
    text.block(250).scrollIntoView({ block: "center" });
    return text.select(250, 8);
  });
  const inCode = new TypingPlace("code", code, () => {
    codeLine(code, 250).scrollIntoView({ block: "center" });
    return selectInCode(code, 250, 8);
  });
  await compareTypingCost(inText, inCode);
});
