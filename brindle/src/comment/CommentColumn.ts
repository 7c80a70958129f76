import { getFoldingHeading } from "../blocks/HeadingBlock.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { createElement, getScrollContainer } from "../utils/dom.ts";
import { findAnchors } from "./anchors.ts";
import { COMMENT_CLASS } from "./COMMENT_CLASS.ts";
import type { CommentGroup } from "./CommentGroup.ts";
import { layoutBadges, layoutCards } from "./layoutGroups.ts";

const BADGE_HEIGHT_PX = 16;
const BOTTOM_SPACE_PX = 30;
/** Kept above the first card when the column is pulled down, and the step by which a turn of the wheel pulls it. */
const TOP_SPACE_PX = 20;

/** The part of the panel that holds the threads, each level with what it is about. */
export class CommentColumn {
  readonly element = createElement("div", [COMMENT_CLASS.GROUPS_CONTAINER]);
  private shiftPx = 0;

  constructor(private readonly editor: Editor) {}

  /** Measures everything before it moves anything, so the page is laid out once. */
  layOut(groups: readonly CommentGroup[], start: CommentGroup | null, isMini: boolean): void {
    // In a background tab everything measures 0; coming back is a resize.
    if (this.element.getClientRects().length === 0) return;
    const anchors = findAnchors(this.editor);
    const scale = this.editor.getCurrentScale();
    const origin = this.element.getBoundingClientRect().top - this.shiftPx * scale;
    const boxes = groups.map(({ groupId, element, top, comments }) => {
      const found = anchors.get(groupId) ?? [];
      // An anchor under a folded heading has no box: the heading stands for it.
      const anchor = found.find((each) => each.getClientRects().length > 0) ?? found.map(getFoldingHeading)[0];
      // The note's first line lies beside the panel's head.
      const anchorTop = anchor ? Math.max(0, (anchor.getBoundingClientRect().top - origin) / scale) : undefined;
      return { anchorTop, top, height: isMini ? BADGE_HEIGHT_PX : element.offsetHeight, count: comments.length };
    });
    const places = isMini
      ? layoutBadges(boxes)
      : layoutCards(boxes, start ? groups.indexOf(start) : 0).map((top) => ({ top, count: 1 }));

    this.shift(0);
    let bottom = 0;
    for (const [index, group] of groups.entries()) {
      const { top = 0, count = 0 } = places[index] ?? {};
      group.top = top;
      group.element.style.top = `${group.top}px`;
      group.element.classList.toggle(EDITOR_CLASS.HIDDEN, count === 0);
      group.element.classList.remove(COMMENT_CLASS.WAITING_SHOW);
      if (isMini) group.badge.textContent = String(count);
      bottom = group.top + (boxes[index]?.height ?? 0) + BOTTOM_SPACE_PX;
    }
    this.element.style.height = `${bottom}px`;
  }

  /** Turning the wheel on at the top of the note brings down the cards that were pushed above it. */
  handleWheel(event: WheelEvent, firstTopPx: number): void {
    const isPushedUp = firstTopPx < TOP_SPACE_PX && this.shiftPx < Math.abs(firstTopPx) + TOP_SPACE_PX;
    if (event.deltaY < 0 && isPushedUp && getScrollContainer(this.editor.rootElement).scrollTop === 0)
      this.shift(this.shiftPx + TOP_SPACE_PX);
  }

  private shift(px: number): void {
    this.shiftPx = px;
    this.element.style.transform = px ? `translateY(${px}px)` : "";
  }
}
