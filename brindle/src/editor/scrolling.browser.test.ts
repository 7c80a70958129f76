import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";
import { getScrollContainer } from "../utils/dom.ts";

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

test("what one reads, or the line with the caret, stays in place when the note gets another width", async () => {
  const e = await openEditor(Array.from({ length: 60 }, (_, index) => `L${index} ${"word ".repeat(80)}`));
  const topOf = (index: number) => Math.round(e.block(index).getBoundingClientRect().top);
  const changeWidth = async (width: string, index: number) => {
    const top = topOf(index);
    e.editor.rootElement.style.width = width;
    expect(topOf(index)).not.toBe(top);
    // A note that has become shorter is scrolled to its end first.
    document.dispatchEvent(new Event("scroll"));
    await expect.poll(() => topOf(index)).toBe(top);
  };
  e.block(30).scrollIntoView();
  // The line above ends on show.
  getScrollContainer(e.editor.rootElement).scrollTop -= 20;
  await new Promise(requestAnimationFrame);
  await changeWidth("300px", 30);
  await changeWidth("", 30);

  await e.select(33, 0);
  // Where the caret is gets read after a pause.
  await new Promise((resolve) => setTimeout(resolve, 100));
  await changeWidth("300px", 33);
  await changeWidth("", 33);
});

test("a paragraph that is longer than the view shows about the same words when the note gets another width", async () => {
  const e = await openEditor(Array.from({ length: 3 }, () => "word ".repeat(5000)));
  const { rootElement } = e.editor;
  const readShare = () => {
    const { top, height } = e.block(1).getBoundingClientRect();
    return -top / height;
  };
  getScrollContainer(rootElement).scrollTop += e.block(1).getBoundingClientRect().top + 900;
  await new Promise(requestAnimationFrame);
  const share = readShare();
  rootElement.style.width = "300px";
  await expect.poll(readShare).toBeCloseTo(share, 1);
});
