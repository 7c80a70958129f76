import type { Editor } from "../editor/Editor.ts";
import { createElement } from "../utils/dom.ts";
import type { Thread } from "./CommentGroup.ts";
import { CommentItem } from "./CommentItem.ts";
import { followPull } from "./followPull.ts";
import { MOBILE_COMMENT_CLASS } from "./MOBILE_COMMENT_CLASS.ts";

interface PageHandlers {
  /** See `followPull`. */
  onRelease(pullPx: number): void;
  /** Whether one of its comments is being written may have changed. */
  onChange(): void;
}

/** One thread as a page of the list on a phone. Its comments get their editors when it is first turned to. */
export class MobileCommentGroup {
  readonly element = createElement("div", [MOBILE_COMMENT_CLASS.GROUP_CONTAINER]);
  private readonly content = createElement("div", [MOBILE_COMMENT_CLASS.GROUP_SCROLL_CONTAINER], this.element);
  private readonly abstract: HTMLElement;
  private readonly items = new Map<string, CommentItem>();

  constructor(
    private readonly editor: Editor,
    [{ groupId, abstract }]: Thread,
    private readonly handlers: PageHandlers,
  ) {
    Object.assign(this.element, { id: `mobile_comment_group_${groupId}`, inert: true });
    this.element.dataset.groupId = groupId;
    createElement("div", [MOBILE_COMMENT_CLASS.GROUP_SPACE], this.content);
    this.abstract = createElement("div", [MOBILE_COMMENT_CLASS.GROUP_ABSTRACT], this.content, abstract);
    followPull(this.element, this.content, (pullPx) => handlers.onRelease(pullPx));
  }

  get isEditing(): boolean {
    return [...this.items.values()].some((item) => item.isEditing);
  }

  get hasDraft(): boolean {
    return [...this.items.values()].some((item) => item.hasDraft);
  }

  update(comments: Thread): void {
    for (const [id, item] of this.items) {
      if (comments.some((comment) => comment.id === id)) continue;
      this.items.delete(id);
      item.destroy();
    }
    let previous = this.abstract;
    for (const comment of comments) {
      let item = this.items.get(comment.id);
      if (!item) {
        item = new CommentItem(this.editor, comment, {
          onReply() {},
          onEdit() {},
          onChange: () => this.handlers.onChange(),
        });
        item.element.id = `mobile_comment_item_${comment.id}`;
        this.items.set(comment.id, item);
        previous.after(item.element);
      }
      item.update(comment);
      if (!this.element.inert) item.reveal();
      previous = item.element;
    }
  }

  enter(): void {
    this.element.inert = false;
    for (const item of this.items.values()) item.reveal();
    this.element.scrollTop = 0;
  }

  /** A new comment that has stayed empty goes. */
  leave(): void {
    this.element.inert = true;
    for (const item of this.items.values()) if (item.isEditing) item.cancel();
  }

  edit(commentId: string): void {
    this.items.get(commentId)?.edit();
  }

  scrollToEnd(): void {
    this.element.scrollTop = this.element.scrollHeight;
  }

  destroy(): void {
    for (const item of this.items.values()) {
      item.keepDraft();
      item.destroy();
    }
    this.element.remove();
  }
}
