import { test } from "vitest";
import { copy, paste } from "../../../testing/clipboard.ts";
import { openEditor } from "../../../testing/openEditor.ts";

const PARAGRAPHS = 1000;

async function measure(name: string, work: () => unknown): Promise<void> {
  const start = performance.now();
  await work();
  document.body.getBoundingClientRect();
  console.log(`${name}: ${Math.round(performance.now() - start)} ms`);
}

test("1,000 paragraphs through the clipboard, layout included", async () => {
  const paragraph = (_: unknown, index: number) =>
    `<p>Paragraph ${index} has <b>bold words</b>, <i>slanted ones</i> and <a href="https://x.org/${index}">a link</a>.</p>`;
  const e = await openEditor(["‸"]);
  await measure("paste HTML", () => paste(e, { "text/html": Array.from({ length: PARAGRAPHS }, paragraph).join("") }));
  await e.select(0, 0, -1, -1);
  let clip = {};
  await measure("copy", () => (clip = copy()));
  await e.select(-1, -1);
  await measure("paste the copy", () => paste(e, clip));
  await measure("undo", () => e.editor.undo());
});

test("20,000 lines of text, layout included", async () => {
  const line = (_: unknown, index: number) => `Line ${index} of a long text that somebody has copied`;
  for (const markdownOnly of [false, true]) {
    const text = Array.from({ length: 20_000 }, line).join(markdownOnly ? "\n\n" : "\n");
    const e = await openEditor(["‸"], { markdownOnly });
    await measure(`paste, Markdown: ${markdownOnly}`, () => paste(e, { "text/plain": text }));
    await measure("undo", () => e.editor.undo());
    await measure("redo", () => e.editor.redo());
  }
});
