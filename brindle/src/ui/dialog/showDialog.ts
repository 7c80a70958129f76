import type { Editor } from "../../editor/Editor.ts";
import { InvalidParamError } from "../../interface/errors.ts";
import type { ModalDialog } from "../../interface/widgets.ts";
import { Dialog, type DialogOptions } from "./Dialog.ts";
import { type InputDialogOptions, showInputDialog } from "./inputDialog.ts";
import {
  type ConfirmDialogOptions,
  showConfirmDialog,
  showStandardDialog,
  type StandardDialogOptions,
} from "./standardDialog.ts";

type ShowDialogOptions =
  | ({ type: "dialog" } & DialogOptions)
  | ({ type: "standard" } & StandardDialogOptions)
  | ({ type: "input" } & InputDialogOptions)
  | ({ type: "confirm" } & ConfirmDialogOptions);

/** @throws InvalidParamError for an unknown `type`. */
export function showDialog(editor: Editor, options: ShowDialogOptions): ModalDialog {
  switch (options.type) {
    case "dialog": {
      const dialog = editor.options.dialog ?? new Dialog(editor);
      dialog.show(options);
      return dialog;
    }
    case "standard":
      return showStandardDialog(editor, options);
    case "input":
      return showInputDialog(editor, options);
    case "confirm":
      return showConfirmDialog(editor, options);
    default:
      throw new InvalidParamError("unknown dialog type");
  }
}
