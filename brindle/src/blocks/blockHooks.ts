// Forwards to the hooks of a block's class, with the default for a class that lacks the hook.
import { assert, type BlockAlign, type DocData } from "../../../commons/index.ts";
import { getEditor } from "../editor/registry.ts";
import type { CommandItem } from "../interface/CommandItem.ts";
import type { CommandParams, CommandStatus } from "../interface/commands.ts";
import type { InsertBlockOptions } from "../interface/editOptions.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import type { BlockData } from "../text/BlockData.ts";
import type { ChildChangeReason, ChildContainerData, PasteData, PointerPosition, ToolbarPlace } from "./BlockClass.ts";
import { getParentComplexBlock, isComplexBlock } from "./blockKinds.ts";
import { getBlockClass, getBlockClassByType, isBlockTypeRegistered } from "./blockRegistry.ts";
import type { SelectionDetail } from "./selection/SelectionDetail.ts";

export function getSubContainerInComplexBlock(
  block: HTMLElement,
  container: HTMLElement,
  direction: "top" | "bottom",
): HTMLElement | null {
  const hook = getBlockClass(block).getSubContainerInComplexBlock;
  assert(hook, "not a complex block");
  return hook(block, container, direction);
}

export function replaceChildrenId(type: string, doc: DocData, data: BlockData): void {
  const hook = getBlockClassByType(type).replaceChildrenId;
  assert(hook, "not a complex block type");
  hook(doc, data);
}

export function fixEmptyContainer(block: HTMLElement, options: InsertBlockOptions): boolean {
  assert(isComplexBlock(block), "not a complex block");
  return getBlockClass(block).fixEmptyContainer?.(block, options) ?? false;
}

export function getChildContainersData(block: HTMLElement): ChildContainerData[] {
  return getBlockClass(block).getChildContainersData?.(block) ?? [];
}

export function getContainerAlign(block: HTMLElement, container: HTMLElement): BlockAlign | null {
  return getBlockClass(block).getContainerAlign?.(block, container) ?? null;
}

/** Tells the complex block that the child lies in, if there is one. */
export function handleChildBlockChanged(child: HTMLElement, reason: ChildChangeReason): void {
  const owner = getParentComplexBlock(child);
  if (owner) getBlockClass(owner).handleChildBlockChanged?.(owner, child, reason);
}

export function clearSelection(block: HTMLElement): boolean {
  return getBlockClass(block).clearSelection?.(block) ?? false;
}

export function executeBlockCommand(block: HTMLElement, command: string, params: CommandParams = {}): unknown {
  return getBlockClass(block).executeBlockCommand?.(block, command, params);
}

export function executeTextCommand(
  block: HTMLElement,
  command: string,
  start: number,
  end: number,
  params: CommandParams = {},
): unknown {
  return getBlockClass(block).executeTextCommand?.(block, command, start, end, params);
}

export function getBlockCommandStatus(block: HTMLElement): CommandStatus {
  return getBlockClass(block).getBlockCommandStatus?.(block) ?? {};
}

export function getTextCommandStatus(
  block: HTMLElement,
  offset: number,
  options = { selectNext: false },
): CommandStatus {
  return getBlockClass(block).getTextCommandStatus?.(block, offset, options) ?? {};
}

/** A host that has the callback decides alone. */
export function getToolbarOptions(
  block: HTMLElement,
  detail: SelectionDetail,
  place: ToolbarPlace,
): CommandItem[] | null {
  const editor = getEditor(block);
  const { onGetBlockToolbarOptions } = editor.callbacks;
  if (onGetBlockToolbarOptions) return onGetBlockToolbarOptions(editor, block, detail, place) ?? null;
  return getBlockClass(block).getToolbarOptions?.(block, detail, place) ?? null;
}

export function getTextToolbarOptions(block: HTMLElement, target: HTMLElement): CommandItem[] | null {
  return getBlockClass(block).getTextToolbarOptions?.(block, target) ?? null;
}

export function getContextMenuData(block: HTMLElement, detail: SelectionDetail, target: Node): CommandItem[] | null {
  return getBlockClass(block).getContextMenuData?.(block, detail, target) ?? null;
}

export function handleKeydownEvent(block: HTMLElement, detail: SelectionDetail, event: KeyboardEvent): boolean {
  return getBlockClass(block).handleKeydownEvent?.(block, detail, event) ?? false;
}

export function handleSelectionChanged(
  block: HTMLElement,
  detail: SelectionDetail,
  lastEvent?: Event | null,
  lastPosition?: PointerPosition,
): boolean {
  return getBlockClass(block).handleSelectionChanged?.(block, detail, lastEvent, lastPosition) ?? false;
}

export function handleBlockClicked(block: HTMLElement, event: MouseEvent): boolean {
  return getBlockClass(block).handleBlockClicked?.(block, event) ?? true;
}

export function handleBlockMouseDown(block: HTMLElement, event: MouseEvent): boolean {
  return getBlockClass(block).handleBlockMouseDown?.(block, event) ?? false;
}

export function handleBlockMouseMove(block: HTMLElement, event: MouseEvent): boolean {
  return getBlockClass(block).handleBlockMouseMove?.(block, event) ?? true;
}

export function handleBlockLoaded(block: HTMLElement): void {
  getBlockClass(block).handleBlockLoaded?.(block);
}

export function handleBlockReload(container: HTMLElement, block: HTMLElement): void {
  getBlockClass(block).handleBlockReload?.(container, block);
}

export function handlePaste(block: HTMLElement, data: PasteData, detail: SelectionDetail): boolean {
  return getBlockClass(block).handlePaste?.(block, data, detail) ?? false;
}

export function accept(block: HTMLElement, type: string): boolean {
  return getBlockClass(block).accept?.(block, type) ?? true;
}

export function createSplittedBlockData(block: HTMLElement): Partial<BlockData> {
  return getBlockClass(block).createSplittedBlockData?.(block) ?? {};
}

export function highlightText(block: HTMLElement, keyword: string): void {
  getBlockClass(block).highlightText?.(block, keyword);
}

export function notify(block: HTMLElement, command: string, data?: unknown): unknown {
  return getBlockClass(block).notify?.(block, command, data) ?? null;
}

export function getBlockAbstract(block: HTMLElement): string {
  return getBlockClass(block).getAbstract?.(block) ?? "";
}

export function toMarkdown(
  doc: DocData,
  containerKey: string,
  index: number,
  data: BlockData,
  options: unknown,
): string | undefined {
  if (!isBlockTypeRegistered(data.type)) return undefined;
  return getBlockClassByType(data.type).toMarkdown?.(doc, containerKey, index, data, options);
}

/** Outside the editor only a line that runs from right to left says so. */
export function settleDirection(copy: HTMLElement): void {
  // Before Chrome 120, "auto" has to do.
  if (!CSS.supports("selector(:dir(rtl))")) return;
  if (copy.matches(":dir(rtl)")) copy.dir = "rtl";
  else copy.removeAttribute("dir");
}

/** The block's markup for an export: without tools and other users' carets, and not editable. */
export function toHtml(block: HTMLElement): string {
  const hook = getBlockClass(block).toHtml;
  if (hook) return hook(block);
  const copy = block.cloneNode(true) as HTMLElement;
  // What is painted on a canvas, as a chart is, has no markup.
  const canvases = block.querySelectorAll("canvas");
  for (const [index, blank] of copy.querySelectorAll("canvas").entries()) {
    const picture = Object.assign(new Image(), { src: canvases[index]?.toDataURL() ?? "", className: blank.className });
    picture.style.cssText = blank.style.cssText;
    blank.replaceWith(picture);
  }
  for (const extra of copy.querySelectorAll(`.${EDITOR_CLASS.BLOCK_TOOLS}, .fake-caret`)) extra.remove();
  for (const element of [copy, ...copy.querySelectorAll("[contenteditable]")])
    element.setAttribute("contenteditable", "false");
  for (const line of [copy, ...copy.querySelectorAll<HTMLElement>("[dir]")]) settleDirection(line);
  return copy.outerHTML;
}
