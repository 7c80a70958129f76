import { expect, onTestFinished, test, vi } from "vitest";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { createLongDoc } from "../../../testing/sampleDocs.ts";

const COUNT = 100;

/** By the wheel, and for long enough that the editor takes nothing for an answer to the last key. */
async function scrollAway({ editor }: TestEditor): Promise<void> {
  const scroller = editor.editorElement;
  scroller.dispatchEvent(new WheelEvent("wheel", { bubbles: true }));
  scroller.scrollTop = scroller.scrollHeight / 2;
  await new Promise((resolve) => setTimeout(resolve, 350));
}

function isInView({ editor }: TestEditor, block: HTMLElement): boolean {
  const { top, bottom } = editor.editorElement.getBoundingClientRect();
  const rect = block.getBoundingClientRect();
  return rect.bottom > top && rect.top < bottom;
}

test("undo, redo and select all bring their place into view, however they are called", async () => {
  const e = await openEditor(createLongDoc(COUNT));
  await e.select(3, 0);
  await e.type("new");
  for (const step of [e.editor.undo, e.editor.redo]) {
    await scrollAway(e);
    expect(isInView(e, e.block(3))).toBe(false);
    step();
    await expect.poll(() => isInView(e, e.block(3))).toBe(true);
  }
  await scrollAway(e);
  e.editor.executeTextCommand("selectAll");
  await expect.poll(() => isInView(e, e.block(-1))).toBe(true);
});

test("who reads stays in place when all is selected", async () => {
  const e = await openEditor(createLongDoc(COUNT), { readonly: true });
  await e.select(3, 0);
  await e.press("Control+a");
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(document.getSelection()?.toString()).toContain(e.block(-1).textContent);
  expect(isInView(e, e.block(3))).toBe(true);
});

test("a closed dialog gives the focus back without moving the note to the caret", async () => {
  const e = await openEditor(createLongDoc(COUNT));
  await e.select(3, 0);
  const button = document.body.appendChild(document.createElement("button"));
  onTestFinished(() => button.remove());
  button.focus();
  await scrollAway(e);
  e.editor.rootContainer().focus();
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(isInView(e, e.block(3))).toBe(false);

  button.focus();
  e.editor.focus();
  await expect.poll(() => isInView(e, e.block(3))).toBe(true);
});

test("who drags the scrollbar right after a key stays there", async () => {
  const e = await openEditor(createLongDoc(COUNT));
  await e.select(3, 0);
  await e.type("new");
  const scroller = e.editor.editorElement;
  const { right, top } = scroller.getBoundingClientRect();
  scroller.dispatchEvent(new MouseEvent("mousedown", { bubbles: true, clientX: right, clientY: top + 50 }));
  scroller.scrollTop = scroller.scrollHeight / 2;
  e.editor.fixSelection({ autoScroll: true });
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(isInView(e, e.block(3))).toBe(false);
});

test("a line that begins under a phone's keyboard comes into view", async () => {
  const onScrollIntoView = vi.fn();
  const e = await openEditor(["one‸"], { callbacks: { onScrollIntoView } });
  await e.press("Enter");
  expect(onScrollIntoView).not.toHaveBeenCalled();
  const height = vi.spyOn(visualViewport as VisualViewport, "height", "get").mockReturnValue(10);
  onTestFinished(() => height.mockRestore());
  // Enlarged by a touchpad, the page shows less without any keyboard.
  const scale = vi.spyOn(visualViewport as VisualViewport, "scale", "get").mockReturnValue(innerHeight / 10);
  await e.press("Enter");
  expect(onScrollIntoView).not.toHaveBeenCalled();
  scale.mockRestore();
  await e.press("Enter");
  expect(onScrollIntoView).toHaveBeenCalled();
});
