import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { t } from "../locale/i18n.ts";
import { animatedScrollTo, createElement, getScrollContainer } from "../utils/dom.ts";
import { getAllCommentTarget } from "./anchors.ts";
import { COMMENT_CLASS } from "./COMMENT_CLASS.ts";
import type { CommentGroup } from "./CommentGroup.ts";
import { CommentItem } from "./CommentItem.ts";

/** How far a page has to be pulled beyond its end to turn it, in px. */
const PULL_THRESHOLD = 20;
const NOTICE_MS = 3000;
const SCROLL_MS = 200;

/**
 * The comments of a note on a phone: one thread at a time over the lower half of the screen. Pulling the page beyond
 * its top or bottom turns to the thread before or after it.
 */
export class MobileComments {
  private readonly root = createElement("div", [COMMENT_CLASS.MOBILE_ROOT], document.body);
  private readonly page: HTMLElement;
  private readonly content: HTMLElement;
  private readonly abstract: HTMLElement;
  private readonly notice: HTMLElement;
  private readonly items = new Map<string, CommentItem>();
  private groups: readonly CommentGroup[] = [];
  private shown: CommentGroup | null = null;
  private wasReadonly = false;
  private touchStart = { y: 0, scrollTop: 0 };
  private readonly hideNotice: () => void;

  constructor(
    private readonly editor: Editor,
    private readonly onHighlight: (group: CommentGroup | null) => void,
  ) {
    createElement("div", ["mobile-comments-mask"], this.root);
    const pager = createElement("div", ["mobile-comment-groups-container"], this.root);
    this.page = createElement("div", ["mobile-comment-group-container"], pager);
    this.content = createElement("div", ["mobile-comment-group-scroll-container"], this.page);
    createElement("div", ["mobile-comment-group-space"], this.content);
    this.abstract = createElement("div", ["mobile-comment-group-abstract"], this.content);
    const holder = createElement("div", ["mobile-comment-pull-info-container"], this.root);
    this.notice = createElement("div", ["mobile-comment-pull-info"], holder);
    this.hideNotice = editor.debounced(() => this.notice.classList.remove(EDITOR_CLASS.ACTIVE), NOTICE_MS);

    this.root.onclick = (event) => {
      const kept = new Set<EventTarget>([this.abstract, ...[...this.items.values()].map((item) => item.element)]);
      if (!event.composedPath().some((target) => kept.has(target)) && !this.hasDraft()) this.hide();
    };
    this.page.addEventListener("touchstart", ({ changedTouches }) => {
      this.touchStart = { y: changedTouches[0]?.clientY ?? 0, scrollTop: this.page.scrollTop };
    });
    this.page.addEventListener("touchend", ({ changedTouches }) => this.handleRelease(changedTouches[0]?.clientY ?? 0));
  }

  update(groups: readonly CommentGroup[]): void {
    this.groups = groups;
    if (this.shown && groups.includes(this.shown)) this.showItems(this.shown);
    else this.hide();
  }

  show(group: CommentGroup, { editsCommentId = "" } = {}): void {
    const { editor } = this;
    if (!this.shown) this.wasReadonly = editor.readonly;
    this.shown = group;
    // The keyboard must not come up for the note behind the mask.
    if (!editsCommentId) editor.setReadOnly(true);
    this.root.classList.add(EDITOR_CLASS.ACTIVE);
    this.page.dataset.groupId = group.groupId;
    this.abstract.textContent = group.comments[0].abstract;
    this.showItems(group);
    this.items.get(editsCommentId)?.edit();
    this.page.scrollTop = 0;
    this.onHighlight(group);
    this.scrollToAnchor(group);
  }

  destroy(): void {
    for (const item of this.items.values()) item.destroy();
    this.root.remove();
  }

  private hasDraft(): boolean {
    return [...this.items.values()].some((item) => item.hasDraft);
  }

  private hide(): void {
    if (!this.shown) return;
    this.shown = null;
    this.root.classList.remove(EDITOR_CLASS.ACTIVE);
    this.editor.setReadOnly(this.wasReadonly);
    this.onHighlight(null);
    for (const item of this.items.values()) {
      if (item.isEditing) item.cancel();
      item.destroy();
    }
    this.items.clear();
  }

  private showItems({ comments }: CommentGroup): void {
    for (const [id, item] of this.items) {
      if (comments.some((comment) => comment.id === id)) continue;
      this.items.delete(id);
      item.destroy();
    }
    for (const comment of comments) {
      const item = this.items.get(comment.id) ?? new CommentItem(this.editor, comment, { onReply() {}, onChange() {} });
      this.items.set(comment.id, item);
      if (!item.element.isConnected) this.content.append(item.element);
      item.update(comment);
      item.reveal();
    }
  }

  /** Into the upper half, which the page leaves free. */
  private scrollToAnchor({ groupId }: CommentGroup): void {
    const [anchor] = getAllCommentTarget(this.editor, groupId);
    const { scrollContainerForMobile } = this.editor.options.commentsOptions ?? {};
    const scroller = scrollContainerForMobile ?? getScrollContainer(this.editor.rootElement);
    const { top = 0, bottom = 0 } = anchor?.getBoundingClientRect() ?? {};
    if (anchor && (top < 0 || bottom > innerHeight / 2))
      void animatedScrollTo(scroller, scroller.scrollTop + top - innerHeight / 4, SCROLL_MS);
  }

  private handleRelease(y: number): void {
    const { page, shown, touchStart } = this;
    const threshold = this.editor.options.commentsOptions?.pullThreshold ?? PULL_THRESHOLD;
    const wantedScrollTop = touchStart.scrollTop + touchStart.y - y;
    const isPulledDown = wantedScrollTop < -threshold;
    const isPulledUp = wantedScrollTop > page.scrollHeight - page.clientHeight + threshold;
    if (!shown || !(isPulledDown || isPulledUp) || [...this.items.values()].some((item) => item.isEditing)) return;
    const neighbour = this.groups[this.groups.indexOf(shown) + (isPulledDown ? -1 : 1)];
    if (neighbour) return this.show(neighbour);
    this.notice.textContent = t(isPulledDown ? "comment.isFirst" : "comment.isLast");
    this.notice.classList.add(EDITOR_CLASS.ACTIVE);
    this.hideNotice();
  }
}
