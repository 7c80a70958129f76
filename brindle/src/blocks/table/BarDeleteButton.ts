import { getEditor } from "../../editor/registry.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { t } from "../../locale/i18n.ts";
import { setTooltip } from "../../ui/tooltipAttributes.ts";
import { createElement } from "../../utils/elements.ts";
import { Icons } from "../../utils/icons.ts";
import { getBlockToolsContainer, isEntireSelected } from "../blockElement.ts";
import { deleteColumn, deleteRow } from "./structureEdits.ts";
import { getGrid } from "./tableElement.ts";
import { getTableSelection } from "./TableSelection.ts";

const DELETE_TAG_CLASS = "table-selection-delete-tag";
const SELECTION_MARKS = `.${EDITOR_CLASS.TABLE_SELECTION_MASK}, .table-col-bar-item.active, .table-row-bar-item.active`;

/** The button at a table's bars that deletes the selected columns or rows. Under the pointer it tints what would go. */
export class BarDeleteButton {
  private readonly element = createElement("button", ["table-bar-delete-button"]);
  private tinted: Element[] = [];

  constructor(private readonly block: HTMLElement) {
    const { element } = this;
    Object.assign(element, { type: "button", tabIndex: -1, innerHTML: Icons.deleteIcon });
    // A drag along the strips may pass over it.
    element.addEventListener("mousemove", (event) => event.buttons === 0 && this.tint());
    element.addEventListener("mouseleave", () => this.untint());
    element.addEventListener("mousedown", (event) => {
      // The editor would end the selection that the click is about.
      event.preventDefault();
      event.stopPropagation();
    });
    element.addEventListener("click", () => this.deleteSelection());
  }

  /** `middle` is the centre of the selection along that bar, in px. */
  show(layer: HTMLElement, side: "left" | "top", middle: number, textId: string): void {
    const { element } = this;
    this.untint();
    element.style.cssText = `${side}: ${middle}px`;
    element.ariaLabel = t(textId);
    setTooltip(element, t(textId));
    if (element.parentNode !== layer) layer.append(element);
  }

  hide(): void {
    this.untint();
    this.element.remove();
  }

  private tint(): void {
    const { block } = this;
    if (this.tinted.length > 0) return;
    const tools = getBlockToolsContainer(block, true);
    this.tinted = isEntireSelected(block) ? [block] : [...tools.querySelectorAll(SELECTION_MARKS)];
    for (const element of this.tinted) element.classList.add(DELETE_TAG_CLASS);
  }

  private untint(): void {
    for (const element of this.tinted.splice(0)) element.classList.remove(DELETE_TAG_CLASS);
  }

  private deleteSelection(): void {
    const { block } = this;
    const editor = getEditor(block);
    const selection = getTableSelection(block);
    if (!selection) return;
    // With the last of its columns goes the table.
    const remove = getGrid(block).hasAllRows(selection) ? deleteColumn : deleteRow;
    editor.inUndoGroup(() => remove(block, selection));
    editor.updateCommandStatus();
  }
}
