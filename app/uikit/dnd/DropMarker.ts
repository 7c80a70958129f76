import { getScrollContainer } from "../controls/getScrollContainer.ts";
import type { DropPosType } from "./dndStatus.ts";
import "./dropLine.css";

/** The line reaches over the row's arrow, unless the drop goes into the row. */
const ARROW_WIDTH_PX = 26;

/** Shows where a drop would go. It works on the page directly, so that a drag step draws no tree again. */
export class DropMarker {
  private readonly line = Object.assign(document.createElement("div"), { className: "tree-dnd-temp-area" });
  private markedRow: Element | null = null;

  show(item: Element, position: DropPosType, withLine: boolean): void {
    this.markRow(position === "inner" ? item.closest(".item-content") : null);
    if (!withLine) return;
    const { style } = this.line;
    style.opacity = position ? "1" : "0";
    if (!position) return;

    const scroller = getScrollContainer(item);
    const { top, bottom, width } = item.getBoundingClientRect();
    const edge = position === "previous" ? top - 1 : bottom + 1;
    style.top = `${edge - scroller.getBoundingClientRect().top + scroller.scrollTop}px`;
    style.width = `${position === "inner" ? width : width + ARROW_WIDTH_PX}px`;
    if (this.line.parentElement !== scroller) scroller.append(this.line);
  }

  hide(): void {
    this.line.remove();
    this.markRow(null);
  }

  private markRow(row: Element | null): void {
    if (row === this.markedRow) return;
    this.markedRow?.classList.remove("is-drop-inner");
    row?.classList.add("is-drop-inner");
    this.markedRow = row;
  }
}
