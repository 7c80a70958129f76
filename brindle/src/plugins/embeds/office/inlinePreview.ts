// A file's preview inside its block: the frame with its name and its grip, and the content that arrives later.
import { getParentBlock } from "../../../blocks/container/navigation.ts";
import type { Editor } from "../../../editor/Editor.ts";
import type { FileData } from "../../../office-files/FileData.ts";
import { createLoadingLayer, loadPreview } from "../../../office-files/preview.ts";
import { createElement } from "../../../utils/dom.ts";
import { appendInfoBar } from "../media/fileNameElements.ts";

/** Time for a frame to draw before it is uncovered. */
const SETTLE_MS = 300;

/** By embed element: what ends the preview that it shows or waits for. */
const shown = new WeakMap<HTMLElement, AbortController>();

export function endPreview(element: HTMLElement): void {
  shown.get(element)?.abort();
}

function startResize(editor: Editor, element: HTMLElement, grip: HTMLElement, press: PointerEvent): void {
  const block = getParentBlock(element);
  if (!block || press.button !== 0 || !editor.isBlockWritable(block)) return;
  press.preventDefault();
  // Captured, the pointer is not lost to the frame that it crosses.
  grip.setPointerCapture(press.pointerId);
  const startHeight = element.offsetHeight;
  const move = ({ pageY }: PointerEvent) =>
    (element.style.height = `${startHeight + Math.floor(pageY - press.pageY)}px`);
  const end = () => {
    grip.removeEventListener("pointermove", move);
    // As drawn, so within the stylesheet's limits.
    const height = element.offsetHeight;
    if (height !== startHeight && editor.isBlockWritable(block))
      editor.updateEmbedData(block, { ...editor.getEmbedBlockEmbedData(block), height });
  };
  grip.addEventListener("pointermove", move);
  grip.addEventListener("lostpointercapture", end, { once: true });
}

/** Answers the layer that says that the preview is loading. */
export function createPreviewFrame(editor: Editor, element: HTMLElement, fileName: string): HTMLElement {
  appendInfoBar(element, fileName);
  const grip = createElement("div", ["editor-preview-drag"], element);
  grip.addEventListener("pointerdown", (event) => startResize(editor, element, grip, event));
  return createLoadingLayer(element);
}

/** A preview that another has replaced meanwhile is dropped. */
export async function showPreview(editor: Editor, element: HTMLElement, file: FileData): Promise<void> {
  const life = new AbortController();
  shown.set(element, life);
  const loading = createPreviewFrame(editor, element, file.fileName);
  const announce = (phase: "start" | "end") => {
    const block = getParentBlock(element);
    if (block) editor.callbacks.onCreatePreviewUrl?.(editor, block, phase);
  };
  editor.later(() => announce("start"));

  const { elements, release } = await loadPreview(editor, file);
  if (life.signal.aborted || !editor.isValid()) {
    release?.();
  } else {
    createElement("div", ["editor-preview-iframe-container"], element).append(...elements);
    life.signal.addEventListener("abort", () => release?.());
    if (release) editor.own(() => life.abort());
  }
  editor.later(() => {
    announce("end");
    loading.remove();
  }, SETTLE_MS);
}
