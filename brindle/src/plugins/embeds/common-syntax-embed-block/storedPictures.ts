// Pictures of diagrams that a note keeps beside their sources, for readers without a renderer, such as an exported file.
import type { Disposer } from "../../../../../base/index.ts";
import { getParentBlock } from "../../../blocks/container/navigation.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getCode } from "./codeEditing.ts";

/** Gives the markup of a source's picture, for white paper whatever the theme is here; nothing when none is to be kept. */
export type DrawPicture = (editor: Editor, code: string) => Promise<string>;

const UPLOAD_DELAY_MS = 5000;
const pendingUploads = new WeakMap<HTMLElement, Disposer>();

/**
 * Uploads the picture of a source, and names it in the block's data unless the source has changed meanwhile. That is no
 * step of the undo history. A failure only leaves the block without the picture.
 */
export async function storePicture(editor: Editor, element: HTMLElement, code: string, file: File): Promise<void> {
  const findBlock = () => {
    const block = element.isConnected && getCode(element) === code ? getParentBlock(element) : null;
    return block && editor.isBlockWritable(block) ? block : null;
  };
  try {
    if (!findBlock() || (editor.isLocal() && !editor.callbacks.onUploadResource)) return;
    const name = await editor.uploadResource(file);
    const block = findBlock();
    if (!block || name === element.dataset.src) return;
    element.dataset.src = name;
    editor.updateBlockData(block, editor.getBlockData(block), { fromUndo: true });
  } catch (error) {
    console.warn(`failed to store the picture of a diagram: ${String(error)}`);
  }
}

/** Stores the picture of a source that this user has changed, unless that has been done since. */
export async function uploadPicture(editor: Editor, element: HTMLElement, draw: DrawPicture): Promise<void> {
  pendingUploads.get(element)?.();
  if (!pendingUploads.delete(element)) return;
  const code = getCode(element);
  // What is wrong with the source shows in the note.
  const svg = code.trim() && (await draw(editor, code).catch(() => ""));
  if (svg) await storePicture(editor, element, code, new File([svg], "res.svg", { type: "image/svg+xml" }));
}

/** Does so when nothing more has been typed for a while. */
export function uploadPictureLater(editor: Editor, element: HTMLElement, draw: DrawPicture): void {
  pendingUploads.get(element)?.();
  pendingUploads.set(
    element,
    editor.later(() => uploadPicture(editor, element, draw), UPLOAD_DELAY_MS),
  );
}
