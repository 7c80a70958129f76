import { expect, test } from "vitest";
import { openEditor } from "../../testing/openEditor.ts";
import { getHighlightCount, gotoNextHighlight } from "./highlight.ts";
import { replaceAll } from "./replace.ts";

const HAY = "The quick brown fox jumps over the lazy dog, and then rests a while";

function afterPaint(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}

async function time(name: string, work: () => unknown): Promise<void> {
  const startMs = performance.now();
  work();
  const scriptMs = performance.now() - startMs;
  await afterPaint();
  console.log(`${name}: ${scriptMs.toFixed(0)} ms, painted after ${(performance.now() - startMs).toFixed(0)} ms`);
}

test("2,000 matches in 5,000 blocks", async () => {
  const { editor } = await openEditor(
    Array.from({ length: 5000 }, (_, at) => (at % 5 < 2 ? `${HAY} by a needle` : HAY)),
  );
  editor.getAllBlocks().at(2500)?.scrollIntoView();
  await afterPaint();
  for (const name of ["first search", "second search", "third search"])
    await time(name, () => editor.highlightText("needle"));
  expect(getHighlightCount(editor)).toBe(2000);
  await time("next match", () => gotoNextHighlight(editor));
  await time("replace all", () => expect(replaceAll(editor, "needle", "pin")).toBe(2000));
});
