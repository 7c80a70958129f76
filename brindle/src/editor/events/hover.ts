import { handleBlockMouseEnter, handleBlockMouseLeave } from "../../blocks/blockEvents.ts";
import { handleBlockMouseMove } from "../../blocks/blockHooks.ts";
import { getParentComplexBlock, isComplexBlock, isImageBlock } from "../../blocks/blockKinds.ts";
import { getParentBlock } from "../../blocks/container/navigation.ts";
import { isInEditorPopover } from "../../ui/popoverRegistry.ts";
import type { Editor } from "../Editor.ts";
import { pointOf } from "./inputEvents.ts";

export function handleMouseMove(editor: Editor, event: MouseEvent): void {
  editor.lastPosition = pointOf(event);
  if (editor.isLockedForComposition() || editor.isDragging()) return;
  const { target } = event;
  const inside = target instanceof Node && editor.isInEditor(target);
  const block = inside ? getParentBlock(target) : null;

  editor.tooltip?.handleMouseMove(event);
  // On its way into a popup the pointer has not left the block that the popup is for.
  if (editor.autoSuggest.handleMouseMove(event)) return;
  if (!inside && target instanceof Element && isInEditorPopover(target, editor)) return;
  const toolbarShows = editor.textToolbar.isVisible() && editor.textToolbar.isVisibleForTextBlock();
  if (inside && !toolbarShows) editor.blockMenuButton?.handleMouseMove(event);
  editor.blockCommentButton?.handleMouseMove(event);
  trackHoveredBlock(editor, block, event);
  trackHoveredImage(editor, block, target);
  if (!editor.options.textToolbar && !editor.linkDialogShow) editor.editableToolbar.handleMouseMove(event);
  if (!inside) return;

  if (block) handleBlockMouseMove(block, event);
  if (!editor.mouseDown) editor.textToolbar.update(editor, false, event);
}

/** A complex block stays hovered while the pointer moves between the blocks inside it. */
function trackHoveredBlock(editor: Editor, block: HTMLElement | null, event: MouseEvent): void {
  const complexBlock = block && (isComplexBlock(block) ? block : getParentComplexBlock(block));
  const before = new Set([editor.hoverBlock, editor.hoverComplexBlock]);
  const now = new Set([block, complexBlock]);
  editor.hoverBlock = block;
  editor.hoverComplexBlock = complexBlock;
  for (const left of before) {
    if (left && !now.has(left) && editor.isInEditor(left)) handleBlockMouseLeave(editor, left, event);
  }
  for (const entered of now) {
    if (entered && !before.has(entered)) handleBlockMouseEnter(editor, entered, event);
  }
}

function trackHoveredImage(editor: Editor, block: HTMLElement | null, target: EventTarget | null): void {
  const image = block && target instanceof HTMLImageElement && isImageBlock(block) ? target : null;
  if (image === editor.hoverImage) return;
  editor.hoverImage = image;
  editor.callbacks.onHoverImage?.(editor, image && block, image);
}
