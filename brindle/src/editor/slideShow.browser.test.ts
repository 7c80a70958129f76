import { expect, test } from "vitest";
import { openEditor } from "../../testing/openEditor.ts";

function readSlides(): string[][] {
  return [...document.querySelectorAll("#editor-reveal-root .slides > section")].map((slide) =>
    [...slide.children].map((part) => part.textContent.replaceAll("\u200b", "")),
  );
}

test.each([
  { lines: ["only‸"], slides: [["only"]] },
  { lines: ["# T", "a‸", "## A", "b", "### B", "c", "## C", "####### D"], slides: [["Ta"], ["Ab", "Bc"], ["CD"]] },
])("the show cuts $lines at its highest headings, and Escape returns to the note", async ({ lines, slides }) => {
  const e = await openEditor(lines);
  const before = e.lines();
  await e.editor.play();
  await e.editor.play();
  expect(readSlides()).toEqual(slides);
  expect(document.querySelector("#editor-reveal-root :is([data-node-type], [contenteditable])")).toBeNull();

  await e.press("x", "Escape");
  expect(document.getElementById("editor-reveal-root")).toBeNull();
  expect(e.lines()).toEqual(before);
});
