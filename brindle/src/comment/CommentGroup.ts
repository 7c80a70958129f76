import type { CommentData } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { t } from "../locale/i18n.ts";
import { createButton, createElement } from "../utils/dom.ts";
import { Icons } from "../utils/icons.ts";
import { COMMENT_CLASS } from "./COMMENT_CLASS.ts";
import { createIconButton } from "./commentElements.ts";
import { CommentItem } from "./CommentItem.ts";
import { hasDraft, keepDraft, takeDraft } from "./drafts.ts";
import { ReplyEditor } from "./ReplyEditor.ts";

/** Oldest comment first. */
export type Thread = readonly [CommentData, ...CommentData[]];

interface GroupHandlers {
  onSelect(group: CommentGroup): void;
  onSwitch(group: CommentGroup, step: 1 | -1): void;
  onResize(): void;
}

/** One thread in the panel: a card while the panel is open, else a badge. */
export class CommentGroup {
  readonly groupId: string;
  readonly element = createElement("div", [COMMENT_CLASS.GROUP_CONTAINER, COMMENT_CLASS.WAITING_SHOW]);
  readonly badge = createElement("div", [COMMENT_CLASS.COMMENT_COUNT], this.element);
  /** In px from the top of the column, once it has been placed. */
  top: number | undefined;
  private readonly card = createElement("div", [COMMENT_CLASS.GROUP_LAYER], this.element);
  private readonly topTool: HTMLElement;
  private readonly previousButton: HTMLButtonElement;
  private readonly nextButton: HTMLButtonElement;
  private readonly items = new Map<string, CommentItem>();
  private reply: ReplyEditor | null = null;

  constructor(
    private readonly editor: Editor,
    public comments: Thread,
    private readonly handlers: GroupHandlers,
  ) {
    const [{ groupId, abstract }] = comments;
    this.groupId = this.element.dataset.groupId = groupId;
    this.element.id = `comment_group_${groupId}`;
    this.element.role = "group";
    this.element.ariaLabel = abstract;
    this.element.tabIndex = -1;
    this.element.addEventListener("focusout", ({ target }) => queueMicrotask(() => this.takeFocusOf(target)));
    this.element.onclick = ({ target }) => {
      if (target instanceof Element && !target.closest("button")) handlers.onSelect(this);
    };
    if (!editor.options.commentsOptions?.disableQuickReply) {
      const quickReply = createButton(
        t("comment.quicklyReply"),
        ["editor-text-button", "comment-quickly-reply"],
        this.card,
      );
      quickReply.onclick = () => this.openReply(this.comments[0], true);
    }
    this.topTool = createElement("div", ["comment-top-tool-container"], this.card);
    createElement("div", [COMMENT_CLASS.QUOTE_CONTAINER], this.topTool).textContent = abstract;
    const switches = createElement("div", [COMMENT_CLASS.SWITCH_CONTAINER], this.topTool);
    const createSwitch = (className: string, icon: string, label: string, step: 1 | -1) =>
      createIconButton(switches, className, icon, label, () => handlers.onSwitch(this, step));
    this.previousButton = createSwitch(COMMENT_CLASS.PRE_COMMENT, Icons.preCommentIcon, t("comment.previous"), -1);
    this.nextButton = createSwitch(COMMENT_CLASS.NEXT_COMMENT, Icons.nextCommentIcon, t("comment.next"), 1);
  }

  /** A field is open here, if only for the first letter. */
  get isEditing(): boolean {
    return this.reply !== null || [...this.items.values()].some((item) => item.isEditing);
  }

  /** Somebody has typed here and not sent it yet. */
  get hasDraft(): boolean {
    return Boolean(this.reply?.hasDraft) || [...this.items.values()].some((item) => item.hasDraft);
  }

  update(comments: Thread): void {
    this.comments = comments;
    for (const [id, item] of this.items) {
      if (comments.some((comment) => comment.id === id)) continue;
      this.items.delete(id);
      item.destroy();
    }
    let previous = this.topTool;
    for (const comment of comments) {
      const item = this.items.get(comment.id) ?? this.createItem(comment);
      if (!item.element.parentElement) previous.after(item.element);
      item.update(comment);
      previous = item.element;
    }
  }

  updateSwitchButton(isFirst: boolean, isLast: boolean): void {
    this.previousButton.classList.toggle("disabled", (this.previousButton.disabled = isFirst));
    this.nextButton.classList.toggle("disabled", (this.nextButton.disabled = isLast));
  }

  /** Whether its author left the note with something typed here. */
  get hasKeptDraft(): boolean {
    const { editor, groupId, comments } = this;
    return hasDraft(editor, groupId, "reply") || comments.some(({ id }) => hasDraft(editor, id, "comment"));
  }

  /** Call when the card is on show. */
  reveal(): void {
    for (const item of this.items.values()) item.reveal();
    const draft = this.reply ? undefined : takeDraft(this.editor, this.groupId, "reply");
    if (!draft) return;
    this.reply = this.createReply(this.comments.find(({ id }) => id === draft.answeredId) ?? this.comments[0]);
    this.reply.resume(draft.content);
    this.handleChange();
  }

  edit(commentId: string): void {
    this.items.get(commentId)?.edit();
  }

  /** When the highlight leaves. Editors with something in them stay open. */
  closeEmptyEditors(): void {
    if (this.reply && !this.reply.hasDraft) this.closeReply();
    for (const item of this.items.values()) if (item.isEditing && !item.hasDraft) item.cancel();
  }

  keepDrafts(): void {
    const { reply } = this;
    if (reply?.hasDraft && reply.content)
      keepDraft(this.editor, this.groupId, "reply", { content: reply.content, answeredId: reply.answered.id });
    for (const item of this.items.values()) item.keepDraft();
  }

  destroy(): void {
    this.keepDrafts();
    this.reply?.destroy();
    for (const item of this.items.values()) item.destroy();
    this.element.remove();
  }

  private createItem(comment: CommentData): CommentItem {
    const item = new CommentItem(this.editor, comment, {
      onReply: (answered) => this.openReply(answered, false),
      onEdit: () => this.handlers.onSelect(this),
      onChange: () => this.handleChange(),
    });
    this.items.set(comment.id, item);
    return item;
  }

  /** When a sent or cancelled text has no field any more, Tab goes on from its card. */
  private takeFocusOf(field: EventTarget | null): void {
    const isGone = field instanceof HTMLElement && !(field.isConnected && field.contentEditable !== "false");
    if (isGone && document.activeElement === document.body) this.element.focus({ preventScroll: true });
  }

  private openReply(answered: CommentData, startsEmpty: boolean): void {
    this.handlers.onSelect(this);
    this.reply ??= this.createReply(answered);
    this.reply.open(startsEmpty ? null : answered);
    this.handleChange();
  }

  private createReply(answered: CommentData): ReplyEditor {
    return new ReplyEditor(this.editor, this.card, answered, {
      onResize: () => this.handleChange(),
      onClose: () => this.closeReply(),
    });
  }

  private closeReply(): void {
    this.reply?.destroy();
    this.reply = null;
    this.handleChange();
    // The card may have stayed only for what was being typed.
    this.editor.updateComments();
  }

  private handleChange(): void {
    this.element.classList.toggle(COMMENT_CLASS.GROUP_EDITING, this.isEditing);
    this.handlers.onResize();
  }
}
