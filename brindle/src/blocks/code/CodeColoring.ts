import type { Disposer } from "../../../../base/index.ts";
import type { TextOp } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getAllBlocksInComplexBlock } from "../container/navigation.ts";

/** Up to this length all lines of a block are coloured. */
const SHORT_BLOCK_LINES = 100;

type Runs = readonly TextOp[];

/**
 * Decides which lines of one code block show their colours. On every key the browser walks each coloured token of the
 * note, so a long block that can be edited colours only the lines around the screen, and follows it.
 */
export class CodeColoring {
  private runsByLine = new Map<HTMLElement, Runs>();
  private colored = new Set<HTMLElement>();
  /** Watches the block, and its line nearest to the middle of the screen: when that one leaves, others have come. */
  private observer: IntersectionObserver | undefined;
  private anchor: HTMLElement | undefined;
  private holds = 0;

  /** @param showLine Draws a line, plain when there are no runs. */
  constructor(
    private readonly editor: Editor,
    private readonly block: HTMLElement,
    private readonly showLine: (line: HTMLElement, runs?: Runs) => void,
  ) {}

  /** Takes new colours for all lines. */
  show(runsByLine: Map<HTMLElement, Runs>): void {
    this.runsByLine = runsByLine;
    this.update({ repaint: true });
  }

  /** Colours every line until the answer is called. */
  holdAll(): Disposer {
    this.holds++;
    this.update();
    return () => {
      this.holds--;
      this.update();
    };
  }

  dispose(): void {
    this.observer?.disconnect();
    this.observer = this.anchor = undefined;
  }

  /** Colours the lines that should be now. `repaint` also draws those anew that are already. */
  update({ repaint = false } = {}): void {
    const lines = this.block.isConnected ? getAllBlocksInComplexBlock(this.block) : [];
    const showsAll = lines.length <= SHORT_BLOCK_LINES || this.holds > 0 || this.editor.isReadOnly();
    if (showsAll) this.dispose();
    const wanted = new Set(showsAll ? lines : this.followScreen(lines));
    for (const line of lines) {
      const wasColored = this.colored.has(line);
      const runs = this.runsByLine.get(line);
      if (!wanted.has(line) && wasColored) this.showLine(line);
      else if (wanted.has(line) && runs && (repaint || !wasColored)) this.showLine(line, runs);
    }
    this.colored = wanted;
  }

  /** The lines that can be seen for as long as the anchor can. */
  private followScreen(lines: HTMLElement[]): HTMLElement[] {
    const middle = findLineAt(lines, window.innerHeight / 2);
    const anchor = lines[middle];
    if (!anchor) return [];
    if (!this.observer) {
      this.observer = new IntersectionObserver(() => this.update());
      this.observer.observe(this.block);
    }
    if (anchor !== this.anchor) {
      if (this.anchor) this.observer.unobserve(this.anchor);
      this.observer.observe((this.anchor = anchor));
    }
    const { top, bottom } = anchor.getBoundingClientRect();
    // In a hidden note nothing has a place; the observer tells when it shows.
    if (top === bottom) return [anchor];
    return lines.slice(findLineAt(lines, top - window.innerHeight), findLineAt(lines, bottom + window.innerHeight) + 1);
  }
}

/** The index of the first line that ends below this height of the window, else of the last. */
function findLineAt(lines: readonly HTMLElement[], y: number): number {
  let [low, high] = [0, lines.length - 1];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((lines[middle]?.getBoundingClientRect().bottom ?? y) > y) high = middle;
    else low = middle + 1;
  }
  return low;
}
