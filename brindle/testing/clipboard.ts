// Clipboard events with a clipboard of the test's own. The system's is one for all test files, which run side by side:
// a test that writes to it belongs in `systemClipboard.browser.test.ts`.
import { expect } from "vitest";
import type { TestEditor } from "./openEditor.ts";

export type Clip = Record<string, string>;

function dispatch(type: string, clipboardData: DataTransfer): void {
  const { anchorNode } = document.getSelection() ?? {};
  const target = anchorNode instanceof Element ? anchorNode : anchorNode?.parentElement;
  target?.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
}

export function readClip(data: DataTransfer | null): Clip {
  return Object.fromEntries((data?.types ?? []).map((type) => [type, data?.getData(type) ?? ""]));
}

export function copy(type: "copy" | "cut" = "copy", data = new DataTransfer()): Clip {
  dispatch(type, data);
  return readClip(data);
}

/** Resolves when the editor has finished with it. */
export async function paste({ editor }: TestEditor, clip: Clip): Promise<void> {
  const data = new DataTransfer();
  for (const [type, content] of Object.entries(clip)) data.setData(type, content);
  await new Promise<void>((resolve) => {
    editor.options.callbacks = { ...editor.callbacks, onAfterPaste: () => resolve() };
    dispatch("paste", data);
  });
}

/** One undo gives these texts and empties the history; one redo gives the present ones again. */
export async function expectOneStep(e: TestEditor, before: string[]): Promise<void> {
  const after = e.texts();
  e.editor.undo();
  expect(e.texts()).toEqual(before);
  expect(e.editor.undoState.canUndo()).toBe(false);
  e.editor.redo();
  await e.settle();
  expect(e.texts()).toEqual(after);
}
