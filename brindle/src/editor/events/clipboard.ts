import { isBlock } from "../../blocks/blockElement.ts";
import { nodeInBlockTools } from "../../blocks/blockKinds.ts";
import * as actions from "../../blocks/clipboard/clipboardActions.ts";
import { cancelEvent } from "../../blocks/keyboard/cancelEvent.ts";
import { collapseToEnd } from "../../blocks/selection/readSelection.ts";
import type { Editor } from "../Editor.ts";
import { isFormField } from "./inputEvents.ts";

/** Clipboard events reach every editor of the page. */
function isOurs(editor: Editor, { target }: ClipboardEvent): boolean {
  const node = target === document.body ? document.getSelection()?.focusNode : target;
  if (!(node instanceof Node) || isFormField(node)) return false;
  return editor.isInEditor(node) ? !nodeInBlockTools(node) : editor.getAgentSelector().isSelected();
}

/** In Firefox the keys still reach what is selected in another tab's note. */
function isHidden({ rootElement }: Editor): boolean {
  return rootElement.closest("[role=tabpanel][aria-hidden=true]") !== null;
}

/** Like a letter, Ctrl+X and Ctrl+V are meant for what has the focus, though words may still be selected in a note. */
function isLeft(editor: Editor): boolean {
  const { activeElement } = document;
  return !editor.isInEditor(activeElement) && (activeElement !== document.body || isHidden(editor));
}

function isVetoed(
  editor: Editor,
  { target }: ClipboardEvent,
  hook: Editor["callbacks"]["onBeforeCopyAction"],
): boolean {
  return !!hook && target instanceof HTMLElement && isBlock(target) && !hook(editor, target);
}

export function handleCopy(editor: Editor, event: ClipboardEvent): void {
  if (!isOurs(editor, event)) return;
  cancelEvent(event);
  if (!isHidden(editor) && !isVetoed(editor, event, editor.callbacks.onBeforeCopyAction))
    void actions.handleCopy(editor, event);
}

export function handleCut(editor: Editor, event: ClipboardEvent): void {
  if (editor.isReadOnly() || !isOurs(editor, event)) return;
  cancelEvent(event);
  if (isLeft(editor) || isVetoed(editor, event, editor.callbacks.onBeforeCutAction)) return;
  if (!editor.isSelectionWritable()) return;
  void actions.handleCut(editor, event);
}

export function handlePaste(editor: Editor, event: ClipboardEvent): void {
  if (editor.isReadOnly() || !isOurs(editor, event)) return;
  cancelEvent(event);
  if (isLeft(editor)) return;
  // As with a key: what was commented on isn't to be written over.
  if (editor.isBackFromComment) collapseToEnd();
  if (!editor.callbacks.onBeforePaste?.(editor, event)) void paste(editor, event);
}

async function paste(editor: Editor, event: ClipboardEvent): Promise<void> {
  await actions.handlePaste(editor, event);
  if (!editor.isValid()) return;
  editor.updateToc();
  editor.callbacks.onAfterPaste?.(editor, event);
}
