import type { GridCell } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { type CommandItem, joinItemGroups } from "../../interface/CommandItem.ts";
import { t } from "../../locale/i18n.ts";
import { Toolbar } from "../../ui/toolbar/Toolbar.ts";
import { Icons } from "../../utils/icons.ts";
import { isEntireSelected } from "../blockElement.ts";
import { createPaletteElement, removeTextColors } from "../colorPalette.ts";
import { DROP_DOWN } from "../TextToolbarCommands.ts";
import { selectCell } from "./cellContent.ts";
import { alignCells, readCellLook, setCellLooks } from "./cellFormatting.ts";
import * as edits from "./structureEdits.ts";
import { findBorderBar } from "./tableBorderBar.ts";
import { isSpanned } from "./TableCellGrid.ts";
import { getGrid } from "./tableElement.ts";
import type { CellLook } from "./tableFields.ts";
import { getTableSelection, type TableSelection } from "./TableSelection.ts";

const GAP_PX = 14;
/** The column bar has that button where the toolbar would stand. */
const GAP_OVER_DELETE_BUTTON_PX = 38;

/** The bar over the selected cells of one editor. Its buttons act on the selection as it is when they are clicked. */
export class TableToolbar extends Toolbar {
  private block: HTMLElement | null = null;

  constructor(private readonly editor: Editor) {
    super();
  }

  /** Shows the buttons that fit the selection, pointing at `anchor`. */
  show(selection: TableSelection, anchor: HTMLElement): void {
    const { block } = selection;
    if (this.editor.options.hideTableToolbar || !this.editor.isBlockWritable(block)) return this.hide(true);
    this.block = block;
    const items = joinItemGroups(this.getStructureItems(selection), this.getAlignItems(), this.getStyleItems(block));
    const popoverOptions = { maxWidth: "none", allowsBlockMenu: true } as const;
    const gapPx = findBorderBar(block) && getGrid(block).hasAllRows(selection) ? GAP_OVER_DELETE_BUTTON_PX : GAP_PX;
    this.createManualHideToolbar(block, anchor, items, { offset: [0, gapPx], popoverOptions });
    this.refresh();
  }

  /** Shows what the selected cells look like now. */
  refresh(): void {
    if (this.getSelection()) this.updateStatus(this.editor, this.editor.getCommandStatus());
  }

  private getSelection(): TableSelection | null {
    return this.block && getTableSelection(this.block);
  }

  private getCells(): GridCell[] {
    const selection = this.getSelection();
    return selection ? getGrid(selection.block).getFullySelectedCells(selection) : [];
  }

  /** The first cell speaks for all. */
  private getLook(look: CellLook): string | undefined {
    const [first] = this.getCells();
    return first && this.block ? readCellLook(this.block, first.cellId, look) : undefined;
  }

  private run(action: (block: HTMLElement, selection: TableSelection) => void): void {
    const selection = this.getSelection();
    if (!selection || !this.editor.isBlockWritable(selection.block)) return;
    this.editor.inUndoGroup(() => action(selection.block, selection));
    this.refresh();
  }

  private createItem(
    id: string,
    textId: string,
    icon: string,
    action: Parameters<TableToolbar["run"]>[0],
  ): CommandItem {
    return { id, text: t(textId), icon, onClick: () => this.run(action) };
  }

  private getStructureItems(selection: TableSelection): CommandItem[] {
    const grid = getGrid(selection.block);
    const cells = grid.getCellsIn(selection);
    const items: CommandItem[] = [];
    const add = (id: string, icon: string, action: Parameters<TableToolbar["run"]>[0]) =>
      items.push(this.createItem(id, `table.${id}`, icon, action));

    if (!this.editor.isMarkdownOnly() && grid.isAllCellFullySelected(selection)) {
      if (cells.length > 1) add("mergeCells", Icons.mergeIcon, edits.mergeCells);
      else if (cells.some(isSpanned)) add("splitCell", Icons.splitIcon, edits.splitCell);
    }
    const [hasAllRows, hasAllCols] = [grid.hasAllRows(selection), grid.hasAllCols(selection)];
    if (hasAllRows && hasAllCols) add("deleteTable", Icons.deleteTableIcon, edits.deleteTable);
    else if (hasAllCols) add("deleteRow", Icons.deleteRowIcon, edits.deleteRow);
    else if (hasAllRows) add("deleteCol", Icons.deleteColIcon, edits.deleteColumn);
    return items;
  }

  private getAlignItems(): CommandItem[] {
    const createAlignItem = (align: string, textId: string, icon: string): CommandItem => ({
      ...this.createItem("", textId, icon, (block) => alignCells(block, this.getCells(), align)),
      updateStatus: (_editor, item) => (item.checked = (this.getLook("align") ?? "left") === align),
    });
    return [
      createAlignItem("left", "formatType.alignLeft", Icons.alignLeftIcon),
      createAlignItem("center", "formatType.alignCenter", Icons.alignCenterIcon),
      createAlignItem("right", "formatType.alignRight", Icons.alignRightIcon),
    ];
  }

  private getStyleItems(block: HTMLElement): CommandItem[] {
    const style = (id: string, textId: string, icon: string): CommandItem => ({
      ...this.createItem(id, textId, icon, () => this.editor.executeTextCommand(id)),
      updateStatus: (_editor, item, status) => (item.checked = status[id] === true),
    });
    const first = [
      style("style-bold", "fontType.bold", Icons.boldIcon),
      style("style-strikethrough", "fontType.strikethrough", Icons.strikethroughIcon),
    ];
    const more = [
      style("style-italic", "fontType.italic", Icons.italicIcon),
      style("style-underline", "fontType.underline", Icons.underlineIcon),
      ...(isEntireSelected(block) ? [] : [this.createTodoItem()]),
    ];
    if (this.editor.isMarkdownOnly()) return [...first, ...more];
    return [
      ...first,
      this.createColorItem(),
      { ...DROP_DOWN, id: "", label: t("comment.more"), icon: Icons.moreIcon, subItems: more },
    ];
  }

  private createTodoItem(): CommandItem {
    const toggle = (block: HTMLElement, { startRow, startCol }: TableSelection) => {
      this.editor.executeBlockCommand(this.editor.getCommandStatus().checkbox ? "toBodyText" : "toCheckbox");
      selectCell(block, { row: startRow, col: startCol }, "end");
    };
    return {
      ...this.createItem("", "blocks.todo", Icons.checkboxIcon, toggle),
      updateStatus: (_editor, item, status) => (item.checked = status.checkbox === true),
    };
  }

  private createColorItem(): CommandItem {
    const getColors = () => ({ color: this.getLook("fontColor"), bgColor: this.getLook("background") });
    const element = createPaletteElement(getColors(), {
      pick: (field, name) => {
        this.run((block) =>
          setCellLooks(block, this.getCells(), { [field === "color" ? "fontColor" : "background"]: name }),
        );
        return true;
      },
      clear: () =>
        this.run((block) => {
          setCellLooks(block, this.getCells(), { background: undefined, fontColor: undefined });
          removeTextColors(this.editor);
        }),
    });
    return {
      ...DROP_DOWN,
      id: "style-color",
      icon: Icons.fontColorIcon,
      className: "menu-font-color",
      subItems: [{ id: "", element }],
      updateStatus: (_editor, item) => Object.assign(item, getColors()),
    };
  }
}
