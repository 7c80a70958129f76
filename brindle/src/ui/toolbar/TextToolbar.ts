import type { Disposer } from "../../../../base/index.ts";
import { getBlockContent, getBlockToolsContainer } from "../../blocks/blockElement.ts";
import { getToolbarOptions } from "../../blocks/blockHooks.ts";
import { isEmbedBlock, isTextTypeBlock } from "../../blocks/blockKinds.ts";
import { flushSelectionRepair } from "../../blocks/container/fixSelection.ts";
import type { SelectionDetail } from "../../blocks/selection/SelectionDetail.ts";
import type { Editor } from "../../editor/Editor.ts";
import { type CommandItem, joinItemGroups } from "../../interface/CommandItem.ts";
import type { CommandStatus } from "../../interface/commands.ts";
import { TextToolbar as TextToolbarBase } from "../../interface/widgets.ts";
import { getRangeRect } from "../../utils/dom.ts";
import type { PopoverEvent } from "../Popover.ts";
import { Toolbar } from "./Toolbar.ts";
import {
  chooseToolbarBlocks,
  coversNoText,
  coversOnlyLineBreak,
  reachesOutOfText,
  type ToolbarBlocks,
} from "./toolbarBlocks.ts";

function getItems(editor: Editor, block: HTMLElement, detail: SelectionDetail): CommandItem[] {
  const own = getToolbarOptions(block, detail, "hover") ?? [];
  return joinItemGroups(own, editor.callbacks.onGetBlockCommand?.(editor, block, detail, "hover", null, own));
}

function getAnchorRect(block: HTMLElement, detail: SelectionDetail): DOMRect {
  if (isEmbedBlock(block)) return getBlockContent(block).getBoundingClientRect();
  const rect = isTextTypeBlock(block) && !detail.collapsed ? getRangeRect(detail.range) : null;
  return rect && (rect.width || rect.height) ? rect : block.getBoundingClientRect();
}

/** The bar over the selected text, or over a block without text that has the pointer or the caret. */
export class TextToolbar extends TextToolbarBase {
  private readonly toolbar = new Toolbar();
  /** Lies over the selection, in the block's tools, so that it scrolls with the note and leaves with the block. */
  private readonly anchor = Object.assign(document.createElement("div"), { id: "editor-text-toolbar-popover-target" });
  private editor: Editor | null = null;
  private blocks: ToolbarBlocks | null = null;
  /** After the pointer, that is. */
  private hasMovedLast = false;

  constructor() {
    super();
    this.toolbar.on("hide", () => {
      this.blocks = null;
      this.anchor.remove();
    });
  }

  /** Without `force`, a toolbar for the same blocks stays as it is. */
  update(editor: Editor, force: boolean): void {
    if (editor.options.isMobile || editor.contextMenu.isVisible?.() || editor.linkDialogShow) return;
    this.editor = editor;
    const selector = editor.getAgentSelector();
    if (editor.blockMenuButton?.isShowMenu() || selector.isMultiSelected() || selector.isMultiSelecting())
      return this.hide(true);

    let detail = editor.getSelectionDetail();
    if (coversOnlyLineBreak(detail)) return this.hide(true);
    if (reachesOutOfText(detail)) {
      flushSelectionRepair();
      detail = editor.getSelectionDetail();
    }
    const blocks = chooseToolbarBlocks(detail, editor.getHoverBlock());
    if (!blocks || !editor.isInEditor(blocks.command)) return this.reset();
    const unchanged = blocks.current === this.blocks?.current && blocks.command === this.blocks.command;
    if ((unchanged && !force) || coversNoText(detail)) return;

    const items = getItems(editor, blocks.command, detail);
    // A block without any may get some while the pointer rests on it, such as a file once it is stored.
    if (items.length === 0) return this.reset();
    this.show(editor, blocks.command, detail, items);
    this.blocks = blocks;
  }

  updateStatus(editor: Editor, status: CommandStatus): void {
    this.toolbar.updateStatus(editor, status);
  }

  /**
   * Under the pointer it stays, which may be about to press a button, or in a menu of the bar. A pointer that has only
   * rested since the bar came along doesn't hold it: who double-clicks a word leaves it there.
   */
  override updatePosition(): void {
    const { popover } = this.toolbar;
    if (!this.hasMovedLast && popover.box()?.matches(":hover")) return;
    if (!this.hasMovedLast)
      document.addEventListener("mousemove", () => (this.hasMovedLast = false), { once: true, capture: true });
    this.hasMovedLast = true;
    popover.updatePosition();
  }

  hide(force?: boolean): void {
    this.blocks = null;
    this.toolbar.hide(force);
  }

  reset(): void {
    this.hide(false);
  }

  isVisible(): boolean {
    return this.toolbar.isVisible();
  }

  isVisibleForTextBlock(): boolean {
    return this.blocks !== null && this.editor?.isReadOnly() === false && isTextTypeBlock(this.blocks.current);
  }

  isMyPopover(popover: unknown): boolean {
    return this.isVisible() && popover === this.toolbar.popover;
  }

  on(name: PopoverEvent, listener: () => void): Disposer {
    return this.toolbar.on(name, listener);
  }

  destroy(): void {
    this.toolbar.destroy();
    this.anchor.remove();
    this.editor = this.blocks = null;
  }

  private show(editor: Editor, block: HTMLElement, detail: SelectionDetail, items: CommandItem[]): void {
    editor.getAgentSelector().getCurPopover()?.hide();
    const rect = getAnchorRect(block, detail);
    const frame = block.getBoundingClientRect();
    const px = (length: number) => `${length / editor.getCurrentScale()}px`;
    Object.assign(this.anchor.style, {
      left: px(rect.left - frame.left),
      right: px(frame.right - rect.right),
      top: px(rect.top - frame.top),
      height: px(rect.height),
    });
    getBlockToolsContainer(block, true).append(this.anchor);
    this.toolbar.createManualHideToolbar(block, this.anchor, items, {
      offset: isEmbedBlock(block) ? [0, 0] : undefined,
      popoverOptions: { maxWidth: "none", allowsBlockMenu: true },
    });
  }
}
