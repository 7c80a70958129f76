// An embed has no caret of the browser's. Classes on its block draw one before it or after it, or select it whole.
import { addClass, hasClass, removeClass } from "../utils/dom.ts";
import { notify } from "./blockHooks.ts";
import { getParentComplexBlock, isComplexBlock, isEmbedBlock } from "./blockKinds.ts";
import { getAllBlocksInComplexBlock, getNextBlock } from "./container/navigation.ts";
import { getBlockEmbedClass } from "./Embed.ts";
import { type BlockSelection, hasBlocks, type SelectionDetail } from "./selection/SelectionDetail.ts";

type Mark = "full" | "left" | "right";

const SELECTED_CLASS = "embed-selected";
const MARK_CLASSES = [SELECTED_CLASS, "embed-caret-full", "embed-caret-left", "embed-caret-right"];

/** Searching the page for the marks would cost every caret move a walk over the whole note. */
const markedBlocks = new Set<WeakRef<HTMLElement>>();

function setMark(block: HTMLElement, mark: Mark): void {
  if (!hasClass(block, SELECTED_CLASS)) markedBlocks.add(new WeakRef(block));
  removeClass(block, ...MARK_CLASSES);
  addClass(block, SELECTED_CLASS, `embed-caret-${mark}`);
  notify(block, "select", null);
}

/** Returns the blocks that lost their marks and are still in the page. */
function clearMarks(keep: ReadonlySet<HTMLElement | undefined>): HTMLElement[] {
  const cleared: HTMLElement[] = [];
  for (const reference of markedBlocks) {
    const block = reference.deref();
    if (block && keep.has(block)) continue;
    markedBlocks.delete(reference);
    if (block) removeClass(block, ...MARK_CLASSES);
    if (block?.isConnected) cleared.push(block);
  }
  return cleared;
}

function chooseMark(
  block: HTMLElement,
  { startBlock, endBlock, startOffset, endOffset }: SelectionDetail,
): Mark | null {
  if (block !== startBlock) return endOffset === 0 ? null : "full";
  if (block === endBlock && startOffset === 0 && endOffset === 0) return "left";
  return startOffset === 0 ? "full" : "right";
}

/** Marks an embed block in which the selection starts or ends. */
export function markSelectedEmbed(block: HTMLElement, detail: SelectionDetail): boolean {
  const mark = chooseMark(block, detail);
  if (mark) {
    setMark(block, mark);
    getBlockEmbedClass(block).handleSelectChanged?.(block, detail);
  }
  return true;
}

function getEmbedsInRange({ startBlock, endBlock, endOffset, range }: BlockSelection): HTMLElement[] {
  const embeds: HTMLElement[] = [];
  const last = getParentComplexBlock(endBlock) ?? endBlock;
  for (
    let block: HTMLElement | null = getParentComplexBlock(startBlock) ?? startBlock;
    block;
    block = getNextBlock(block)
  ) {
    if (isEmbedBlock(block)) embeds.push(block);
    if (isComplexBlock(block))
      embeds.push(
        ...getAllBlocksInComplexBlock(block).filter((inner) => isEmbedBlock(inner) && range.intersectsNode(inner)),
      );
    if (block === last) break;
  }
  return embeds.filter((block) => block !== endBlock || endOffset !== 0);
}

/** Leaves marks only on the embeds that the selection covers. */
export function fixAllBlocksSelection(detail: SelectionDetail): void {
  const embeds = hasBlocks(detail) && detail.startBlock !== detail.endBlock ? getEmbedsInRange(detail) : null;
  for (const block of clearMarks(new Set(embeds ?? [detail.startBlock])))
    getBlockEmbedClass(block).handleUnselectChanged?.(block, detail);
  for (const block of embeds ?? []) setMark(block, "full");
}
