import { Owner } from "../../../base/index.ts";
import { getBlockPositionMarkingLine } from "../blocks/blockTools.ts";
import { getTopBlock } from "../blocks/container/navigation.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { getScrollContainer } from "../utils/dom.ts";
import { DragSnapshot } from "./DragSnapshot.ts";
import { type DraggedBlocks, findDropReference, removeMarkingLine } from "./dropTargets.ts";
import { getDragSet, getVisibleDragSet, hasContainers, moveBlocksAfter } from "./movedBlocks.ts";

const LEAST_MOVE_PX = 2;
const SCROLL_STEP_MS = 30;

/** One press of a handle, up to its release. */
interface Press {
  /** Others may have the block's element built anew meanwhile. */
  blockId: string;
  onMoved: ((block: HTMLElement) => void) | undefined;
  pointer: { x: number; y: number };
  scrollElement: HTMLElement;
  /** Takes back all that the press has put on the page. */
  owner: Owner;
  /** Set once the pointer has moved. */
  dragged?: DraggedBlocks;
  /** The blocks land after it. */
  reference: HTMLElement | null;
}

/** Moves blocks that are dragged by their handle. */
export class DragHandler {
  /** So near to the upper or lower edge, in pixels, the note scrolls. */
  static readonly SCROLL_CRITICAL = 30;
  /** In pixels a step. */
  static readonly SCROLL_SPEED = 10;

  private readonly dragSnapshot: DragSnapshot;
  private press: Press | null = null;

  constructor(private readonly editor: Editor) {
    this.dragSnapshot = new DragSnapshot(editor);
  }

  /** Call on a press. Nothing shows before the pointer moves. */
  startDrag(event: MouseEvent, block: HTMLElement, onMoved?: (block: HTMLElement) => void): void {
    const { editor } = this;
    this.stop();
    if (editor.isTitleBlock(block) || !editor.isBlockWritable(block)) return;
    const press: Press = {
      blockId: block.id,
      onMoved,
      pointer: { x: event.clientX, y: event.clientY },
      scrollElement: getScrollContainer(editor.rootContainer()),
      owner: new Owner(),
      reference: null,
    };
    this.press = press;
    const listening = new AbortController();
    press.owner.own(() => listening.abort());
    const options = { signal: listening.signal };
    window.addEventListener("mousemove", (move) => this.handleDragging(press, move), options);
    window.addEventListener("mouseup", () => this.handleDragEnd(press), options);
    window.addEventListener("selectstart", (select) => select.preventDefault(), options);
  }

  destroy(): void {
    this.stop();
  }

  private handleDragging(press: Press, { clientX: x, clientY: y }: MouseEvent): void {
    if (Math.max(Math.abs(x - press.pointer.x), Math.abs(y - press.pointer.y)) < LEAST_MOVE_PX) return;
    if (!press.dragged) this.begin(press);
    press.pointer = { x, y };
    this.showDragPosition(press);
  }

  private begin(press: Press): void {
    const { editor } = this;
    const block = editor.getBlockById(press.blockId);
    if (!block) return this.stop();
    const blocks = getVisibleDragSet(editor, block);
    const leftPx = (getTopBlock(block) ?? block).getBoundingClientRect().left;
    press.dragged = { blocks, leftPx, fitsInCell: !getDragSet(editor, block).some(hasContainers) };

    editor.blockMenuButton?.hide();
    // First, since no popup opens in an editor that is dragging.
    this.dragSnapshot.showDom(press.pointer.x, press.pointer.y, blocks);
    const showDragging = (on: boolean) => {
      for (const element of [...blocks, editor.rootElement]) element.classList.toggle(EDITOR_CLASS.ON_DRAGGING, on);
      editor.setDragging(on);
    };
    showDragging(true);
    const timer = setInterval(() => this.autoScroll(press), SCROLL_STEP_MS);
    press.owner.own(() => {
      clearInterval(timer);
      showDragging(false);
      removeMarkingLine(press.reference);
      this.dragSnapshot.hide();
    });
  }

  private showDragPosition(press: Press): void {
    const reference = press.dragged && findDropReference(this.editor, press.dragged, press.pointer);
    if (reference === undefined || reference === press.reference) return;
    removeMarkingLine(press.reference);
    press.reference = reference;
    if (reference) getBlockPositionMarkingLine(reference);
  }

  private autoScroll(press: Press): void {
    const { scrollElement, pointer } = press;
    const { SCROLL_CRITICAL, SCROLL_SPEED } = DragHandler;
    const isPage = scrollElement === document.documentElement;
    const { top, bottom } = isPage ? { top: 0, bottom: innerHeight } : scrollElement.getBoundingClientRect();
    if (pointer.y < Math.max(top, 0) + SCROLL_CRITICAL) scrollElement.scrollTop -= SCROLL_SPEED;
    else if (pointer.y > Math.min(bottom, innerHeight) - SCROLL_CRITICAL) scrollElement.scrollTop += SCROLL_SPEED;
    else return;
    this.showDragPosition(press);
  }

  /** The drag is over before the document is touched, so it ends whatever happens then. */
  private handleDragEnd(press: Press): void {
    const { editor } = this;
    // Others may have moved or deleted what was below the pointer since it last moved.
    if (press.reference?.isConnected === false) this.showDragPosition(press);
    const { blockId, reference, scrollElement, onMoved } = press;
    this.stop();
    const block = editor.getBlockById(blockId);
    const target = reference && editor.getBlockById(reference.id);
    if (!block || !target) return;
    const { scrollTop } = scrollElement;
    try {
      const moved = moveBlocksAfter(editor, block, target);
      editor.refreshComments({ refreshNow: true });
      if (moved) onMoved?.(moved);
    } finally {
      scrollElement.scrollTop = scrollTop;
    }
  }

  private stop(): void {
    this.press?.owner.dispose();
    this.press = null;
  }
}
