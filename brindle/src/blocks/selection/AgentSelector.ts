import type { DocData } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import type { Hidable } from "../../interface/widgets.ts";
import { hasCtrlOrCmdOnly, isBackspace, isDelete, isEnterOnly, isPrintableKey } from "../keyboard/keyboardTypes.ts";
import { clearContainer } from "./clearSelection.ts";

/** Holds a selection that no range of the page can express, such as a rectangle of table cells. */
export interface SpecialSelector {
  destroy(): void;
  isSelected(): boolean;
  /** The selection spans more than one unit. */
  isMultiSelected(): boolean;
  /** The selection covers its whole block. */
  isFullSelected(): boolean;
  /** The user is still dragging. */
  isSelecting(): boolean;
  isMultiSelecting(): boolean;
  /** The block that holds the selection. */
  getSelectedBlock(): HTMLElement;
  getDetail(): unknown;
  getSelectedSubContainers(): HTMLElement[];
  getSelectedBlocks(): HTMLElement[];
  getContextMenuData(): CommandItem[];
  /** True when it took the update for that block. */
  updateSelection(block: HTMLElement, ...details: unknown[]): boolean;
  getCurPopover(): Hidable | null | undefined;
  selectionToDoc(): DocData;
  selectionToHtml(): string;
  /** True when it selected the block in its own way. */
  selectBlock(block: HTMLElement): boolean;
  clearSelection(): void;
}

type SpecialSelectorFactory = (editor: Editor) => SpecialSelector;

const factories: SpecialSelectorFactory[] = [];

/** Editors created from now on hold a selector of this kind. */
export function registerAgentSelector(factory: SpecialSelectorFactory): void {
  factories.push(factory);
}

export function createAllAgentSelector(editor: Editor): SpecialSelector[] {
  return factories.map((create) => create(editor));
}

/** Answers for all special selectors of one editor. While one has a selection, the editor's own is INVALID. */
export class AgentSelector {
  private selectors: SpecialSelector[];

  constructor(private readonly editor: Editor) {
    this.selectors = createAllAgentSelector(editor);
  }

  destroy(): void {
    for (const selector of this.selectors) selector.destroy();
    this.selectors = [];
  }

  isSelected(): boolean {
    return this.findSelected() !== undefined;
  }

  isMultiSelected(): boolean {
    return this.selectors.some((selector) => selector.isMultiSelected());
  }

  isFullSelected(): boolean {
    return this.selectors.some((selector) => selector.isFullSelected());
  }

  isSelecting(): boolean {
    return this.selectors.some((selector) => selector.isSelecting());
  }

  isMultiSelecting(): boolean {
    return this.selectors.some((selector) => selector.isMultiSelecting());
  }

  getSelectedBlock(): HTMLElement | null {
    return this.findSelected()?.getSelectedBlock() ?? null;
  }

  getDetail(): unknown {
    return this.findSelected()?.getDetail() ?? null;
  }

  getContextMenuData(): CommandItem[] {
    return this.findSelected()?.getContextMenuData() ?? [];
  }

  getSelectedSubContainers(): HTMLElement[] {
    return this.selectors.map((selector) => selector.getSelectedSubContainers()).find((list) => list.length > 0) ?? [];
  }

  getSelectedBlocks(): HTMLElement[] {
    return this.selectors.map((selector) => selector.getSelectedBlocks()).find((list) => list.length > 0) ?? [];
  }

  updateSelection(block: HTMLElement, ...details: unknown[]): boolean {
    return this.selectors.some((selector) => selector.updateSelection(block, ...details));
  }

  selectBlock(block: HTMLElement): boolean {
    return this.selectors.some((selector) => selector.selectBlock(block));
  }

  getCurPopover(): Hidable | null {
    return this.selectors.map((selector) => selector.getCurPopover()).find((popover) => popover?.isVisible()) ?? null;
  }

  selectionToDoc(): DocData {
    return this.findSelected()?.selectionToDoc() ?? { blocks: [], comments: {}, meta: {} };
  }

  selectionToHtml(): string {
    return this.findSelected()?.selectionToHtml() ?? "";
  }

  clearSelection(): void {
    for (const selector of this.selectors) selector.clearSelection();
  }

  /** Empties the selected containers in one undo step and puts the caret into the first. */
  deleteSelectedContents(): void {
    const { editor } = this;
    if (!editor.isSelectionWritable()) return;
    editor.inUndoGroup(() => {
      const [first] = this.getSelectedSubContainers().map(clearContainer);
      if (!first) return;
      this.clearSelection();
      editor.selectBlock(first, 0);
    });
  }

  /** A key that would replace a selection only empties this one. */
  handleMultiBlocksEvent(event: KeyboardEvent): boolean {
    if (hasCtrlOrCmdOnly(event)) return false;
    if (!isPrintableKey(event.key) && !isBackspace(event) && !isDelete(event) && !isEnterOnly(event)) return false;
    const empty = () => this.deleteSelectedContents();
    if (isPrintableKey(event.key)) this.editor.undoState.replace(empty);
    else empty();
    return true;
  }

  private findSelected(): SpecialSelector | undefined {
    return this.selectors.find((selector) => selector.isSelected());
  }
}
