// Presses and clicks on the pictures of a block.
import { getParentBlock } from "../../../blocks/container/navigation.ts";
import { openAddress } from "../../../blocks/link/linkAddress.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { ReservedMediaSrcType } from "../../../interface/enums.ts";
import { watchForDrag } from "../media/watchForDrag.ts";
import { dragImage } from "./dragImage.ts";
import { selectImage } from "./ImageResizeTool.ts";

/** With Shift the pointer extends the selection, as over any block. */
function findPicture({ target, shiftKey }: MouseEvent): { image: HTMLImageElement; block: HTMLElement } | null {
  if (shiftKey || !(target instanceof HTMLImageElement)) return null;
  const block = getParentBlock(target);
  return block && target.dataset.src !== ReservedMediaSrcType.Progress ? { image: target, block } : null;
}

export function handleMousedown(editor: Editor, event: MouseEvent): void {
  const found = findPicture(event);
  if (!found || event.button !== 0 || editor.isChildEditor() || !editor.isBlockWritable(found.block)) return;
  watchForDrag(event, (move) => dragImage(editor, found.block, found.image, move));
}

export function handleClick(editor: Editor, event: MouseEvent): void {
  const found = findPicture(event);
  if (!found || editor.isDragging()) return;
  const { image, block } = found;
  editor.selectBlock(block, 0, 0);
  // The caret's arrival alone would select the first picture of the row.
  selectImage(block, image);

  const { link } = image.dataset;
  const address = image.getAttribute("src") ?? "";
  const isDouble = event.type === "dblclick";
  const { onImageClicked } = editor.callbacks;
  if (onImageClicked?.(editor, block, address, editor.getAllImages(), isDouble, image, event, { link })) return;
  if (link && !isDouble && (editor.isReadOnly() || event.ctrlKey || event.metaKey)) openAddress(link);
}
