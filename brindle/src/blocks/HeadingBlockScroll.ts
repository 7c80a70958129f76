import { debounce } from "es-toolkit";
import type { Editor } from "../editor/Editor.ts";
import { getDomRect, getScrollContainer } from "../utils/dom.ts";
import { getBlockPlainText } from "./blockData.ts";
import { isHeadingBlock } from "./blockFields.ts";
import { getFirstVisibleBlock } from "./container/deepNavigation.ts";
import { getNextBlock, getPreviousBlock, getTopBlock } from "./container/navigation.ts";

const REPORT_DELAY_MS = 200;
/** A heading within this share of the view's height, from its top, is the one being read. */
const READING_ZONE = 0.3;

export interface HeadingReport {
  curHeadingBlock: HTMLElement | null;
  previousHeadingBlock: HTMLElement | null;
  nextHeadingBlock: HTMLElement | null;
}

/** Tells the host which heading the reader has scrolled to. Empty headings and the title don't count. */
export class HeadingBlockScroll {
  private callback: ((report: HeadingReport) => void) | null = null;
  private target: EventTarget | null = null;
  private readonly handleScroll = debounce(() => this.callback?.(this.createReport()), REPORT_DELAY_MS);

  constructor(private readonly editor: Editor) {}

  start(callback: (report: HeadingReport) => void): void {
    this.stop();
    this.callback = callback;
    const scroller = getScrollContainer(this.editor.rootElement);
    this.target = scroller === document.documentElement ? document : scroller;
    this.target.addEventListener("scroll", this.handleScroll);
    this.handleScroll();
  }

  /** A report that is already due still arrives. */
  stop(): void {
    this.target?.removeEventListener("scroll", this.handleScroll);
  }

  destroy(): void {
    this.stop();
    this.handleScroll.cancel();
    this.callback = null;
    this.target = null;
  }

  /** The nearest heading from the block on, itself included. */
  private findHeading(from: HTMLElement | null, step: typeof getNextBlock): HTMLElement | null {
    for (let block = from; block; block = step(block)) {
      if (isHeadingBlock(block) && !this.editor.isTitleBlock(block) && getBlockPlainText(block)) return block;
    }
    return null;
  }

  private isInReadingZone(heading: HTMLElement): boolean {
    const view = getDomRect(getScrollContainer(this.editor.rootElement));
    const { top } = heading.getBoundingClientRect();
    return top > view.top && top < view.top + view.height * READING_ZONE;
  }

  private createReport(): HeadingReport {
    const visible = getTopBlock(getFirstVisibleBlock(this.editor));
    const block = visible && this.editor.isTitleBlock(visible) ? getNextBlock(visible) : visible;
    const ahead = this.findHeading(block, getNextBlock);
    const reached = ahead !== null && (ahead === block || this.isInReadingZone(ahead));
    const current = reached ? ahead : this.findHeading(block, getPreviousBlock);
    return {
      curHeadingBlock: current,
      previousHeadingBlock: current && this.findHeading(getPreviousBlock(current), getPreviousBlock),
      nextHeadingBlock: reached ? this.findHeading(getNextBlock(ahead), getNextBlock) : ahead,
    };
  }
}
