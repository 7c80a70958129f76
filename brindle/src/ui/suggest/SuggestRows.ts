import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { scrollIntoView } from "../../utils/dom.ts";
import type { SuggestRow } from "./suggestContent.ts";

/**
 * The rows on show and their highlight, which marks what Enter takes. Without one, Enter belongs to the note. The
 * pointer only borrows the highlight: when that leaves, it is the keyboard's again.
 */
export class SuggestRows {
  private rows: SuggestRow[] = [];
  private highlighted: SuggestRow | undefined;
  /** The keyboard's row, and its place, which the rows of another keyword take over. */
  private keyboardRow: SuggestRow | undefined;
  private keyboardIndex = 0;

  constructor(private readonly editor: Editor) {}

  /** None on a phone, where rows are tapped. */
  get active(): SuggestRow | undefined {
    return this.highlighted;
  }

  /** `canLead` tells which rows Enter may take before the arrow keys have gone to one. */
  replace(rows: SuggestRow[], canLead: (row: SuggestRow) => boolean): void {
    this.rows = rows;
    this.keyboardRow = rows.slice(0, this.keyboardIndex + 1).findLast(canLead);
    this.highlight(this.keyboardRow, true);
  }

  find(element: Element | null): SuggestRow | undefined {
    return this.rows.find((row) => row.contains(element));
  }

  /** Without a highlight, only the way down leads into the list. The other arrows move the caret. */
  takesArrow(key: string): boolean {
    const canEnter = key === "ArrowDown" && this.rows.some(({ suggestData }) => !suggestData.disabled);
    return this.highlighted !== undefined || canEnter;
  }

  moveByKey(step: number): void {
    const from = this.highlighted ? this.rows.indexOf(this.highlighted) : -1;
    let index = from + step;
    while (this.rows[index]?.suggestData.disabled) index += step;
    const row = this.rows[index];
    if (!row) return;
    this.keyboardRow = row;
    this.keyboardIndex = index;
    this.highlight(row, true);
  }

  /** Null when the pointer is outside the list. */
  followPointer(element: Element | null): void {
    const row = element ? this.find(element) : this.keyboardRow;
    if (row !== this.highlighted && (row || !element)) this.highlight(row, false);
  }

  private highlight(row: SuggestRow | undefined, scroll: boolean): void {
    const { isMobile, scrollIntoViewIfNeeded } = this.editor.options;
    this.highlighted?.classList.remove(EDITOR_CLASS.ACTIVE);
    this.highlighted = isMobile ? undefined : row;
    this.highlighted?.classList.add(EDITOR_CLASS.ACTIVE);
    // The focus stays in the text, which tells of the row in its place.
    const field = this.editor.rootContainer();
    if (this.highlighted?.id) field.setAttribute("aria-activedescendant", this.highlighted.id);
    else field.removeAttribute("aria-activedescendant");
    if (scroll && row && this.rows.length > 1) scrollIntoView(row, scrollIntoViewIfNeeded);
  }
}
