// Clipboard events with a clipboard of the test's own. The system's is one for all test files, which run side by side.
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
