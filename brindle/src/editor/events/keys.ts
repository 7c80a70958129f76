import { exceedsMaxLength } from "../../blocks/clipboard/pasteText.ts";
import { releaseHeight } from "../../blocks/container/heldHeight.ts";
import { isEditingKey } from "../../blocks/keyboard/blockKeys.ts";
import { Keydown } from "../../blocks/keyboard/Keydown.ts";
import { takeKeyboardSelection } from "../../blocks/keyboard/keyboardSelection.ts";
import { isCompositingKeydownInSafari, isPrintableKey } from "../../blocks/keyboard/keyboardTypes.ts";
import { clientType } from "../../utils/client.ts";
import type { Editor } from "../Editor.ts";
import { finishDroppedComposition } from "./composition.ts";
import { isFormField, rememberEvent } from "./inputEvents.ts";
import { passesOn } from "./passingTab.ts";

export function handleKeydown(editor: Editor, event: KeyboardEvent): void {
  // It starts and stops the player.
  if (event.key === " " && event.target instanceof HTMLMediaElement) return;
  if (passesOn(editor, event)) return;
  editor.mouseWheeled = false;
  if (event.key.length > 1 || event.ctrlKey || event.metaKey) releaseHeight();
  if (isCompositingKeydownInSafari(event)) {
    event.preventDefault();
    return;
  }
  if (!event.isComposing && !clientType.isAndroid) finishDroppedComposition(editor);
  if (editor.isLockedForComposition()) return;
  editor.keyPressed = true;
  editor.broadcastCaretPos();
  rememberEvent(editor, event, { x: 0, y: 0 });

  const isOurs = editor.isInEditor(document.getSelection()?.focusNode) || editor.getAgentSelector().isSelected();
  if (!isOurs || editor.isReadOnly() || isFormField(event.target)) return;
  // Who writes down what a player says has pressed that last, but means the text.
  if (event.target instanceof HTMLMediaElement && isEditingKey(event)) {
    editor.rootContainer().focus({ preventScroll: true });
  }
  editor.clearHighlight();
  editor.editableToolbar.hide();
  if (editor.callbacks.onKeyDown?.(editor, event)) {
    // Left to itself the browser would now edit the page behind the editor's back.
    if (event.key === "Enter") event.preventDefault();
    return;
  }
  // Option types characters on a Mac, and so does AltGr, which Windows reports as Ctrl and Alt.
  const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState("AltGraph");
  const writes = event.key === "Enter" || (isPrintableKey(event.key) && !isCommand);
  if (writes && exceedsMaxLength(editor, 1)) {
    event.preventDefault();
    return;
  }
  if (!editor.isComposing()) editor.undoState.beginInput();
  if (!takeKeyboardSelection(editor, event)) Keydown(event);
}

/** Hears the input before its container does. */
export function handleBeforeInput(editor: Editor, event: InputEvent): void {
  const { inputType } = event;
  if (isFormField(event.target)) return;
  const isHistory = inputType === "historyUndo" || inputType === "historyRedo";
  // Some keyboards break the line, or undo, in the middle of a word. The browser would do it on the page alone.
  if (isHistory || inputType === "insertParagraph" || inputType === "insertLineBreak") finishDroppedComposition(editor);
  // The system's own Edit menu asks for undo this way. The browser's history knows nothing of the document.
  if (!isHistory) return;
  event.preventDefault();
  // Behind the last step of a field the browser goes on to what was typed before it, in the note.
  if (editor.isReadOnly() || isFormField(document.activeElement)) return;
  if (inputType === "historyUndo") editor.undo();
  else editor.redo();
}
