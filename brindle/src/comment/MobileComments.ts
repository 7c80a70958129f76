import type { Disposer } from "../../../base/index.ts";
import type { DocData } from "../../../commons/index.ts";
import { getParentBlock } from "../blocks/container/navigation.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { t } from "../locale/i18n.ts";
import { animatedScrollTo, createElement, getScrollContainer } from "../utils/dom.ts";
import { getAllCommentTarget } from "./anchors.ts";
import { COMMENT_CLASS } from "./COMMENT_CLASS.ts";
import type { CommentGroup } from "./CommentGroup.ts";
import { MOBILE_COMMENT_CLASS } from "./MOBILE_COMMENT_CLASS.ts";
import { MobileCommentGroup } from "./MobileCommentGroup.ts";
import { MobileReplyBar } from "./MobileReplyBar.ts";
import { sendReply } from "./ReplyEditor.ts";

/** How far a page has to be pulled beyond its end to turn it, in px. */
const PULL_THRESHOLD = 20;
const TURN_MS = 500;
const NOTICE_MS = 3000;
const NOTICE_FADE_MS = 250;
const ANCHOR_SCROLL_MS = 200;

const { GROUP_ABSTRACT, REPLY_COMMENT_CONTAINER } = MOBILE_COMMENT_CLASS;
/** A tap on anything else closes the list. */
const CONTENT_SELECTOR = `.${GROUP_ABSTRACT}, .${COMMENT_CLASS.ITEM}, .${REPLY_COMMENT_CONTAINER}`;

/** A page that scrolls as a whole would move under the finger. It stands still, and the note scrolls in its place. */
function pinPage(editor: Editor): Disposer {
  const page = document.documentElement;
  if (getScrollContainer(editor.rootElement) !== page) return () => {};
  const { scrollTop } = page;
  const scroller = editor.options.commentsOptions?.scrollContainerForMobile ?? editor.editorElement;
  const pin = (on: boolean) => {
    document.body.classList.toggle(EDITOR_CLASS.HIDE_SCROLLBAR, on);
    scroller.classList.toggle(EDITOR_CLASS.SHOW_MOBILE_COMMENT, on);
  };
  page.scrollTop = 0;
  pin(true);
  scroller.scrollTop = scrollTop;
  return () => {
    pin(false);
    page.scrollTop = scrollTop;
  };
}

/** Into the upper half of the screen, which a page of the list leaves free. */
function scrollItemIntoViewForMobile(editor: Editor, anchor: HTMLElement): void {
  editor.settleHeights();
  const scroller = getScrollContainer(editor.rootElement);
  const area = scroller.getBoundingClientRect();
  const { top, bottom } = anchor.getBoundingClientRect();
  if (top > area.top && bottom < area.top + area.height / 2) return;
  void animatedScrollTo(scroller, scroller.scrollTop + Math.floor(top - area.top - area.height / 4), ANCHOR_SCROLL_MS);
}

/**
 * The comments of a note on a phone, over the whole screen: a column with a page for each thread, of which one is on
 * show. Pulling that page beyond its top or bottom turns to the thread before or after it.
 */
export class MobileComments {
  private readonly rootContainer = createElement("div", [COMMENT_CLASS.MOBILE_ROOT], document.body);
  private readonly column: HTMLElement;
  private readonly pullInfoContainer: HTMLElement;
  private readonly pullInfo: HTMLElement;
  private readonly hidePullInfo: () => void;
  private readonly hidePullInfoContainer: ReturnType<Editor["debounced"]>;
  private readonly replyBar: MobileReplyBar;
  private readonly pages = new Map<CommentGroup, MobileCommentGroup>();
  private groups: readonly CommentGroup[] = [];
  /** Null while the list is closed. The block is where a reply goes should its thread be deleted before it is sent. */
  private shown: { group: CommentGroup; page: MobileCommentGroup; blockId: string | undefined } | null = null;
  /** Whether the note was read-only before the list opened. */
  private curReadOnly = false;
  private unpinPage: Disposer | null = null;

  constructor(
    private readonly editor: Editor,
    private readonly onHighlight: (group: CommentGroup | null) => void,
  ) {
    const root = this.rootContainer;
    Object.assign(root, { id: `mobile-comment-${Date.now()}`, role: "dialog", ariaLabel: t("comment.show") });
    createElement("div", [MOBILE_COMMENT_CLASS.BG_MASK], root);
    const groupsContainer = createElement("div", [MOBILE_COMMENT_CLASS.GROUPS_CONTAINER], root);
    this.column = createElement("div", [MOBILE_COMMENT_CLASS.GROUPS_SCROLL_CONTAINER], groupsContainer);
    this.pullInfoContainer = createElement("div", [MOBILE_COMMENT_CLASS.PULL_INFO_CONTAINER], root);
    this.pullInfo = createElement("div", [MOBILE_COMMENT_CLASS.PULL_INFO], this.pullInfoContainer);
    this.pullInfo.role = "status";
    this.hidePullInfoContainer = editor.debounced(
      () => this.pullInfoContainer.classList.remove(EDITOR_CLASS.ACTIVE),
      NOTICE_FADE_MS,
    );
    this.hidePullInfo = editor.debounced(() => {
      this.pullInfo.classList.remove(EDITOR_CLASS.ACTIVE);
      this.hidePullInfoContainer();
    }, NOTICE_MS);
    // A deleted thread may have stayed only for what was being typed.
    this.replyBar = new MobileReplyBar(
      (content) => this.handleReplyComment(content),
      () => editor.updateComments(),
    );
    root.append(this.replyBar.element);
    root.onclick = (event) => this.handleClickMask(event);
  }

  /** Somebody has typed into this thread and not sent it yet. */
  hasDraft(group: CommentGroup): boolean {
    return group === this.shown?.group && (!this.replyBar.isEmpty || this.shown.page.hasDraft);
  }

  /** @param groups In the order of the note. */
  update(groups: readonly CommentGroup[]): void {
    this.groups = groups;
    for (const [group, page] of this.pages) {
      if (groups.includes(group)) continue;
      this.pages.delete(group);
      page.destroy();
    }
    for (const [index, group] of groups.entries()) {
      const page = this.pages.get(group) ?? this.createMobileCommentGroup(group);
      // By style: a page that is moved in the tree loses the focus, and how far it was scrolled.
      page.element.style.order = String(index);
      page.update(group.comments);
    }
    if (this.shown && groups.includes(this.shown.group)) this.moveColumn(this.shown.group, 0);
    else this.hide();
  }

  /** With `editsCommentId` that comment, a new one, opens for writing. */
  show(group: CommentGroup, { editsCommentId = "" } = {}): void {
    const { editor } = this;
    if (!this.shown) {
      this.curReadOnly = editor.readonly;
      this.unpinPage = pinPage(editor);
      this.rootContainer.classList.add(EDITOR_CLASS.ACTIVE);
      // The keyboard must not come up for the note behind the mask. Where reading forbids commenting, the mask alone
      // has to do.
      if (!editor.options.commentsOptions?.disableForReadonly) editor.setReadOnly(true);
    }
    this.scrollToGroup(group, 0);
    this.shown?.page.edit(editsCommentId);
  }

  destroy(): void {
    this.unpinPage?.();
    for (const page of this.pages.values()) page.destroy();
    this.rootContainer.remove();
  }

  private hide(): void {
    const { shown } = this;
    if (!shown) return;
    this.shown = null;
    this.rootContainer.classList.remove(EDITOR_CLASS.ACTIVE);
    this.replyBar.clear();
    this.onHighlight(null);
    if (!this.curReadOnly) this.editor.setReadOnly(false);
    this.unpinPage?.();
    this.unpinPage = null;
    if (this.pages.has(shown.group)) shown.page.leave();
  }

  private createMobileCommentGroup(group: CommentGroup): MobileCommentGroup {
    const page = new MobileCommentGroup(this.editor, group.comments, {
      onRelease: (pullPx) => this.handleRelease(pullPx),
      onChange: () => this.updateReplyBar(),
    });
    this.pages.set(group, page);
    this.column.append(page.element);
    return page;
  }

  private scrollToGroup(group: CommentGroup, durationMs: number): void {
    const page = this.pages.get(group);
    const previous = this.shown?.page;
    if (!page || page === previous) return;
    const [anchor] = getAllCommentTarget(this.editor, group.groupId);
    this.shown = { group, page, blockId: getParentBlock(anchor)?.id };
    previous?.leave();
    page.enter();
    this.moveColumn(group, durationMs);
    this.updateReplyBar();
    this.onHighlight(group);
    if (anchor) scrollItemIntoViewForMobile(this.editor, anchor);
  }

  private moveColumn(group: CommentGroup, durationMs: number): void {
    this.column.style.transitionDuration = `${durationMs}ms`;
    this.column.style.translate = `0 ${-100 * this.groups.indexOf(group)}%`;
  }

  private updateReplyBar(): void {
    const { editor, shown, replyBar } = this;
    const takesReply = editor.isCommentable() && !editor.options.commentsOptions?.disableReply;
    replyBar.element.classList.toggle(EDITOR_CLASS.ACTIVE, !replyBar.isEmpty || (takesReply && !shown?.page.isEditing));
  }

  private handleClickMask(event: MouseEvent): void {
    // The path, not the target: a click may have taken its target off the page.
    const isOnContent = event.composedPath().some((node) => node instanceof Element && node.matches(CONTENT_SELECTOR));
    if (!isOnContent && this.shown && !this.hasDraft(this.shown.group)) this.hide();
  }

  private handleRelease(pullPx: number): void {
    const { shown } = this;
    const threshold = this.editor.options.commentsOptions?.pullThreshold ?? PULL_THRESHOLD;
    if (!shown || Math.abs(pullPx) <= threshold || this.hasDraft(shown.group)) return;
    const neighbour = this.groups[this.groups.indexOf(shown.group) - Math.sign(pullPx)];
    if (neighbour) this.scrollToGroup(neighbour, TURN_MS);
    else this.showPullInfo(pullPx > 0 ? "pullDown" : "pullUp");
  }

  private showPullInfo(direction: "pullDown" | "pullUp"): void {
    this.hidePullInfoContainer.cancel();
    this.pullInfoContainer.classList.add(EDITOR_CLASS.ACTIVE);
    this.pullInfo.textContent = t(direction === "pullDown" ? "comment.isFirst" : "comment.isLast");
    this.pullInfo.classList.add(EDITOR_CLASS.ACTIVE);
    this.hidePullInfo();
  }

  private handleReplyComment(content: DocData): void {
    const { editor, shown } = this;
    if (!shown || !editor.loaded || !editor.isCommentable()) return;
    sendReply(editor, shown.group.comments[0], content, shown.blockId);
    this.replyBar.clear();
    shown.page.scrollToEnd();
  }
}
