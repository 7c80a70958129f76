import { Owner } from "../../../base/index.ts";
import type { CommentData } from "../../../commons/index.ts";
import { COMMENTS_RESIZE_EVENT } from "../core/EditorEventListener.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { CommentsContainer as CommentsContainerBase } from "../interface/widgets.ts";
import { t } from "../locale/i18n.ts";
import { listen } from "../ui/listen.ts";
import { createElement, getScrollContainer, scrollIntoView } from "../utils/dom.ts";
import { Icons } from "../utils/icons.ts";
import { getAllCommentTarget, getAnchorGroupIds, getHighlightRules } from "./anchors.ts";
import { COMMENT_CLASS } from "./COMMENT_CLASS.ts";
import { CommentColumn } from "./CommentColumn.ts";
import { createIconButton } from "./commentElements.ts";
import { CommentGroup, type Thread } from "./CommentGroup.ts";
import { getSelectedGroupIds } from "./getSelectedGroupIds.ts";
import { MobileComments } from "./MobileComments.ts";

const SETTLE_MS = 100;
/** As long as people take for a double-click. */
const DOUBLE_CLICK_MS = 500;
/** In a narrower editor the open panel would leave no word of the note. It then opens only for who asks for it. */
const MIN_EDITOR_PX = 480;
/** The open panel can make the note so tall that it gets a scrollbar, and must not close for that again. */
const SCROLLBAR_PX = 20;

function isThread(comments: readonly CommentData[]): comments is Thread {
  return comments.length > 0;
}

/**
 * The panel beside a note. An editor makes it when its note first has a comment, and keeps it through reloads, so that
 * a lost connection costs nobody what they were typing.
 */
export class CommentsContainer extends CommentsContainerBase {
  readonly rootElement: HTMLElement;
  /** Lays the threads out after a pause in its calls. */
  readonly fixGroupsPosition: () => void;
  private readonly followSelection: ReturnType<Editor["debounced"]>;
  private readonly countElement: HTMLElement;
  private readonly hideButton: HTMLElement;
  /** All that shows of a closed panel. */
  private readonly badge: HTMLElement;
  private readonly column: CommentColumn;
  private readonly highlightStyle = Object.assign(createElement("style"), { id: "comment-highlight" });
  private readonly mobileComments: MobileComments | null;
  private readonly resources = new Owner();
  /** In the order of the note. */
  private groups: CommentGroup[] = [];
  private highlighted: CommentGroup | null = null;
  private isOpen = false;
  /** Of the editor, when it was last looked at. */
  private widthPx: number;
  /** Was closed for want of room, and opens again with it. */
  private isFolded = false;

  constructor(private readonly editor: Editor) {
    super();
    this.fixGroupsPosition = editor.debounced(() => this.layOut(), SETTLE_MS);
    this.followSelection = editor.debounced(() => this.highlightSelected(), SETTLE_MS);
    this.rootElement = createElement("div", [COMMENT_CLASS.ROOT, COMMENT_CLASS.MINI], editor.rootElement);
    const head = createElement("div", [COMMENT_CLASS.HEAD], this.rootElement);
    head.classList.toggle(EDITOR_CLASS.HIDDEN, Boolean(editor.options.isMobile));
    this.countElement = createElement("span", [COMMENT_CLASS.COMMENT_COUNT], head);
    const hide = () => this.handleHide();
    this.hideButton = createIconButton(head, "comment-hide-button", Icons.closeIcon, t("comment.hide"), hide);
    const show = () => this.handleShow();
    this.badge = createIconButton(
      head,
      COMMENT_CLASS.MINI_BUTTON_CONTAINER,
      Icons.commentIcon,
      t("comment.show"),
      show,
    );
    this.column = new CommentColumn(editor);
    this.rootElement.append(this.column.element);
    this.mobileComments = editor.options.isMobile ? new MobileComments(editor, (group) => this.highlight(group)) : null;

    const handleWheel = (event: WheelEvent) => this.isOpen && this.column.handleWheel(event, this.groups[0]?.top ?? 0);
    this.widthPx = editor.rootElement.clientWidth;
    this.resources.own(listen(editor.rootElement, "wheel", handleWheel, { passive: true }));
    this.resources.own(listen(editor.rootContainer(), "click", (event) => this.handleNoteClick(event)));
    this.resources.own(listen(window, "pagehide", () => this.groups.forEach((group) => group.keepDrafts())));
    this.resources.own(editor.addEventListener("resize", () => this.handleResize()));
  }

  isVisible(): boolean {
    return this.isOpen;
  }

  handleShow(): void {
    if (!this.isOpen && !this.mobileComments && this.groups.length > 0) this.show(true);
  }

  handleHide(): void {
    if (!this.isOpen) return;
    this.followSelection.cancel();
    this.highlight(null);
    this.show(false);
  }

  /** Brings the panel in line with the note. A thread that has gone keeps its card while somebody writes on it. */
  update(threads: readonly (readonly CommentData[])[]): void {
    const old = new Map(this.groups.map((group) => [group.groupId, group]));
    const groups = threads.filter(isThread).map((thread) => {
      const group = old.get(thread[0].groupId) ?? this.createGroup(thread);
      old.delete(group.groupId);
      group.update(thread);
      return group;
    });
    for (const group of old.values()) {
      if (group.hasDraft || this.mobileComments?.hasDraft(group)) groups.splice(this.groups.indexOf(group), 0, group);
      else group.destroy();
    }
    const wasEmpty = this.groups.length === 0;
    this.groups = groups;
    if (this.highlighted && !groups.includes(this.highlighted)) this.mark(null);
    this.arrangeElements();
    this.countElement.textContent = t("comment.count", { num: groups.length });
    this.badge.ariaLabel = `${t("comment.show")} (${groups.length})`;
    this.mobileComments?.update(groups);
    if (wasEmpty !== (groups.length === 0))
      this.show(!this.mobileComments && groups.some((group) => group.hasKeptDraft));
    else this.layOut();
  }

  editComment(groupId: string, commentId: string): void {
    const group = this.groups.find((candidate) => candidate.groupId === groupId);
    if (!group) return;
    this.followSelection.cancel();
    if (this.mobileComments) return this.mobileComments.show(group, { editsCommentId: commentId });
    this.highlight(group);
    this.bringUp(group);
    group.edit(commentId);
    this.layOut();
  }

  /** Runs with every key, so the selection is read only after a pause. */
  handleSelectionChanged(): void {
    if (this.groups.length > 0 && !this.mobileComments) this.followSelection();
  }

  /** Call before the note closes. A comment that was never begun goes with it. */
  closeEmptyEditors(): void {
    for (const group of this.groups) group.closeEmptyEditors();
  }

  destroy(): void {
    this.resources.dispose();
    this.mobileComments?.destroy();
    for (const group of this.groups) group.destroy();
    this.rootElement.remove();
  }

  private createGroup(thread: Thread): CommentGroup {
    const select = (group: CommentGroup) => {
      if (this.mobileComments) return this.mobileComments.show(group);
      this.followSelection.cancel();
      if (group === this.highlighted) return;
      this.highlight(group);
      this.bringUp(group);
    };
    return new CommentGroup(this.editor, thread, {
      onSelect: select,
      onSwitch: (group, step) => select(this.groups[this.groups.indexOf(group) + step] ?? group),
      onResize: () => this.fixGroupsPosition(),
    });
  }

  /** Brings what the thread is about into view. In a long note an opening panel moves it far. */
  private bringUp({ groupId }: CommentGroup): void {
    this.editor.settleHeights();
    scrollIntoView(getAllCommentTarget(this.editor, groupId)[0], true);
  }

  private hasRoom(sparePx = 0): boolean {
    return this.editor.rootElement.clientWidth >= MIN_EDITOR_PX + sparePx;
  }

  private handleResize(): void {
    const oldWidthPx = this.widthPx;
    this.widthPx = this.editor.rootElement.clientWidth;
    if (this.isFolded && this.hasRoom(SCROLLBAR_PX)) this.show(true);
    const hadRoom = oldWidthPx >= MIN_EDITOR_PX;
    if (hadRoom && !this.hasRoom() && this.isOpen && !this.groups.some((group) => group.isEditing)) {
      this.highlight(null);
      this.show(false);
      this.isFolded = true;
    }
    const written = this.groups.find(({ element }) => element.contains(document.activeElement));
    if (!written || !this.isOpen || this.widthPx === oldWidthPx) return this.fixGroupsPosition();
    // Its text has wrapped anew, and may be far from where it was.
    this.layOutAnew();
    scrollIntoView(written.element);
  }

  /** For the Tab key and for screen readers. The card with the caret is never moved: it would lose the focus. */
  private arrangeElements(): void {
    let next: HTMLElement | null = null;
    for (const [index, group] of [...this.groups.entries()].reverse()) {
      const { element } = group;
      const isInPlace = element.parentElement && element.nextElementSibling === next;
      if (!isInPlace && !element.contains(document.activeElement)) this.column.element.insertBefore(element, next);
      group.updateSwitchButton(index === 0, index === this.groups.length - 1);
      next = element;
    }
  }

  private show(open: boolean): void {
    const { editor } = this;
    const isActive = this.groups.length > 0;
    this.isOpen = open;
    this.isFolded = false;
    this.rootElement.classList.toggle(EDITOR_CLASS.ACTIVE, isActive);
    this.rootElement.classList.toggle(COMMENT_CLASS.MINI, !open);
    editor.rootElement.classList.toggle(EDITOR_CLASS.COMMENT_IS_ACTIVE, isActive);
    editor.rootElement.classList.toggle(EDITOR_CLASS.COMMENT_IS_MINI, isActive && !open);
    // In the note the caret would open the panel again.
    const { activeElement } = document;
    if (open && activeElement === this.badge) this.hideButton.focus();
    if (!open && this.rootElement.contains(activeElement)) this.badge.focus();
    editor.rootContainer().dispatchEvent(new Event(COMMENTS_RESIZE_EVENT));
    editor.callbacks.onUpdateLayout?.(editor, { comments: open });
    if (open) editor.settleHeights();
    editor.keepViewInPlace();
    this.layOutAnew();
  }

  /** Without a place to come from, no card glides to its own, away from who writes on it. */
  private layOutAnew(): void {
    for (const { element } of this.groups) element.style.top = "";
    this.layOut();
  }

  private layOut(): void {
    if (this.isOpen) for (const group of this.groups) group.reveal();
    this.column.layOut(this.groups, this.highlighted, !this.isOpen);
  }

  private highlightSelected(): void {
    const { editor } = this;
    if (!editor.hasFocus() || editor.isComposing()) return;
    // Once words are selected, the toolbar over them is to have its place before the pointer is there.
    const { collapsed } = editor.getSelectionDetail();
    const isClicking =
      collapsed && editor.lastEvent instanceof MouseEvent && Date.now() - editor.lastEventDateTime < DOUBLE_CLICK_MS;
    // An opening panel would move the text under a pointer that is still selecting.
    if (editor.isMouseDown() || (isClicking && !this.isOpen)) return void editor.later(this.followSelection);
    if (!this.isOpen && !this.hasRoom()) return;
    this.highlight(this.findGroup(getSelectedGroupIds(editor)));
  }

  /** A picture takes no caret, and neither does a finger. In words the caret may stand there already. */
  private handleNoteClick({ target }: MouseEvent): void {
    const anchor = target instanceof Element ? target.closest<HTMLElement>(`.${EDITOR_CLASS.COMMENT}`) : null;
    const group = anchor && this.findGroup(getAnchorGroupIds(anchor));
    if (!group) return;
    if (this.mobileComments) this.mobileComments.show(group);
    else if (anchor instanceof HTMLImageElement) this.highlightPicture(group, anchor);
    else this.followSelection();
  }

  /** An opening panel wraps the note anew, away from the pointer. */
  private highlightPicture(group: CommentGroup, picture: HTMLElement): void {
    const { top } = picture.getBoundingClientRect();
    this.highlight(group);
    getScrollContainer(this.editor.rootElement).scrollTop += picture.getBoundingClientRect().top - top;
  }

  /** Of several the highlighted one stays; else the first in the note wins. */
  private findGroup(ids: readonly unknown[]): CommentGroup | null {
    return [this.highlighted, ...this.groups].find((group) => group && ids.includes(group.groupId)) ?? null;
  }

  private highlight(group: CommentGroup | null): void {
    const previous = this.highlighted;
    if (group === previous) return;
    this.mark(group);
    if (group) this.handleShow();
    previous?.closeEmptyEditors();
    this.fixGroupsPosition();
  }

  private mark(group: CommentGroup | null): void {
    this.highlighted?.element.classList.remove(EDITOR_CLASS.ACTIVE);
    this.highlighted = group;
    if (!group) return this.highlightStyle.remove();
    group.element.classList.add(EDITOR_CLASS.ACTIVE);
    this.highlightStyle.textContent = getHighlightRules(this.editor, group.groupId);
    this.rootElement.append(this.highlightStyle);
  }
}
