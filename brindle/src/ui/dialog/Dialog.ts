import { Owner } from "../../../../base/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { SelectionState } from "../../editor/SelectionState.ts";
import { ModalDialog } from "../../interface/widgets.ts";
import { createElement, fixContainerForFullscreen } from "../../utils/dom.ts";
import { closeWithEditor } from "../popoverRegistry.ts";
import { closeOnEscape, keepTabInside } from "./dialogKeys.ts";

export interface DialogCallbacks<Data = unknown> {
  /** Handed to every callback. */
  data?: Data;
  onShown?(data: Data): void;
  onHidden?(data: Data): void;
}

export interface DialogOptions extends DialogCallbacks {
  content?: HTMLElement;
  /** What a screen reader calls the dialog. */
  label?: string;
  mainClass?: string;
  contentClass?: string;
}

/** The page shows one modal dialog at a time; the next one closes it. */
let hideShownDialog: (() => void) | null = null;

/** Shows any content in the middle of the page, and puts the editor's selection and the focus back afterwards. */
export class Dialog extends ModalDialog {
  static readonly MAIN_FULL_SCREEN_CLASS = "dialog-main-fullscreen";
  static readonly CONTENT_FULL_SCREEN_CLASS = "dialog-content-fullscreen";

  private shown: { options: DialogOptions; resources: Owner } | null = null;
  private selectionState: SelectionState | null = null;
  private focusedBefore: Element | null = null;

  constructor(private readonly editor: Editor) {
    super();
  }

  show(options: DialogOptions): void {
    this.hide();
    if (!options.content) return;
    hideShownDialog?.();
    hideShownDialog = () => this.hide();
    // Popovers are stacked above dialogs.
    this.editor.textToolbar.hide(true);
    this.editor.editableToolbar.hide(true);

    const background = createElement("div", null, fixContainerForFullscreen(document.body));
    Object.assign(background, { id: "editor-dialog-background", tabIndex: 0, role: "dialog", ariaModal: "true" });
    background.ariaLabel = options.label || null;
    const main = createElement("div", [options.mainClass ?? "dialog-main"], background);
    createElement("div", [options.contentClass ?? "dialog-content"], main).append(options.content);

    const resources = new Owner();
    resources.own(() => background.remove());
    resources.own(closeOnEscape(background, () => this.hide()));
    resources.own(keepTabInside(background));
    resources.own(closeWithEditor(this.editor, () => this.hide()));
    this.shown = { options, resources };
    this.selectionState = this.editor.saveSelectionState();
    this.focusedBefore = document.activeElement;
    // At once, or the next key would still go to the note.
    background.focus({ preventScroll: true });
    options.onShown?.(options.data);
  }

  hide(): void {
    const { shown } = this;
    if (!shown) return;
    this.shown = hideShownDialog = null;
    shown.resources.dispose();
    this.restoreSelectionState();
    this.restoreFocus();
    shown.options.onHidden?.(shown.options.data);
  }

  isVisible(): boolean {
    return this.shown !== null;
  }

  restoreSelectionState(): void {
    if (this.selectionState) this.editor.restoreSelectionState(this.selectionState);
  }

  /** A selection that never left the note does not bring the focus along. The menu that opened the dialog has gone. */
  private restoreFocus(): void {
    if (document.activeElement !== document.body) return;
    const { focusedBefore } = this;
    const isThere =
      focusedBefore instanceof HTMLElement && focusedBefore !== document.body && focusedBefore.isConnected;
    (isThere ? focusedBefore : this.editor.rootContainer()).focus({ preventScroll: true });
  }
}
