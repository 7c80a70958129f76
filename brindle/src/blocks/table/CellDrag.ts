import { Owner } from "../../../../base/index.ts";
import type { GridCell } from "../../../../commons/index.ts";
import { getEditor } from "../../editor/registry.ts";
import { listen } from "../../ui/listen.ts";
import { getDomRect } from "../../utils/geometry.ts";
import { getScrollContainer } from "../../utils/scrolling.ts";
import { getBlockContent } from "../blockElement.ts";
import { isTableBlock } from "../blockKinds.ts";
import { isFullSelected } from "../container/caretPos.ts";
import { getTopBlock } from "../container/navigation.ts";
import { type CellRange, rangeAround, rangeOfCell } from "./TableCellGrid.ts";
import { getCellByElement, getCellContainer, getCellElement, getGrid } from "./tableElement.ts";

/** A drag that has selected all of a cell's text selects the cell this near to its far edge. */
const EDGE_BAND_PX = 16;
const AUTO_SCROLL_AREA = 60;
const AUTO_SCROLL_STEP_OFFSET = 10;
const AUTO_SCROLL_TICK_MS = 100;

/** A drag that began in a cell. It is the browser's, and selects text, until it leaves the cell. */
export class CellDrag extends Owner {
  /** It has turned into a selection of cells. */
  selectsCells = false;
  private pointer: MouseEvent;

  constructor(
    private readonly block: HTMLElement,
    private readonly cellId: string,
    private readonly press: MouseEvent,
    private readonly select: (area: CellRange) => void,
  ) {
    super();
    this.pointer = press;
    const timer = setInterval(() => this.autoScroll(), AUTO_SCROLL_TICK_MS);
    this.own(() => clearInterval(timer));
    this.own(listen(document, "mousemove", (event) => this.follow(event)));
  }

  private follow(event: MouseEvent): void {
    this.pointer = event;
    const { block } = this;
    const start = block.isConnected ? getGrid(block).getCellById(this.cellId) : undefined;
    if (!start || event.buttons === 0 || getEditor(block).isDragging()) return;
    const element = document.elementFromPoint(event.clientX, event.clientY);
    const cell = getCellByElement(block, element);
    const top = getTopBlock(element);
    // Other tables, and the tools that lie over this one, leave the selection as it is.
    if (!cell && top && isTableBlock(top) && element?.closest("td, .editor-block-scrollbar")) return;
    if (cell === start && !this.selectsCells && !this.reachesEdge(start, event)) return;
    this.selectsCells = true;
    this.select(
      cell && cell !== start ? getGrid(block).getSpannedRange(rangeAround([start, cell])) : rangeOfCell(start),
    );
  }

  private reachesEdge(cell: GridCell, { clientX: x, clientY: y }: MouseEvent): boolean {
    const { block, press } = this;
    const { right, bottom } = getCellElement(block, cell).getBoundingClientRect();
    const isAtRight = x > right - EDGE_BAND_PX && Math.abs(x - press.clientX) > EDGE_BAND_PX;
    const isAtBottom = y > bottom - EDGE_BAND_PX && Math.abs(y - press.clientY) > EDGE_BAND_PX;
    return (
      (isAtRight || isAtBottom) && isFullSelected(getCellContainer(block, cell), getEditor(block).getSelectionDetail())
    );
  }

  /** Near an edge behind which the table goes on, more of it comes into view. */
  private autoScroll(): void {
    const { block, pointer } = this;
    if (!this.selectsCells || !block.isConnected) return;
    const content = getBlockContent(block);
    const scroller = getScrollContainer(block);
    const [view, table] = [getDomRect(scroller), content.getBoundingClientRect()];
    const { clientX: x, clientY: y } = pointer;
    if (table.bottom > view.bottom && y >= view.bottom - AUTO_SCROLL_AREA)
      scroller.scrollTop += AUTO_SCROLL_STEP_OFFSET;
    else if (table.top < view.top && y <= view.top + AUTO_SCROLL_AREA) scroller.scrollTop -= AUTO_SCROLL_STEP_OFFSET;
    else if (x < table.left + AUTO_SCROLL_AREA) content.scrollLeft -= AUTO_SCROLL_STEP_OFFSET;
    else if (x > table.right - AUTO_SCROLL_AREA) content.scrollLeft += AUTO_SCROLL_STEP_OFFSET;
    else return;
    this.follow(pointer);
  }
}
