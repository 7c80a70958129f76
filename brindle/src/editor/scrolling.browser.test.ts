import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";

async function search(e: TestEditor, text: string): Promise<void> {
  e.editor.showFindDialog();
  await page.getByPlaceholder("Find text in document").fill(text);
  await expect.element(page.getByText(text, { exact: true })).toBeInViewport();
  await e.press("Escape");
}

test.each([
  { name: "in the first line on show", read: async (e: TestEditor) => e.block(40).scrollIntoView(), written: "!L40" },
  { name: "behind the match of a search", read: (e: TestEditor) => search(e, "L70"), written: "L70!" },
])("who has only read goes on $name", async ({ read, written }) => {
  const lines = Array.from({ length: 100 }, (_, index) => `L${index}`);
  const e = await openEditor(lines, { readonly: true });
  await read(e);
  e.editor.setReadOnly(false);
  e.editor.enterView();
  e.editor.focus();
  await e.type("!");
  expect(e.texts()).toContain(written);
});

test("what one reads, or the line with the caret, stays in place when the note gets another width, also in a browser that doesn't see to that", async () => {
  const { style } = document.documentElement;
  style.overflowAnchor = "none";
  const supports = vi.spyOn(CSS, "supports").mockReturnValue(false);
  onTestFinished(() => {
    style.overflowAnchor = "";
    supports.mockRestore();
  });
  const e = await openEditor(Array.from({ length: 60 }, (_, index) => `L${index} ${"word ".repeat(80)}`));
  e.block(30).scrollIntoView();
  const getTop = () => Math.round(e.block(31).getBoundingClientRect().top);
  const top = getTop();
  await new Promise(requestAnimationFrame);
  e.editor.rootElement.style.width = "300px";
  expect(getTop()).toBeGreaterThan(top);
  await expect.poll(getTop).toBe(top);

  // Safari first tells that a shorter note was scrolled.
  e.editor.rootElement.style.width = "";
  document.dispatchEvent(new Event("scroll"));
  await expect.poll(getTop).toBe(top);

  await e.select(33, 0);
  const getCaretTop = () => Math.round(e.block(33).getBoundingClientRect().top);
  const caretTop = getCaretTop();
  e.editor.keepCaretInPlace(() => (e.editor.rootElement.style.width = "300px"));
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(getCaretTop()).toBe(caretTop);
});
