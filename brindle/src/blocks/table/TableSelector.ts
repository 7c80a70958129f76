import { Owner } from "../../../../base/index.ts";
import { assert, type DocData } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { getEventElement, listen } from "../../ui/listen.ts";
import { isFormField } from "../../editor/events/inputEvents.ts";
import { cancelEntireSelected, isEntireSelected } from "../blockElement.ts";
import { isTableBlock } from "../blockKinds.ts";
import { getSlidingTool } from "../blockTools.ts";
import { getAllBlocks, getFirstBlock } from "../container/navigation.ts";
import { cancelEvent } from "../keyboard/cancelEvent.ts";
import { isEscape, isNavigationKey, isShortcutEvent, isTab } from "../keyboard/keyboardTypes.ts";
import type { SpecialSelector } from "../selection/AgentSelector.ts";
import { getRange } from "../selection/readSelection.ts";
import { selectBlock } from "../selection/selectBlocks.ts";
import { selectionToDoc, selectionToHtml } from "./cellClipboard.ts";
import { selectCell } from "./cellContent.ts";
import { CellDrag } from "./CellDrag.ts";
import { updateBorderBar } from "./tableBorderBar.ts";
import { type CellRange, rangeAround } from "./TableCellGrid.ts";
import { getCellByElement, getCellContainer, getCellElement, getGrid, SELECTED_CELL_CLASS } from "./tableElement.ts";
import { getSlidingElement, measure, place } from "./tableGeometry.ts";
import type { TableSelection } from "./TableSelection.ts";
import { TableToolbar } from "./TableToolbar.ts";

const selectors = new WeakMap<Editor, TableSelector>();

export function getTableSelector(editor: Editor): TableSelector {
  const selector = selectors.get(editor);
  assert(selector, "the editor has no table selector");
  return selector;
}

/** Removing the page's selection would not do: the browser gives a focused editor a new caret at its start. */
function parkCaret({ block, startRow, startCol }: TableSelection): void {
  selectBlock(getFirstBlock(getCellContainer(block, { row: startRow, col: startCol })), 0);
}

function isCaretParked({ startCell }: TableSelection): boolean {
  // Not `isCollapsed`, for which the browser lays the page out.
  const range = getRange();
  return range !== null && range.collapsed && startCell.contains(range.startContainer);
}

function isSameRange(a: CellRange, b: CellRange): boolean {
  return a.startRow === b.startRow && a.startCol === b.startCol && a.endRow === b.endRow && a.endCol === b.endCol;
}

/**
 * The selected cells of one editor. While there are some, the page's caret is parked unseen in the first, where it
 * keeps keys and clipboard events coming; they end when it moves on. Without them this listens to nothing.
 */
export class TableSelector implements SpecialSelector {
  private selection: TableSelection | null = null;
  private marked: HTMLElement[] = [];
  private drag: CellDrag | null = null;
  private whileSelected = new Owner();
  private toolbar: TableToolbar | null = null;

  constructor(private readonly editor: Editor) {
    selectors.set(editor, this);
  }

  destroy(): void {
    this.endDrag();
    this.clearSelection();
    this.toolbar?.destroy();
  }

  /** Looks first whether the table and the caret are still there, since the page tells of that only later. */
  getDetail(): TableSelection | null {
    const { selection } = this;
    if (selection && !(selection.block.isConnected && (this.isMultiSelecting() || isCaretParked(selection))))
      this.clearSelection();
    return this.selection;
  }

  isSelected(): boolean {
    return this.getDetail() !== null;
  }

  isMultiSelected(): boolean {
    const selection = this.getDetail();
    return selection !== null && selection.startCell !== selection.endCell;
  }

  isFullSelected(): boolean {
    const selection = this.getDetail();
    return selection !== null && isSameRange(selection, getGrid(selection.block).wholeRange);
  }

  isSelecting(): boolean {
    return this.drag !== null;
  }

  isMultiSelecting(): boolean {
    return this.drag?.selectsCells ?? false;
  }

  getSelectedBlock(): HTMLElement {
    assert(this.selection, "no cells are selected");
    return this.selection.block;
  }

  getSelectedSubContainers(): HTMLElement[] {
    const selection = this.getDetail();
    if (!selection) return [];
    const cells = getGrid(selection.block).getFullySelectedCells(selection);
    return cells.map((cell) => getCellContainer(selection.block, cell));
  }

  getSelectedBlocks(): HTMLElement[] {
    return this.getSelectedSubContainers().flatMap(getAllBlocks);
  }

  getContextMenuData(): CommandItem[] {
    return [];
  }

  getCurPopover(): TableToolbar | null {
    return this.toolbar;
  }

  selectionToDoc(): DocData {
    return this.selection ? selectionToDoc(this.selection) : { blocks: [], comments: {}, meta: {} };
  }

  selectionToHtml(): string {
    return this.selection ? selectionToHtml(this.selection) : "";
  }

  selectBlock(block: HTMLElement): boolean {
    if (!isTableBlock(block) || getGrid(block).rowCount === 0 || this.editor.isReadOnly()) return false;
    selectCell(block, { row: 0, col: 0 });
    this.setSelection(block, getGrid(block).wholeRange);
    return true;
  }

  /** Selects a range of the table, or none. Merged cells that it cuts stay unselected. */
  updateSelection(block: HTMLElement, area?: unknown): boolean {
    if (!isTableBlock(block)) return false;
    const { endRow, endCol } = getGrid(block).wholeRange;
    const cells = area as CellRange | undefined;
    if (!cells) this.clearSelection();
    else if (!this.editor.isReadOnly() && cells.endRow <= endRow && cells.endCol <= endCol) this.takeOver(block, cells);
    return true;
  }

  clearSelection(): void {
    const block = this.selection?.block;
    if (!block) return;
    this.selection = null;
    this.whileSelected.dispose();
    this.whileSelected = new Owner();
    this.mark([]);
    this.toolbar?.hide(true);
    if (block.isConnected) updateBorderBar(block);
    this.editor.callbacks.onTableSelectionChanged?.(this.editor, null, null);
  }

  /** For presses on the table. */
  handleMouseDown(block: HTMLElement, event: MouseEvent): void {
    const cell = getCellByElement(block, getEventElement(event));
    if (!cell || this.editor.isReadOnly()) return;
    if (event.button !== 0) {
      // The selection stays for the context menu.
      if (this.marked.includes(getCellElement(block, cell))) event.preventDefault();
      return;
    }
    this.endDrag();
    this.clearSelection();
    this.endEntireSelection();
    // A press that somebody has taken, on a picture or a check box, begins no selection.
    if (event.defaultPrevented) return;
    this.drag = new CellDrag(block, cell.cellId, event, (area) => this.takeOver(block, area));
    this.drag.own(listen(window, "mouseup", () => this.endDrag(), { capture: true }));
  }

  /** After the table was drawn anew. The selection follows its two corner cells, and ends with either. */
  handleTableChanged(block: HTMLElement): void {
    const { selection } = this;
    if (selection?.block !== block) return;
    const [start, end] = [getCellByElement(block, selection.startCell), getCellByElement(block, selection.endCell)];
    if (start && end) this.setSelection(block, rangeAround([start, end]));
    else this.leave("start");
  }

  /** After the table changed its size or scrolled. */
  handleTableMoved(block: HTMLElement): void {
    if (this.selection?.block !== block) return;
    this.placeMask(this.selection);
    this.toolbar?.popover.updatePosition();
  }

  private endDrag(): void {
    // The browser has gone on selecting text to the last.
    if (this.isMultiSelecting() && this.selection) parkCaret(this.selection);
    this.drag?.dispose();
    this.drag = null;
  }

  private endEntireSelection(): void {
    if (this.editor.entireSelectedBlock) cancelEntireSelected(this.editor.entireSelectedBlock);
    this.editor.entireSelectedBlock = null;
  }

  /** Selects cells in place of whatever the page has selected. */
  private takeOver(block: HTMLElement, area: CellRange): void {
    this.endEntireSelection();
    this.editor.rootContainer().focus({ preventScroll: true });
    if (this.selection?.block !== block || !isSameRange(this.selection, area)) this.setSelection(block, area);
    else parkCaret(this.selection);
  }

  private setSelection(block: HTMLElement, { startRow, startCol, endRow, endCol }: CellRange): void {
    const { editor } = this;
    if (this.selection?.block !== block) {
      this.clearSelection();
      this.watchPage();
    }
    const before = this.selection;
    const startCell = getCellElement(block, { row: startRow, col: startCol });
    const endCell = getCellElement(block, { row: endRow, col: endCol });
    const selection = (this.selection = { block, startCell, endCell, startRow, startCol, endRow, endCol });
    if (!isCaretParked(selection)) parkCaret(selection);
    this.mark(
      getGrid(block)
        .getFullySelectedCells(selection)
        .map((cell) => getCellElement(block, cell)),
    );
    updateBorderBar(block);
    editor.textToolbar.hide(true);
    editor.broadcastCaretPos();
    editor.updateCommandStatus();
    if (before && isSameRange(before, selection)) return this.toolbar?.refresh();
    if (editor.isMouseDown()) this.toolbar?.hide(true);
    // A press on a bar reaches the editor after this, and then the toolbar has to wait for the release.
    editor.later(() => this.announce());
  }

  private watchPage(): void {
    const { editor, whileSelected } = this;
    const handleSelectionChange = () => this.handleSelectionChange();
    document.addEventListener("selectionchange", handleSelectionChange);
    whileSelected.own(() => document.removeEventListener("selectionchange", handleSelectionChange));
    whileSelected.own(listen(editor.rootContainer(), "keydown", (key) => this.handleKeydown(key), { capture: true }));
    for (const name of ["beforeinput", "compositionstart"] as const)
      whileSelected.own(listen(editor.rootContainer(), name, (event) => this.handleInput(event), { capture: true }));
    whileSelected.own(
      listen(document, "mouseup", () => this.toolbar?.isVisible() || editor.later(() => this.announce())),
    );
  }

  private handleSelectionChange(): void {
    const selection = this.getDetail();
    // During a drag the browser goes on selecting text.
    if (selection && !isCaretParked(selection)) parkCaret(selection);
  }

  /** Input that came without a key of ours, as from an input method, replaces the content of the cells too. */
  private handleInput(event: Event): void {
    const { inputType = "", data = null } = event instanceof InputEvent ? event : {};
    const selection = this.getDetail();
    if (!selection || isEntireSelected(selection.block) || isFormField(event.target) || inputType.startsWith("history"))
      return;
    this.editor.getAgentSelector().deleteSelectedContents();
    // The browser still aims at the text that was there.
    const text = inputType === "insertText" && !this.isSelected() ? data : null;
    if (text) this.editor.pastePlainText(text);
    if (text || inputType.startsWith("delete") || this.isSelected()) cancelEvent(event);
  }

  /** Keys that would move a caret bring one back; those that replace a selection empty the cells. */
  private handleKeydown(event: KeyboardEvent): void {
    const selection = this.getDetail();
    if (!selection || isEntireSelected(selection.block) || isFormField(event.target)) return;
    if (isEscape(event) || isTab(event) || isNavigationKey(event.key)) {
      cancelEvent(event);
      this.leave(["ArrowLeft", "ArrowUp", "Home", "PageUp"].includes(event.key) ? "start" : "end");
    } else if (!isShortcutEvent(event) && this.editor.getAgentSelector().handleMultiBlocksEvent(event)) {
      // A character goes on into the first cell, which now has the caret.
      if (event.key.length > 1 || this.isSelected()) cancelEvent(event);
    }
  }

  private leave(corner: "start" | "end"): void {
    if (!this.selection) return;
    const { block, startRow, startCol, endRow, endCol } = this.selection;
    selectCell(block, corner === "start" ? { row: startRow, col: startCol } : { row: endRow, col: endCol }, corner);
  }

  private mark(cells: HTMLElement[]): void {
    const kept = new Set(cells);
    for (const cell of this.marked) if (!kept.has(cell)) cell.classList.remove(SELECTED_CELL_CLASS);
    for (const cell of cells) cell.classList.toggle(SELECTED_CELL_CLASS, true);
    this.marked = cells;
  }

  /** The mask shows nothing; it is what the toolbar points at. */
  private placeMask({ block, startCell, endCell }: TableSelection): HTMLElement {
    const mask = getSlidingElement(block, EDITOR_CLASS.TABLE_SELECTION_MASK);
    const layer = getSlidingTool(block);
    const [{ left, top }, last] = [measure(startCell, layer), measure(endCell, layer)];
    place(mask, { left, top, width: last.left + last.width - left, height: last.top + last.height - top });
    return mask;
  }

  /** Once the button is up. */
  private announce(): void {
    const { editor } = this;
    const selection = this.getDetail();
    if (!selection || editor.isMouseDown() || editor.contextMenu.isVisible?.()) return;
    const mask = this.placeMask(selection);
    (this.toolbar ??= new TableToolbar(editor)).show(selection, mask);
    editor.callbacks.onTableSelectionChanged?.(editor, selection, mask.getBoundingClientRect());
  }
}
