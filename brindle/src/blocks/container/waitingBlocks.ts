// Styling and laying out a long note takes the browser far longer than building it. So when one opens, all its blocks
// are in the page at once, but those far below the first screen wait without a box and get theirs frame by frame.
// Navigation ends the wait before it hands out a waiting block. Code that measures an element which it got in another
// way, as in a timer or a load event, passes it through `withBox`.

const WAITING_CLASS = "editor-block-waiting";
/** More than the tallest screen shows. */
const FIRST_BLOCKS = 200;
/** Every slice lays the container out again, so a longer note gets larger slices, not ever more of them. */
const MIN_SLICE_BLOCKS = 400;
const MAX_SLICES = 16;

class Wait {
  private readonly sliceBlocks: number;
  private frame = 0;
  private timer = 0;

  constructor(
    private readonly container: HTMLElement,
    private readonly blocks: HTMLElement[],
    private readonly onOver: () => void,
  ) {
    this.sliceBlocks = Math.max(MIN_SLICE_BLOCKS, Math.ceil(blocks.length / MAX_SLICES));
    for (const block of blocks) block.classList.add(WAITING_CLASS);
    // Keys that the browser answers itself, as for "select all", would stop at the last block with a box.
    container.addEventListener("keydown", this.end, { capture: true });
    this.showSliceAfterFrame();
  }

  readonly end = (): void => {
    this.cancel();
    for (const block of this.blocks) block.classList.remove(WAITING_CLASS);
    this.onOver();
  };

  cancel(): void {
    waits.delete(this.container);
    cancelAnimationFrame(this.frame);
    clearTimeout(this.timer);
    this.container.removeEventListener("keydown", this.end, { capture: true });
  }

  private showSliceAfterFrame(): void {
    this.frame = requestAnimationFrame(() => (this.timer = window.setTimeout(() => this.showSlice())));
  }

  private showSlice(): void {
    if (this.blocks.length <= this.sliceBlocks) return this.end();
    for (const block of this.blocks.splice(0, this.sliceBlocks)) block.classList.remove(WAITING_CLASS);
    this.showSliceAfterFrame();
  }
}

const waits = new Map<HTMLElement, Wait>();

/** Lets the far blocks of a container that has just been filled wait. `onOver` runs when all have a box. */
export function letFarBlocksWait(container: HTMLElement, blocks: readonly HTMLElement[], onOver: () => void): void {
  if (blocks.length <= FIRST_BLOCKS) return onOver();
  waits.set(container, new Wait(container, blocks.slice(FIRST_BLOCKS), onOver));
}

/** For a container that is emptied. */
export function cancelWait(container: HTMLElement): void {
  waits.get(container)?.cancel();
}

export function endWait(container: HTMLElement): void {
  waits.get(container)?.end();
}

/** Ends the wait that keeps this element from having a box, if there is one. */
export function withBox<Found extends Element | null>(element: Found): Found {
  const container = waits.size > 0 ? element?.closest(`.${WAITING_CLASS}`)?.parentElement : null;
  if (container) endWait(container);
  return element;
}
