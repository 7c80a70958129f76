// The dispatchers that do more than forward to a hook.
import type { Editor } from "../editor/Editor.ts";
import { getEditor } from "../editor/registry.ts";
import type { DeleteBlockOptions, InsertBlockOptions } from "../interface/editOptions.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { addClass, removeClass } from "../utils/dom.ts";
import { saveData } from "./blockData.ts";
import { isComplexBlock } from "./blockKinds.ts";
import { getBlockClass } from "./blockRegistry.ts";
import { updateBlockToolsFixedButton } from "./container/fixedButtons.ts";
import { getAllBlocksInComplexBlock } from "./container/navigation.ts";
import { releaseFoldedBlocks } from "./HeadingBlock.ts";

function announceInsertion(block: HTMLElement, options: InsertBlockOptions): void {
  getBlockClass(block).handleBlockInserted?.(block, options);
  if (!isComplexBlock(block)) return;
  for (const inner of getAllBlocksInComplexBlock(block)) announceInsertion(inner, { ...options, withParent: true });
}

export function handleBlockInserted(block: HTMLElement, options: InsertBlockOptions): void {
  announceInsertion(block, options);
  if (!options.focusToBlock) return;
  const editor = getEditor(block);
  const { startBlock, startComplexBlock } = editor.getSelectionDetail();
  if (startBlock !== block && startComplexBlock !== block) editor.selectBlock(block, 0);
}

export function hideSuggestionsIn(editor: Editor, block: HTMLElement): void {
  if (editor.autoSuggest.isVisible() && editor.autoSuggest.isInBlock(block)) editor.autoSuggest.hide();
}

/** Call while the block is still in its container. */
export function handleBlockDeleted(
  container: HTMLElement,
  block: HTMLElement,
  index: number,
  options: DeleteBlockOptions,
): void {
  hideSuggestionsIn(getEditor(container), block);
  releaseFoldedBlocks(block);
  getBlockClass(block).handleBlockDeleted?.(container, index, saveData(block), options);
}

export function handleBlockMouseEnter(editor: Editor, block: HTMLElement, event: MouseEvent): void {
  if (!editor.options.isMobile) addClass(block, EDITOR_CLASS.HOVER);
  updateBlockToolsFixedButton(editor, block);
  getBlockClass(block).handleBlockMouseEnter?.(block, event);
  editor.callbacks.onBlockMouseEnter?.(editor, block, event);
}

export function handleBlockMouseLeave(editor: Editor, block: HTMLElement, event: MouseEvent): void {
  removeClass(block, EDITOR_CLASS.HOVER);
  updateBlockToolsFixedButton(editor, block);
  getBlockClass(block).handleBlockMouseLeave?.(block, event);
  editor.callbacks.onBlockMouseLeave?.(editor, block, event);
}

export function handleBlockFocusChanged(editor: Editor, block: HTMLElement, focused: boolean): void {
  block.classList.toggle(EDITOR_CLASS.FOCUSED, focused);
  if (editor.isTypewriterMode()) editor.scrollToMiddleView();
  updateBlockToolsFixedButton(editor, block);
  getBlockClass(block).handleBlockFocusChanged?.(block, focused);
  editor.callbacks.onBlockFocusChanged?.(editor, block, focused);
}
