import type { DocData } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { t } from "../locale/i18n.ts";
import { createButton, createElement, scrollIntoView } from "../utils/dom.ts";
import { uploadResource as pickFiles } from "../utils/file.ts";
import { Icons } from "../utils/icons.ts";
import { COMMENT_CLASS } from "./COMMENT_CLASS.ts";
import { isEmptyComment } from "./commentContent.ts";
import { createIconButton } from "./commentElements.ts";
import { createCommentContent } from "./createCommentContent.ts";

const AT_CARET = -2;

interface FieldHandlers {
  onSend(content: DocData): void;
  onCancel(): void;
  onResize(): void;
  onLeftEmpty?(): void;
}

/** The content of a comment or of a reply being written, with the picture button, Cancel and OK. */
export class CommentField {
  private readonly host = createElement("div");
  private readonly buttons: HTMLElement;
  private readonly okButton: HTMLButtonElement;
  private child: Editor | null = null;
  private isPickingFile = false;

  constructor(
    private readonly editor: Editor,
    private readonly owner: HTMLElement,
    isReply: boolean,
    private readonly handlers: FieldHandlers,
  ) {
    const frame = createElement("div", [EDITOR_CLASS.COMMENT_EDITOR], owner);
    frame.append(this.host);
    const holder = createElement("div", [COMMENT_CLASS.IMAGE_CONTAINER], frame);
    const insert = () => void this.insertImage().catch(console.error);
    const icon = Icons.commentInsertImageIcon;
    const imageButton = createIconButton(holder, COMMENT_CLASS.IMAGE, icon, t("comment.image"), insert);
    imageButton.onmousedown = (event) => event.preventDefault();
    const row = (this.buttons = createElement("div", [COMMENT_CLASS.EDITOR_HANDLE_CONTAINER], owner));
    row.onmousedown = (event) => event.preventDefault();
    const cancelClasses = ["editor-button", "editor-button-cancel", COMMENT_CLASS.CANCEL];
    createButton(t("common.cancel"), cancelClasses, row).onclick = () => handlers.onCancel();
    const okClass = isReply ? COMMENT_CLASS.REPLY_BTN : COMMENT_CLASS.SEND;
    this.okButton = createButton(t("common.OK"), ["editor-button", okClass], row);
    this.okButton.title = t(isReply ? "comment.replyTitle" : "comment.sendTitle");
    this.okButton.onclick = () => void this.send();
  }

  get isEditing(): boolean {
    return this.owner.classList.contains(COMMENT_CLASS.EDITING);
  }

  /** Null while nothing is loaded. */
  get content(): DocData | null {
    return this.child?.doc?.data() ?? null;
  }

  get isEmpty(): boolean {
    return !this.content || isEmptyComment(this.content);
  }

  /** Replaces what is shown. For editing, the caret goes to the end unless it is to stay in the note. */
  show(content: DocData, editing: boolean, { takesFocus = editing } = {}): void {
    this.destroy();
    this.owner.classList.toggle(COMMENT_CLASS.EDITING, editing);
    this.okButton.disabled = isEmptyComment(content);
    this.child = createCommentContent(this.editor, this.host, content, !editing, {
      onLoad: () => takesFocus && this.focus(),
      onStatusChanged: () => (this.okButton.disabled = this.isEmpty),
      onKeyDown: (child, event) => this.handleKey(child, event),
      onBlur: (child) => {
        const isPicking = this.isPickingFile;
        this.isPickingFile = false;
        // The window as a whole may have lost the focus.
        if (isPicking || !document.hasFocus()) return;
        child.later(() => {
          if (this.owner.contains(document.activeElement)) return;
          // Safari doesn't tell that a word has ended when the focus went elsewhere.
          child.finishDroppedComposition();
          if (this.isEmpty) this.handlers.onLeftEmpty?.();
        });
      },
    });
    this.child.addEventListener("resize", () => {
      this.handlers.onResize();
      if (this.child?.hasFocus()) scrollIntoView(this.buttons);
    });
  }

  focus(): void {
    this.child?.focus(-1);
    scrollIntoView(this.buttons);
  }

  destroy(): void {
    const { child } = this;
    this.child = null;
    child?.destroy();
  }

  private handleKey(child: Editor, event: KeyboardEvent): boolean {
    const isModified = event.ctrlKey || event.altKey || event.shiftKey || event.metaKey;
    if (isModified || event.isComposing || child.isComposing() || child.autoSuggest.isVisible()) return false;
    if (event.code === "Enter") {
      void this.send();
    } else if (event.key === "Escape") {
      // The application has uses of its own for a key that nobody has taken.
      event.preventDefault();
      this.editor.isBackFromComment = true;
      if (this.isEmpty) this.handlers.onCancel();
      else child.rootContainer().blur();
      // The next key is meant for the note, unless the card has taken the focus.
      const root = this.editor.rootContainer();
      queueMicrotask(() => document.activeElement === document.body && root.focus({ preventScroll: true }));
    } else {
      return false;
    }
    return true;
  }

  private async send(): Promise<void> {
    const { child, editor } = this;
    // The buttons leave the focus in the field, and with it in Safari a word that is still being composed.
    child?.finishDroppedComposition();
    // A picture has its name only when it is stored.
    if (child?.isUploading()) await child.waitForUploads();
    if (child !== this.child || !this.content || !editor.loaded || !editor.isCommentable()) return;
    // Whoever comes back to the note goes on behind what the comment is about, and doesn't replace it.
    const { lastSelectionState: left } = editor;
    if (left) editor.lastSelectionState = { ...left, startCaret: left.endCaret, startOldData: left.endOldData };
    this.handlers.onSend(this.content);
  }

  private async insertImage(): Promise<void> {
    this.isPickingFile = true;
    const [file] = await pickFiles(this.editor.getAccepts("image"));
    this.isPickingFile = false;
    if (!file || !this.child || !this.isEditing) return;
    this.focus();
    this.child.insertImage(null, file, AT_CARET);
  }
}
