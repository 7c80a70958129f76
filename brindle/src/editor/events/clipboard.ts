import { isBlock } from "../../blocks/blockElement.ts";
import { isTextTypeBlock, nodeInBlockTools } from "../../blocks/blockKinds.ts";
import { hasBlocks } from "../../blocks/selection/SelectionDetail.ts";
import type { Editor } from "../Editor.ts";
import { countCharacters } from "../textEdits.ts";
import { cancelEvent, isFormField } from "./inputEvents.ts";

/** Clipboard events reach every editor of the page. */
function isOurs(editor: Editor, { target }: ClipboardEvent): boolean {
  const node = target === document.body ? document.getSelection()?.focusNode : target;
  if (!(node instanceof Node) || isFormField(node)) return false;
  return editor.isInEditor(node) ? !nodeInBlockTools(node) : editor.getAgentSelector().isSelected();
}

function isVetoed(
  editor: Editor,
  { target }: ClipboardEvent,
  hook: Editor["callbacks"]["onBeforeCopyAction"],
): boolean {
  return !!hook && target instanceof HTMLElement && isBlock(target) && !hook(editor, target);
}

function copySelection(editor: Editor, event: ClipboardEvent): void {
  const text = editor.getSelectedText();
  if (text) event.clipboardData?.setData("text/plain", text);
}

export function handleCopy(editor: Editor, event: ClipboardEvent): void {
  if (!isOurs(editor, event)) return;
  cancelEvent(event);
  if (!isVetoed(editor, event, editor.callbacks.onBeforeCopyAction)) copySelection(editor, event);
}

export function handleCut(editor: Editor, event: ClipboardEvent): void {
  if (editor.isReadOnly() || !isOurs(editor, event)) return;
  cancelEvent(event);
  if (isVetoed(editor, event, editor.callbacks.onBeforeCutAction) || !editor.isSelectionWritable()) return;
  copySelection(editor, event);
  editor.clearSelectedContents();
}

export function handlePaste(editor: Editor, event: ClipboardEvent): void {
  if (editor.isReadOnly() || !isOurs(editor, event)) return;
  cancelEvent(event);
  if (editor.callbacks.onBeforePaste?.(editor, event)) return;
  const text = event.clipboardData?.getData("text/plain");
  if (text && editor.isSelectionWritable()) pastePlainText(editor, text);
  editor.updateToc();
  editor.callbacks.onAfterPaste?.(editor, event);
}

/** Replaces the selection by the text, a block for each line, in one undo step. */
export function pastePlainText(editor: Editor, text: string): void {
  editor.inUndoGroup(() => {
    if (!editor.getSelectionDetail().collapsed) editor.clearSelectedContents();
    const detail = editor.getSelectionDetail();
    const { maxLength } = editor.options;
    if (!text || !hasBlocks(detail) || (maxLength && countCharacters(editor) + text.length > maxLength)) return;

    const inText = isTextTypeBlock(detail.startBlock);
    let block = inText ? detail.startBlock : editor.insertTextBlock(null, -2, "");
    let offset = inText ? detail.startOffset : 0;
    text.split(/\r\n|\n|\r/).forEach((line, index) => {
      if (index > 0) [block, offset] = [editor.splitTextBlock(block, offset, { keepFormat: true }), 0];
      if (line) editor.insertBlockText(block, offset, line);
      offset += line.length;
    });
    editor.selectBlock(block, offset);
  });
}
