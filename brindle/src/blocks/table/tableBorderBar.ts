// The strips above and beside a table. Pressing them selects columns or rows; resting on them offers to insert one.
import { minBy, sortBy, uniqBy } from "es-toolkit";
import { Owner } from "../../../../base/index.ts";
import { getEditor } from "../../editor/registry.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { t } from "../../locale/i18n.ts";
import { getEventElement, listen } from "../../ui/listen.ts";
import { setTooltip } from "../../ui/tooltipAttributes.ts";
import { createElement } from "../../utils/elements.ts";
import { getBlockContent, getBlockToolsContainer, isBlockFocused, isBlockHover } from "../blockElement.ts";
import { getSlidingTool } from "../blockTools.ts";
import { BarDeleteButton } from "./BarDeleteButton.ts";
import { insertColumn, insertRow } from "./structureEdits.ts";
import type { CellRange, TableCellGrid } from "./TableCellGrid.ts";
import { getCellElement, getGrid, getTable } from "./tableElement.ts";
import { getSlidingElement, measure, place } from "./tableGeometry.ts";
import { getTableSelection } from "./TableSelection.ts";

type TableBarType = "col" | "row";

/** Where a column or row begins, in px from the table's edge. The last one is the table's far edge. */
interface Boundary {
  index: number;
  offset: number;
}

/** A run of whole columns or rows, both ends included. */
interface Lines {
  first: number;
  last: number;
}

/** What differs between the two bars. */
const AXES = {
  col: { start: "left", size: "width", span: "colSpan", insert: insertColumn, tip: "table.insertCol" },
  row: { start: "top", size: "height", span: "rowSpan", insert: insertRow, tip: "table.insertRow" },
} as const;

/** The whole columns or rows between two, both included. */
function getLines(grid: TableCellGrid, type: TableBarType, first: number, last: number): CellRange {
  const lines = type === "col" ? { startCol: first, endCol: last } : { startRow: first, endRow: last };
  return { ...grid.wholeRange, ...lines };
}

/** One of the two bars of a table. */
class Bar {
  private readonly view: HTMLElement;
  private readonly strips: HTMLElement;
  private readonly buttonView: HTMLElement;
  private readonly buttonLayer: HTMLElement;
  private readonly points: HTMLElement;
  private readonly addButton: HTMLElement;
  private boundaries: Boundary[] = [];
  /** Where the add button would insert, while it shows. */
  private offered: number | null = null;

  /** @param onPointer Hears of each move of the pointer on this bar. */
  constructor(
    private readonly block: HTMLElement,
    private readonly type: TableBarType,
    root: HTMLElement,
    private readonly onPointer: () => void,
  ) {
    this.view = createElement("div", [`table-${type}-bar`], root);
    this.strips = createElement("div", [`table-${type}-bar-container`], this.view);
    this.buttonView = createElement("div", [`table-${type}-bar-btn`], root);
    this.buttonLayer = createElement("div", [`table-${type}-bar-btn-container`], this.buttonView);
    this.points = createElement("div", ["table-bar-point-container"], this.buttonLayer);
    this.addButton = createElement("button", ["table-bar-button"], this.buttonLayer);
    Object.assign(this.addButton, { type: "button", tabIndex: -1, ariaLabel: t(AXES[type].tip) });
    this.addButton.dataset.type = type;
    setTooltip(this.addButton, t(AXES[type].tip));

    for (const element of [this.view, this.points])
      element.addEventListener("mousemove", (event) => this.offerAt(event));
    this.strips.addEventListener("mousedown", (event) => this.startSelecting(event));
    this.addButton.addEventListener("mouseenter", () => this.showHover(true));
    this.addButton.addEventListener("mouseleave", () => this.showHover(false));
    this.addButton.addEventListener("click", () => this.insert());
  }

  /** By the cells, since Safari gives columns no box. A line in which no cell begins belongs to the strip before it. */
  measure(): void {
    const { block, type } = this;
    const { start, size, span } = AXES[type];
    const firstOfEach = uniqBy(getGrid(block).realCells, (cell) => cell[type]);
    const cells = sortBy(firstOfEach, [type]);
    this.boundaries = cells.flatMap((cell) => {
      const box = measure(getCellElement(block, cell), getTable(block));
      const begin = { index: cell[type], offset: box[start] };
      const end = { index: begin.index + cell[span], offset: begin.offset + box[size] };
      // The last one to begin ends at the table's edge.
      return cell === cells.at(-1) ? [begin, end] : [begin];
    });
  }

  draw(): void {
    const { type, boundaries } = this;
    const { start, size } = AXES[type];
    this.strips.replaceChildren();
    this.points.replaceChildren();
    boundaries.forEach(({ index, offset }, at) => {
      const point = createElement("div", [`table-${type}-bar-point-item`], this.points);
      point.dataset.index = String(index);
      place(point, { [start]: offset });
      const next = boundaries[at + 1];
      if (!next) return;
      const strip = createElement("div", [`table-${type}-bar-item`], this.strips);
      strip.dataset.index = String(index);
      place(strip, { [start]: offset, [size]: next.offset - offset });
    });
    if (this.offered !== null) this.offer(this.offered);
  }

  /** The bars span the visible part of the table, from `left` to `right` in the block. `shift` is what is scrolled away. */
  align(left: number, right: number, shift: number, height: number): void {
    const isCol = this.type === "col";
    for (const view of [this.view, this.buttonView])
      place(view, isCol ? { left, width: right - left } : { left, height });
    if (isCol) for (const layer of [this.strips, this.buttonLayer]) layer.style.transform = `translateX(${shift}px)`;
  }

  showSelection(lines: Lines | null): void {
    for (const strip of this.strips.querySelectorAll("div")) {
      const index = Number(strip.dataset.index);
      strip.classList.toggle(EDITOR_CLASS.ACTIVE, lines !== null && index >= lines.first && index <= lines.last);
    }
  }

  showDeleteButton(button: BarDeleteButton, { first, last }: Lines, textId: string): void {
    const begin = this.boundaries.findLast(({ index }) => index <= first);
    const end = this.boundaries.find(({ index }) => index > last);
    if (!begin || !end) return button.hide();
    button.show(this.buttonLayer, AXES[this.type].start, (begin.offset + end.offset) / 2, textId);
  }

  withdraw(): void {
    if (this.offered === null) return;
    this.offered = null;
    for (const element of [this.addButton, this.getLine()]) element.classList.remove(EDITOR_CLASS.ACTIVE);
  }

  private getLine(): HTMLElement {
    return getSlidingElement(this.block, `table-${this.type}-bar-line`, (line) => {
      line.classList.add("table-bar-line");
      line.dataset.type = this.type;
    });
  }

  private showHover(on: boolean): void {
    for (const element of [this.addButton, this.getLine()]) element.classList.toggle(EDITOR_CLASS.HOVER, on);
  }

  /** How far along the table the pointer is, in the unit of the boundaries. */
  private getPointerOffset(event: MouseEvent): number {
    const { left, top } = getTable(this.block).getBoundingClientRect();
    return (this.type === "col" ? event.clientX - left : event.clientY - top) / getEditor(this.block).getCurrentScale();
  }

  private offerAt(event: MouseEvent): void {
    this.onPointer();
    const editor = getEditor(this.block);
    if (event.buttons !== 0 || !editor.isBlockWritable(this.block) || editor.getAgentSelector().isMultiSelected())
      return this.withdraw();
    const pointer = this.getPointerOffset(event);
    const nearest = minBy(this.boundaries, ({ offset }) => Math.abs(offset - pointer));
    if (nearest && nearest.index !== this.offered) this.offer(nearest.index);
  }

  private offer(index: number): void {
    const boundary = this.boundaries.find((candidate) => candidate.index === index);
    if (!boundary) return this.withdraw();
    const { start } = AXES[this.type];
    const line = this.getLine();
    const table = measure(getTable(this.block), getSlidingTool(this.block));
    const across = this.type === "col" ? { height: table.height } : { left: table.left, width: table.width };
    place(line, { ...across, [start]: table[start] + boundary.offset });
    place(this.addButton, { [start]: boundary.offset });
    this.offered = index;
    for (const element of [this.addButton, line]) element.classList.add(EDITOR_CLASS.ACTIVE);
  }

  /** The button stays, so that a second click inserts another. */
  private insert(): void {
    const { block, type, offered } = this;
    if (offered !== null && AXES[type].insert(block, offered) && type === "col") this.showColumn(offered);
    getEditor(block).updateCommandStatus();
  }

  /** A new column that is out of view comes to the left of the pointer. */
  private showColumn(index: number): void {
    const { block } = this;
    const content = getBlockContent(block);
    const cell = getGrid(block).realCells.find(({ col }) => col === index);
    if (!cell) return;
    const { right, width } = getCellElement(block, cell).getBoundingClientRect();
    // A table that was in view so far soon takes more of the page's margin.
    const wasWide = content.scrollWidth - content.clientWidth >= width + 1;
    if (!wasWide || right < content.getBoundingClientRect().right + 1) return;
    content.scrollLeft += width;
    this.offered = index + 1;
  }

  /** The strip at the pointer, or the nearest: a drag need not stay on a bar that is 6 px thin. */
  private getStripAt(event: MouseEvent): number {
    const pointer = this.getPointerOffset(event);
    return this.boundaries.slice(0, -1).findLast(({ offset }) => offset <= pointer)?.index ?? 0;
  }

  private startSelecting(press: MouseEvent): void {
    if (press.button !== 0 || getEventElement(press) === this.strips) return;
    const { block, type } = this;
    const from = this.getStripAt(press);
    const select = (event: MouseEvent) => {
      if (!block.isConnected) return;
      const grid = getGrid(block);
      const to = this.getStripAt(event);
      const last = Math.max(from, to);
      // Up to the end of the narrowest cell there, or no cell might be selected whole.
      const ends = grid.getCellsIn(getLines(grid, type, last, last)).map((cell) => cell[type] + cell[AXES[type].span]);
      if (ends.length === 0) return;
      getEditor(block)
        .getAgentSelector()
        .updateSelection(block, getLines(grid, type, Math.min(from, to), Math.min(...ends) - 1));
    };
    const drag = new Owner();
    drag.own(listen(document, "mousemove", select));
    drag.own(listen(document, "mouseup", () => drag.dispose()));
    this.withdraw();
    select(press);
  }
}

/** Both bars of one table. They are made when first shown, and drawn only while they show. */
class TableBorderBar {
  private readonly bars: [col: Bar, row: Bar];
  private readonly deleteButton: BarDeleteButton;
  private readonly corner: HTMLElement;
  private isStale = true;
  private isDrawDue = false;

  constructor(private readonly block: HTMLElement) {
    const root = createElement("div", [EDITOR_CLASS.TABLE_TOOLBAR], getBlockToolsContainer(block, true));
    this.corner = createElement("div", ["table-block-menu-button-bg"], root);
    // The pointer can go from one to the other by the corner, without leaving the root.
    const colBar: Bar = new Bar(block, "col", root, () => rowBar.withdraw());
    const rowBar: Bar = new Bar(block, "row", root, () => colBar.withdraw());
    this.bars = [colBar, rowBar];
    this.deleteButton = new BarDeleteButton(block);
    root.addEventListener("mouseleave", () => this.withdraw());
  }

  setVisible(on: boolean): void {
    this.block.classList.toggle(EDITOR_CLASS.TABLE_TOOLBAR_ACTIVE, on);
    if (!on) {
      this.withdraw();
      this.deleteButton.hide();
    } else if (this.isStale) this.updated();
    else this.updateBarStatus();
  }

  updated(): void {
    this.isStale = true;
    if (this.isDrawDue || !this.block.classList.contains(EDITOR_CLASS.TABLE_TOOLBAR_ACTIVE)) return;
    this.isDrawDue = true;
    requestAnimationFrame(() => this.draw());
  }

  updatedXOffset(): void {
    const { block } = this;
    const [table, content] = [measure(getTable(block), block), measure(getBlockContent(block), block)];
    const left = Math.max(table.left, content.left);
    const right = Math.min(table.left + table.width, content.left + content.width);
    place(this.corner, { left });
    for (const bar of this.bars) bar.align(left, right, table.left - left, table.height);
  }

  /** Marks the columns and rows that are selected whole, and offers to delete them. */
  private updateBarStatus(): void {
    const { block, deleteButton } = this;
    const [colBar, rowBar] = this.bars;
    const grid = getGrid(block);
    const area = getTableSelection(block);
    const cols = area && grid.hasAllRows(area) ? { first: area.startCol, last: area.endCol } : null;
    const rows = area && grid.hasAllCols(area) ? { first: area.startRow, last: area.endRow } : null;
    colBar.showSelection(cols);
    rowBar.showSelection(rows);
    if (cols) colBar.showDeleteButton(deleteButton, cols, rows ? "table.deleteTable" : "table.deleteCol");
    else if (rows) rowBar.showDeleteButton(deleteButton, rows, "table.deleteRow");
    else deleteButton.hide();
    if (cols || rows) this.withdraw();
  }

  private withdraw(): void {
    for (const bar of this.bars) bar.withdraw();
  }

  private draw(): void {
    this.isDrawDue = false;
    if (!this.block.isConnected) return;
    this.isStale = false;
    for (const bar of this.bars) bar.measure();
    this.updatedXOffset();
    for (const bar of this.bars) bar.draw();
    this.updateBarStatus();
  }
}

const barsByBlock = new WeakMap<HTMLElement, TableBorderBar>();

/** Undefined until the table's bars have shown once. */
export function findBorderBar(block: HTMLElement): TableBorderBar | undefined {
  return barsByBlock.get(block);
}

/** The bars show while the table has the pointer, the caret or selected cells. Call when one of these changes. */
export function updateBorderBar(block: HTMLElement): void {
  const editor = getEditor(block);
  const isInUse = isBlockHover(block) || isBlockFocused(block) || getTableSelection(block) !== null;
  const shows = isInUse && !editor.options.disableTableBorderBar && !editor.isReadOnly();
  if (shows && !barsByBlock.has(block)) barsByBlock.set(block, new TableBorderBar(block));
  barsByBlock.get(block)?.setVisible(shows);
}
