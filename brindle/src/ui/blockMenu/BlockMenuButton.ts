import { Owner } from "../../../../base/index.ts";
import { isEmptyTextBlock } from "../../blocks/blockData.ts";
import { getBlockContent, getBlockToolsContainer, getBlockType } from "../../blocks/blockElement.ts";
import { isHeadingBlock } from "../../blocks/blockFields.ts";
import * as kinds from "../../blocks/blockKinds.ts";
import { getParentBlock } from "../../blocks/container/navigation.ts";
import { cancelEvent } from "../../blocks/keyboard/cancelEvent.ts";
import type { SelectionDetail } from "../../blocks/selection/SelectionDetail.ts";
import { DragHandler } from "../../darg/DragHandler.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getVisiblePopover } from "../../editor/registry.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { BLOCK_TYPE, EDITOR_EVENT } from "../../interface/enums.ts";
import { BlockMenuButton as BlockMenuButtonBase } from "../../interface/widgets.ts";
import { createElement } from "../../utils/dom.ts";
import { Icons } from "../../utils/icons.ts";
import { getEventElement, listen } from "../listen.ts";
import { Menu } from "../menu/Menu.ts";
import { Popover } from "../Popover.ts";
import { getBlockCommands } from "./getBlockCommands.ts";

/** How far around the handle the pointer still counts as on it; this bridges the gap to the text. */
const REACH_PX = { x: 10, y: 15 };

/** A table or a code block has one handle for all that is in it. */
function getServedBlock(block: HTMLElement): HTMLElement {
  const owner = kinds.isComplexBlock(block) ? null : kinds.getParentComplexBlock(block);
  return owner && (kinds.isTableBlock(owner) || kinds.isCodeBlock(owner)) ? owner : block;
}

/** A wide table begins left of its block, or has been scrolled there. */
function getLeftOffset(block: HTMLElement): number {
  const table = kinds.isTableBlock(block) ? block.querySelector("table") : null;
  if (!table) return 0;
  const edge = Math.max(table.getBoundingClientRect().left, getBlockContent(block).getBoundingClientRect().left);
  return edge - block.getBoundingClientRect().left - (Number.parseFloat(getComputedStyle(table).marginLeft) || 0);
}

/** The handle beside the block that has the pointer or the caret. Resting on it opens the block's menu. */
export class BlockMenuButton extends BlockMenuButtonBase {
  private readonly menu = new Menu();
  private readonly button = createElement("div", [EDITOR_CLASS.BLOCK_MENU_BUTTON]);
  private readonly more = createElement("div", ["more"], this.button);
  private readonly add = createElement("div", ["add"], this.button);
  private readonly dragHandler: DragHandler;
  private block: HTMLElement | null = null;
  /** Where the handle is in the window, kept so that a move of the pointer reads no layout. Null when not known. */
  private rect: DOMRect | null = null;
  private whileShown = new Owner();

  constructor(readonly editor: Editor) {
    super();
    this.dragHandler = new DragHandler(editor);
    this.more.innerHTML = Icons.moreCircleIcon;
    this.add.innerHTML = Icons.addCircleIcon;
    this.button.addEventListener("mouseenter", () => this.showMenu());
    this.button.addEventListener("mousedown", (event) => this.handleMouseDown(event));
    this.button.addEventListener("click", (event) => this.handleClick(event));
  }

  /** Runs after every typed key too; for the block that it already serves it changes no element. */
  show(block = this.block): void {
    if (block !== this.block) this.hide();
    if (!block || !this.canServe(block)) return this.hide();
    this.rect = null;
    this.updateClasses(block);
    if (!this.block) this.serve(block);
    // Redrawing a block may have emptied its tools.
    const tools = getBlockToolsContainer(block, true);
    if (this.button.parentNode === tools) return;
    tools.append(this.button);
    this.updatedXOffset();
  }

  hide(): void {
    if (!this.block) return;
    this.whileShown.dispose();
    this.whileShown = new Owner();
    this.menu.destroy();
    this.button.remove();
    this.block.classList.remove(EDITOR_CLASS.BLOCK_ENTIRE_HOVER, EDITOR_CLASS.HIDE_LINE_NUMBER);
    this.block = null;
  }

  /** The next move of the pointer shows it again, as after a reload. */
  destroy(): void {
    this.dragHandler.destroy();
    this.hide();
  }

  isShowMenu(): boolean {
    return this.menu.isVisible();
  }

  /** For moves inside the editor. True when the pointer is on the handle, its menu or its block. */
  handleMouseMove(event: MouseEvent): boolean {
    const { editor } = this;
    this.button.style.pointerEvents = "";
    if (editor.options.isMobile || editor.isMouseDown()) return false;
    if (this.block && !(this.button.isConnected && this.canServe(this.block))) this.hide();

    const isNear = this.isNear(event);
    this.setHoverTag(isNear);
    if (isNear || this.menu.handleMouseMove(event)) return true;
    const under = getParentBlock(getEventElement(event));
    const block = under && getServedBlock(under);
    if (block && block === this.block) return true;
    this.show(block);
    return false;
  }

  /** True when the handle now shows for the selection's block. */
  handleSelectionChanged({ startBlock, endBlock }: SelectionDetail): boolean {
    // Another user's edit moves the selection too, and must not take the menu from under the pointer.
    if (this.isShowMenu()) return false;
    const block = startBlock && startBlock === endBlock ? getServedBlock(startBlock) : null;
    if (block !== this.block || this.editor.textToolbar.isVisibleForTextBlock()) this.hide();
    if (!block || this.editor.isMouseDown() || this.editor.textToolbar.isVisibleForTextBlock()) return false;
    // A handle that typing brings under the resting pointer must not open its menu.
    if (!this.button.matches(":hover")) this.button.style.pointerEvents = "none";
    this.show(block);
    return this.block !== null;
  }

  showMenu(): void {
    const { editor, block } = this;
    if (!block || this.isShowMenu()) return;
    // It would open by itself, with the entries of its last time.
    this.menu.destroy();
    if (!this.mayShowMenu()) return;
    const commands = getBlockCommands(block);
    const items = commands.length > 0 ? commands : [{ id: "", text: "None", disabled: true }];
    if (editor.callbacks.onShowBlockMenu?.(editor, block, items)) return;
    this.menu.createAutoHideMenu(block, this.getFirstButton(), this.button.parentElement, items);
  }

  getFirstButton(): HTMLElement {
    return this.button.classList.contains("for-empty") ? this.add : this.more;
  }

  dragNotAllowed(): boolean {
    return this.block !== null && kinds.dragNotAllowed(this.block);
  }

  updatedXOffset(): void {
    if (!this.block) return;
    this.rect = null;
    this.button.style.setProperty("--handle-left", `${getLeftOffset(this.block)}px`);
  }

  private canServe(block: HTMLElement): boolean {
    const { editor } = this;
    if (editor.options.isMobile || editor.isReadOnly() || editor.isTitleBlock(block)) return false;
    if (editor.contextMenu.isVisible?.()) return false;
    if (editor.isMainContainer(block)) return true;
    return (
      !editor.isMarkdownOnly() && (kinds.isComplexBlock(block) || Boolean(editor.options.showComplexBlockMenuButton))
    );
  }

  private serve(block: HTMLElement): void {
    const forgetRect = () => (this.rect = null);
    this.block = block;
    block.classList.add(EDITOR_CLASS.HIDE_LINE_NUMBER);
    this.whileShown.own(listen(document, "mousemove", (event) => this.handlePageMouseMove(event)));
    this.whileShown.own(listen(document, "scroll", forgetRect, { capture: true, passive: true }));
    this.whileShown.own(listen(window, "resize", forgetRect));
    this.whileShown.own(this.editor.events.on(EDITOR_EVENT.RESIZE, forgetRect));
  }

  private updateClasses(block: HTMLElement): void {
    const { classList } = this.button;
    classList.toggle("for-empty", getBlockType(block) === BLOCK_TYPE.TEXT && isEmptyTextBlock(block));
    classList.toggle("for-table", kinds.isTableBlock(block));
    classList.toggle("for-heading", isHeadingBlock(block));
    this.more.classList.toggle("dragNotAllowed", kinds.dragNotAllowed(block));
  }

  private isNear(event: MouseEvent): boolean {
    if (!this.block) return false;
    if (this.button.contains(getEventElement(event))) return true;
    const { left, right, top, bottom } = (this.rect ??= this.button.getBoundingClientRect());
    const { clientX: x, clientY: y } = event;
    return x > left - REACH_PX.x && x < right + REACH_PX.x && y > top - REACH_PX.y && y < bottom + REACH_PX.y;
  }

  private setHoverTag(on: boolean): void {
    const { editor } = this;
    const isBusy = editor.isDragging() || editor.getAgentSelector().isSelecting() || editor.textToolbar.isVisible();
    this.block?.classList.toggle(EDITOR_CLASS.BLOCK_ENTIRE_HOVER, on && !isBusy);
  }

  private mayShowMenu(): boolean {
    const { editor } = this;
    if (editor.options.hideBlockMenu || editor.linkDialogShow || editor.contextMenu.isVisible?.()) return false;
    if (editor.isMouseDown() || editor.isDragging() || editor.getAgentSelector().isSelecting()) return false;
    const other = getVisiblePopover();
    return !(other instanceof Popover && other.isVisible()) || Boolean(other.options?.allowsBlockMenu);
  }

  private handlePageMouseMove(event: MouseEvent): void {
    if (!this.button.isConnected) return this.hide();
    if (this.editor.isInEditor(event.target) || this.menu.handleMouseMove(event) || this.isNear(event)) return;
    this.hide();
  }

  /** The press is not the note's: it must neither move the caret nor begin a selection. */
  private handleMouseDown(event: MouseEvent): void {
    cancelEvent(event);
    if (this.block && event.button === 0 && this.more.contains(getEventElement(event)) && !this.dragNotAllowed())
      this.dragHandler.startDrag(event, this.block, (moved) => this.show(moved));
  }

  private handleClick(event: MouseEvent): void {
    const { editor, block } = this;
    cancelEvent(event);
    if (!block) return;
    editor.selectBlock(block, 0);
    if (isEmptyTextBlock(block)) return;
    editor.selectEntireBlock(block);
    editor.callbacks.onBlockMenuButtonClick?.(editor, block, event);
  }
}
