// Styles chosen at a bare caret wait for the text that is typed next.
import type { TextAttributes } from "../../../commons/index.ts";
import type { Editor } from "./Editor.ts";

/** A style that waits with the same value already is cancelled. */
export function addWaitingCommand(editor: Editor, styles: TextAttributes): void {
  editor.lastSelectionDetail = editor.getSelectionDetail();
  const waiting = { ...editor.waitingCommand };
  for (const [style, value] of Object.entries(styles)) {
    if (waiting[style] === value) delete waiting[style];
    else waiting[style] = value;
  }
  editor.waitingCommand = Object.keys(waiting).length > 0 ? waiting : null;
}

export function getWaitingCommand(editor: Editor): TextAttributes | null {
  return editor.waitingCommand && { ...editor.waitingCommand };
}

export function clearWaitingCommand(editor: Editor): void {
  editor.waitingCommand = null;
}
