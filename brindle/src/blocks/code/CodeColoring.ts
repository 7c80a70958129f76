import { difference } from "es-toolkit";
import type { Disposer } from "../../../../base/index.ts";
import type { TextOp } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getScrollContainer } from "../../utils/dom.ts";
import { getAllBlocksInComplexBlock } from "../container/navigation.ts";

/** Up to this length all lines of a block are coloured. */
const SHORT_BLOCK_LINES = 100;
/** So far beyond the screen the colours are ready for scrolling. */
const MARGIN_PX = 200;
/** Such a line has no number on the screen either. */
const FAR_CLASS = "editor-code-line-far";

type Runs = readonly TextOp[];

/**
 * Decides which lines of one code block show their colours. On every key the browser walks each token and line number
 * of the note, so a long block that can be edited has them only around the screen, and follows it.
 */
export class CodeColoring {
  private runsByLine = new Map<HTMLElement, Runs>();
  private colored = new Set<HTMLElement>();
  private readonly observer = new IntersectionObserver(() => this.update());
  /** The block, a line just outside each edge of the screen, and one in its middle, which tells of a jump. */
  private watched: HTMLElement[] = [];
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
    this.watch([]);
    for (const line of this.block.querySelectorAll(`.${FAR_CLASS}`)) line.classList.remove(FAR_CLASS);
  }

  /** Colours the lines that should be now. `repaint` also draws those anew that are already. */
  update({ repaint = false } = {}): void {
    const lines = this.block.isConnected ? getAllBlocksInComplexBlock(this.block) : [];
    const showsAll = lines.length <= SHORT_BLOCK_LINES || this.holds > 0 || this.editor.isReadOnly();
    if (showsAll) this.watch([]);
    const wanted = new Set(showsAll ? lines : this.followScreen(lines));
    for (const line of lines) {
      line.classList.toggle(FAR_CLASS, !wanted.has(line));
      const wasColored = this.colored.has(line);
      const runs = this.runsByLine.get(line);
      if (!wanted.has(line) && wasColored) this.showLine(line);
      else if (wanted.has(line) && runs && (repaint || !wasColored)) this.showLine(line, runs);
    }
    this.colored = wanted;
  }

  /** The lines in view and a margin, which lasts until one of the watched lines comes or goes. */
  private followScreen(lines: HTMLElement[]): HTMLElement[] {
    const { top, bottom } = getVisibleSpan(this.editor);
    const [first, last] = [findLineAt(lines, top - MARGIN_PX / 2), findLineAt(lines, bottom + MARGIN_PX / 2)];
    const middle = findLineAt(lines, (top + bottom) / 2);
    this.watch([this.block, ...[first, middle, last].flatMap((index) => lines[index] ?? [])]);
    return lines.slice(findLineAt(lines, top - MARGIN_PX), findLineAt(lines, bottom + MARGIN_PX) + 1);
  }

  private watch(elements: HTMLElement[]): void {
    for (const element of difference(this.watched, elements)) this.observer.unobserve(element);
    for (const element of difference(elements, this.watched)) this.observer.observe(element);
    this.watched = elements;
  }
}

/** The heights of the window between which the note shows. In a hidden note nothing has a place, and both are 0. */
function getVisibleSpan(editor: Editor): { top: number; bottom: number } {
  const scroller = getScrollContainer(editor.rootElement);
  if (scroller === document.documentElement) return { top: 0, bottom: window.innerHeight };
  const { top, bottom } = scroller.getBoundingClientRect();
  return { top: Math.max(top, 0), bottom: Math.min(bottom, window.innerHeight) };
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
