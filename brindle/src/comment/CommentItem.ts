import { isEqual } from "es-toolkit";
import type { CommentData, DocData } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { t } from "../locale/i18n.ts";
import { Popover } from "../ui/Popover.ts";
import { createElement } from "../utils/dom.ts";
import { Icons } from "../utils/icons.ts";
import { COMMENT_CLASS } from "./COMMENT_CLASS.ts";
import { getCommentContent, isEmptyComment } from "./commentContent.ts";
import { createAuthorLine, createIconButton, createMoreMenuItem } from "./commentElements.ts";
import { CommentField } from "./CommentField.ts";
import { keepDraft, takeDraft } from "./drafts.ts";

interface ItemHandlers {
  onReply(comment: CommentData): void;
  /** Its author has chosen to change it. */
  onEdit(): void;
  /** Its height, or whether it is being edited, has changed. */
  onChange(): void;
}

/** One comment on a card. Its editor is made when the card is first seen: a closed panel costs a note no editors. */
export class CommentItem {
  readonly element = createElement("div", [COMMENT_CLASS.ITEM]);
  private head: HTMLElement;
  private field: CommentField | null = null;
  private menu: Popover | null = null;

  constructor(
    private readonly editor: Editor,
    private comment: CommentData,
    private readonly handlers: ItemHandlers,
  ) {
    this.element.id = `comment_item_${comment.id}`;
    this.element.dataset.commentId = comment.id;
    this.head = this.element.appendChild(this.createHead());
  }

  get isEditing(): boolean {
    return this.field?.isEditing ?? false;
  }

  get hasDraft(): boolean {
    return this.isEditing && this.field?.isEmpty === false;
  }

  /** Shows the comment, or what its author had begun to type when they last left the note. */
  reveal(): void {
    if (this.field) return;
    const draft = takeDraft(this.editor, this.comment.id, "comment")?.content;
    this.showContent(Boolean(draft), draft);
  }

  /** What is being typed stays. */
  update(comment: CommentData): void {
    if (comment === this.comment || isEqual(comment, this.comment)) return;
    const hasNewContent = !isEqual(getCommentContent(comment), getCommentContent(this.comment));
    this.comment = comment;
    const head = this.createHead();
    this.head.replaceWith(head);
    this.head = head;
    if (hasNewContent && this.field && !this.isEditing) this.showContent(false);
  }

  edit(): void {
    if (this.isEditing) this.field?.focus();
    else this.showContent(true);
  }

  /** A comment that never had content goes; any other shows again what is stored. */
  cancel(): void {
    const { comment, editor } = this;
    const blocks = this.field?.content?.blocks;
    this.showContent(false);
    if (isEmptyComment(getCommentContent(comment))) this.delete();
    editor.callbacks.onCancelComment?.(editor, comment, blocks);
  }

  keepDraft(): void {
    const { field, editor, comment } = this;
    if (this.hasDraft && field?.content) keepDraft(editor, comment.id, "comment", { content: field.content });
  }

  destroy(): void {
    this.menu?.destroy();
    this.field?.destroy();
    this.element.remove();
  }

  private showContent(editing: boolean, draft?: DocData): void {
    this.field ??= new CommentField(this.editor, this.element, false, {
      onSend: (content) => this.send(content),
      onCancel: () => this.cancel(),
      onResize: () => this.handlers.onChange(),
    });
    this.field.show(draft ?? getCommentContent(this.comment), editing, { takesFocus: editing && !draft });
    this.handlers.onChange();
  }

  private send(content: DocData): void {
    const { comment, editor } = this;
    if (isEmptyComment(content)) {
      this.showContent(false);
      return this.delete();
    }
    editor.updateCommentText(comment.id, content, comment);
    this.showContent(false);
    // The card may have stayed only for what was being typed.
    editor.updateCommentsCore();
    editor.callbacks.onSendComment?.(editor, comment, content.blocks);
  }

  private delete(): void {
    const { comment, editor } = this;
    if (editor.doc?.data().comments?.[comment.id]) editor.deleteComment(comment.id);
    else editor.updateCommentsCore();
  }

  private createHead(): HTMLElement {
    const { comment, editor } = this;
    const { disableReply, disableEdit } = editor.options.commentsOptions ?? {};
    const head = createAuthorLine(editor, comment);
    const tools = createElement("div", [COMMENT_CLASS.TOOLS], head);
    if (!disableReply) {
      const reply = () => this.handlers.onReply(this.comment);
      createIconButton(tools, COMMENT_CLASS.REPLY, Icons.commentIcon, t("comment.reply"), reply);
    }
    if (!disableEdit && comment.userId === editor.auth.userId) {
      const open = () => this.showMenu(more, tools);
      const more = createIconButton(tools, COMMENT_CLASS.MORE_HANDLE, Icons.moreIcon, t("comment.more"), open);
    }
    return head;
  }

  private showMenu(button: HTMLElement, tools: HTMLElement): void {
    this.menu?.destroy();
    const menu = (this.menu = new Popover());
    const closing = (action: () => void) => () => {
      menu.hide(true);
      action();
    };
    const content = createElement("div", ["comment-item-handle"]);
    content.append(
      createMoreMenuItem(
        t("comment.edit"),
        Icons.editIcon,
        COMMENT_CLASS.EDIT,
        closing(() => {
          this.handlers.onEdit();
          this.edit();
        }),
      ),
      createMoreMenuItem(
        t("comment.delete"),
        Icons.deleteIcon,
        COMMENT_CLASS.DELETE,
        closing(() => this.delete()),
      ),
    );
    tools.classList.add(EDITOR_CLASS.ACTIVE);
    menu.on("hide", () => tools.classList.remove(EDITOR_CLASS.ACTIVE));
    menu.create({
      ...this.editor.options.popover,
      commandTarget: this.editor.rootContainer(),
      popoverTarget: button,
      content,
      theme: "popover-comment",
      placement: "bottom-end",
      trigger: "manual",
      hideOnClick: true,
      interactive: true,
      arrow: true,
      delay: [0, 50],
    });
  }
}
