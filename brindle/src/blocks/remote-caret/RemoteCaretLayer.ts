import type { Editor } from "../../editor/Editor.ts";
import { createElement } from "../../utils/dom.ts";
import { getBlockToolsContainer } from "../blockElement.ts";
import { getTextElement, isImageBlock, isTextTypeBlock } from "../blockKinds.ts";
import { FAKE_CARET_CLASS } from "./fakeCaretBox.ts";
import type { RemoteCaret, RemoteCaretPos } from "./RemoteCaretPos.ts";

const NAME_SHOWN_MS = 3000;
/** Narrower rectangles of a selection are markers and line ends, not text. */
const NARROWEST_MASK_PX = 4;
const WHOLE_BLOCK_CLASS = "editor-block-remote-selected";

/** Where a marker stands, in the window's coordinates like the rectangle of its block. */
interface Spot {
  block: HTMLElement;
  blockRect: DOMRect;
  marker: HTMLElement;
  rect: DOMRect;
}

export function isWholeBlockSelected(block: HTMLElement): boolean {
  return block.classList.contains(WHOLE_BLOCK_CLASS);
}

function encloses(outer: DOMRect, inner: DOMRect): boolean {
  return (
    outer.left <= inner.left && outer.right >= inner.right && outer.top <= inner.top && outer.bottom >= inner.bottom
  );
}

/** The lines of text between two markers: of the range's rectangles only the innermost, and each once. */
function selectedLines(start: Spot, end: Spot): DOMRect[] {
  const range = document.createRange();
  range.setStartAfter(start.marker);
  range.setEndBefore(end.marker);
  // What is far outside the window is left out: a selection of a whole long note has thousands of lines.
  const isNear = (rect: DOMRect) => rect.bottom > -4 * innerHeight && rect.top < 5 * innerHeight;
  const rects = [...range.getClientRects()].filter(
    (rect) => isNear(rect) && rect.height > 0 && rect.width >= NARROWEST_MASK_PX && rect.width < start.blockRect.width,
  );
  return rects.filter(
    (rect, index) =>
      !rects.some((other, at) => at !== index && encloses(rect, other) && (at < index || !encloses(other, rect))),
  );
}

/**
 * Draws other users' carets and selections over the blocks, at the markers that the texts hold. It looks only into the
 * blocks that have a caret, and does nothing at all for somebody who writes alone.
 */
export class RemoteCaretLayer {
  private drawn: HTMLElement[] = [];
  private tintedBlocks: HTMLElement[] = [];
  /** By user: cancels the timer that hides the name. */
  private readonly shownNames = new Map<string, () => void>();
  /** By user: the position for which the name was last shown on a picture. */
  private readonly tintedAt = new Map<string, number>();
  private frame: number | undefined;

  constructor(
    private readonly editor: Editor,
    private readonly store: RemoteCaretPos,
  ) {
    editor.own(() => cancelAnimationFrame(this.frame ?? 0));
  }

  /** Redraws before the next frame, when the page is laid out anyway. */
  updateRemoteCaret(): void {
    if (this.store.isEmpty && this.drawn.length === 0) return;
    this.frame ??= requestAnimationFrame(() => {
      this.frame = undefined;
      this.redraw();
    });
  }

  /** Shows the user's name at the caret for a while. */
  highlightRemoteCaret(userId: string): void {
    const setActive = (isActive: boolean) => {
      for (const bar of this.drawn)
        if (bar.dataset.userId === userId && bar.dataset.remoteCaretType) bar.classList.toggle("active", isActive);
    };
    this.shownNames.get(userId)?.();
    const hide = () => {
      this.shownNames.delete(userId);
      setActive(false);
    };
    this.shownNames.set(userId, this.editor.later(hide, NAME_SHOWN_MS));
    setActive(true);
  }

  private redraw(): void {
    const { editor } = this;
    // An input method is rewriting the page; the markers are not to be trusted.
    if (editor.isLockedForComposition()) return;
    for (const element of this.drawn.splice(0)) element.remove();
    for (const block of this.tintedBlocks.splice(0)) this.updateWholeBlockRemoteCaret(block, null);

    // All is measured before anything is added, so that the page is laid out once.
    const measured = this.store.carets.map((caret) => {
      const spots = this.findSpots(caret);
      const [start, end] = spots;
      return { caret, spots, lines: start && end ? selectedLines(start, end) : [] };
    });
    for (const { caret, spots, lines } of measured) {
      spots.forEach(({ block, blockRect, rect }, index) => {
        const type = spots.length === 1 ? "single" : index === 0 ? "start" : "end";
        const { style } = this.createSingleRemoteCaretElement(block, caret, type, "editor-remote-caret");
        style.left = `${rect.left - blockRect.left}px`;
        style.top = `${rect.top - blockRect.top}px`;
      });
      for (const line of lines) if (spots[0]) this.addMask(spots[0], caret, line);
      for (const block of this.blocksOf(caret))
        if (isImageBlock(block) && !isWholeBlockSelected(block)) this.updateWholeBlockRemoteCaret(block, caret);
    }
  }

  private blocksOf({ blockId, endBlockId }: RemoteCaret): HTMLElement[] {
    return [...new Set([blockId, endBlockId])].flatMap((id) => this.editor.getBlockById(id) ?? []);
  }

  private findSpots(caret: RemoteCaret): Spot[] {
    return this.blocksOf(caret)
      .filter(isTextTypeBlock)
      .flatMap((block) =>
        [...getTextElement(block).querySelectorAll<HTMLElement>(`.${FAKE_CARET_CLASS}`)]
          .filter((marker) => marker.dataset.userId === caret.userId && marker.getClientRects().length > 0)
          .map((marker) => ({
            block,
            blockRect: block.getBoundingClientRect(),
            marker,
            rect: marker.getBoundingClientRect(),
          })),
      );
  }

  private add(block: HTMLElement, classes: string[], userId: string): HTMLElement {
    const element = createElement("div", classes, getBlockToolsContainer(block, true));
    element.dataset.userId = userId;
    this.drawn.push(element);
    return element;
  }

  private createSingleRemoteCaretElement(
    block: HTMLElement,
    caret: RemoteCaret,
    type: string,
    className: string,
  ): HTMLElement {
    const bar = this.add(block, [className, "editor-remote-caret-core"], caret.userId);
    Object.assign(bar.dataset, {
      remoteCaretType: type,
      userName: caret.displayName,
      caretSelectionColor: caret.selectionColor,
    });
    bar.style.backgroundColor = caret.color;
    bar.style.setProperty("--caret-color", bar.style.backgroundColor);
    bar.classList.toggle("active", this.shownNames.has(caret.userId));
    bar.addEventListener("mouseenter", () => this.highlightRemoteCaret(caret.userId));
    return bar;
  }

  private addMask({ block, blockRect }: Spot, caret: RemoteCaret, line: DOMRect): void {
    const left = Math.max(line.left, blockRect.left);
    const width = Math.min(line.right, blockRect.right) - left;
    if (width <= 0) return;
    Object.assign(this.add(block, ["editor-remote-caret-mask"], caret.userId).style, {
      left: `${left - blockRect.left}px`,
      top: `${line.top - blockRect.top}px`,
      width: `${width}px`,
      height: `${line.height}px`,
      backgroundColor: caret.selectionColor,
    });
  }

  /** A picture has no text to hold a marker, so the whole block shows that it is selected. */
  private updateWholeBlockRemoteCaret(block: HTMLElement, caret: RemoteCaret | null): void {
    const attributes = {
      "user-id": caret?.userId,
      "user-name": caret?.displayName,
      color: caret?.color,
      "selection-color": caret?.selectionColor,
    };
    for (const [name, value] of Object.entries(attributes)) {
      if (value === undefined) block.removeAttribute(`data-remote-caret-${name}`);
      else block.setAttribute(`data-remote-caret-${name}`, value);
    }
    block.classList.toggle(WHOLE_BLOCK_CLASS, caret !== null);
    block.style.setProperty("--remote-caret-color", caret?.selectionColor ?? "");
    if (!caret) return;
    this.tintedBlocks.push(block);
    if (this.tintedAt.get(caret.userId) !== caret.lastUpdated) this.highlightRemoteCaret(caret.userId);
    this.tintedAt.set(caret.userId, caret.lastUpdated);
    Object.assign(this.createSingleRemoteCaretElement(block, caret, "single", "editor-remote-whole-caret").style, {
      left: `${block.offsetWidth - 1}px`,
      top: "0",
      height: `${block.offsetHeight}px`,
    });
  }
}
