import { clamp } from "es-toolkit";
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { scrollIntoView } from "../../utils/dom.ts";
import type { SuggestRow } from "./suggestContent.ts";

/** The rows on show and their highlight. The pointer only borrows it: when that leaves, it is the keyboard's again. */
export class SuggestRows {
  private rows: SuggestRow[] = [];
  private highlighted: SuggestRow | undefined;
  private activeIndex = 0;
  private keyboardIndex = 0;

  constructor(private readonly editor: Editor) {}

  /** None on a phone, where rows are tapped. */
  get active(): SuggestRow | undefined {
    return this.highlighted;
  }

  replace(rows: SuggestRow[]): void {
    this.rows = rows;
    this.highlight(this.activeIndex, true);
  }

  find(element: Element | null): SuggestRow | undefined {
    return this.rows.find((row) => row.contains(element));
  }

  moveByKey(step: number): void {
    const from = this.highlighted ? this.rows.indexOf(this.highlighted) : this.activeIndex;
    this.activeIndex = this.keyboardIndex = this.limit(from + step);
    this.highlight(this.activeIndex, true);
  }

  /** Null when the pointer is outside the list. */
  followPointer(element: Element | null): void {
    const index = element ? this.rows.findIndex((row) => row.contains(element)) : this.keyboardIndex;
    if (index < 0 || index === this.activeIndex) return;
    this.activeIndex = index;
    this.highlight(index, false);
  }

  private limit(index: number): number {
    return clamp(index, 0, Math.max(this.rows.length - 1, 0));
  }

  private highlight(index: number, scroll: boolean): void {
    const { isMobile, scrollIntoViewIfNeeded } = this.editor.options;
    const row = this.rows[this.limit(index)];
    this.highlighted?.classList.remove(EDITOR_CLASS.ACTIVE);
    this.highlighted = isMobile ? undefined : row;
    this.highlighted?.classList.add(EDITOR_CLASS.ACTIVE);
    if (scroll && this.rows.length > 1) scrollIntoView(row, scrollIntoViewIfNeeded);
  }
}
