// The browser puts the selection in places where no text is: between blocks, inside boxes and embeds. Shortly after
// each change it is moved to the nearest proper place, and the blocks are told about it.
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { SelectionDetailType } from "../../interface/enums.ts";
import { isSafari } from "../../utils/browser.ts";
import { hasClass, isTag } from "../../utils/dom.ts";
import type { PointerPosition } from "../BlockClass.ts";
import { handleSelectionChanged } from "../blockHooks.ts";
import { getTextElement, isEmbedBlock, isTextTypeBlock, nodeInBlockTools } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import { fixAllBlocksSelection } from "../embedSelection.ts";
import { type MoveTarget, tryMoveCaretToBlock } from "../selection/caretPlacement.ts";
import { getRangeDetail } from "../selection/readSelection.ts";
import { selectBlocksWithDirect } from "../selection/selectBlocks.ts";
import type { SelectionDetail } from "../selection/SelectionDetail.ts";
import { isEndWithRemoteCaret } from "../text-element/TextRange.ts";
import { autoScroll } from "./autoScroll.ts";
import { getParentBlock } from "./navigation.ts";

const REPAIR_DELAY_MS = 10;
const RECENT_CLICK_MS = 300;

interface SelectionRepairRequest {
  autoScroll: boolean;
  mouseDown: boolean;
  /** `timeValue` is when the editor saw the event, in ms since 1970. */
  lastEvent?: (Event & { timeValue?: number }) | null;
  lastPosition?: PointerPosition;
}

/** The page has one selection, so one timer serves all editors. */
let pending: { editor: Editor; autoScroll: boolean; timer: ReturnType<typeof setTimeout>; run: () => void } | null =
  null;

/** Of a burst of requests only the last is carried out. It brings the caret into view if any of them asked for that. */
export function fixSelection(editor: Editor, request: SelectionRepairRequest): void {
  clearTimeout(pending?.timer);
  const autoScroll = request.autoScroll || (pending?.editor === editor && pending.autoScroll);
  const run = () => {
    pending = null;
    if (!editor.destroyed) repair(editor, { ...request, autoScroll });
  };
  pending = { editor, autoScroll, run, timer: setTimeout(run, REPAIR_DELAY_MS) };
}

/** Carries out a waiting request now. */
export function flushSelectionRepair(): void {
  clearTimeout(pending?.timer);
  pending?.run();
}

export function cancelSelectionRepair(editor: Editor): void {
  if (pending?.editor !== editor) return;
  clearTimeout(pending.timer);
  pending = null;
}

function findClickedPictureBlock(event: SelectionRepairRequest["lastEvent"]): HTMLElement | null {
  if (Date.now() - (event?.timeValue ?? 0) >= RECENT_CLICK_MS || !(event instanceof MouseEvent)) return null;
  const element = document.elementFromPoint(event.clientX, event.clientY);
  const block = isTag(element, "img") ? getParentBlock(element) : null;
  return block && isEmbedBlock(block) ? block : null;
}

/** Where one end of the range belongs, and whether it has to move for that. */
function placeEdge({ range, direction }: SelectionDetail, edge: "start" | "end") {
  const point = range.cloneRange();
  point.collapse(edge === "start");
  const target = tryMoveCaretToBlock(point.startContainer, point.startOffset, edge);
  if (target.block) return { block: target.block, offset: target.offset ?? 0, moved: true };
  const { startBlock, startOffset = 0 } = getRangeDetail(point, direction);
  return { block: startBlock, offset: startOffset, moved: false };
}

function settleRange(detail: SelectionDetail): void {
  const { range, startBlock, startOffset = 0, endOffset = -1, direction } = detail;
  if (detail.type === SelectionDetailType.ONE_TEXT_BLOCK && startBlock) {
    if (!getTextElement(startBlock).contains(range.commonAncestorContainer)) {
      return selectBlocksWithDirect(startBlock, startOffset, startBlock, endOffset, direction);
    }
  }
  const [start, end] = [placeEdge(detail, "start"), placeEdge(detail, "end")];
  if ((start.moved || end.moved) && start.block && end.block) {
    selectBlocksWithDirect(start.block, start.offset, end.block, end.offset, direction);
  }
}

/** False while the selection is still on its way. */
function settle(editor: Editor, detail: SelectionDetail, request: SelectionRepairRequest): boolean {
  const { range, startBlock } = detail;
  // The third press of a triple click may come before the repair after the second.
  if (!range.collapsed && (request.mouseDown || editor.mouseDown)) return false;
  if (range.collapsed && startBlock && isSafari() && isBehindRemoteCaret(startBlock, detail.startOffset)) {
    console.debug("fix safari caret");
    editor.later(() => editor.selectBlock(startBlock, -1), 0);
    return false;
  }
  const pictureBlock = findClickedPictureBlock(request.lastEvent);
  if (pictureBlock) {
    editor.selectBlock(pictureBlock, 0);
  } else if (!range.collapsed) {
    settleRange(detail);
  } else {
    const target = findCaretTarget(range);
    if (target.block) editor.selectBlock(target.block, target.offset ?? 0);
  }
  return true;
}

/** Where a caret has to go. Without a block it may stay. */
function findCaretTarget({ startContainer, startOffset }: Range): MoveTarget {
  // Both places in an embed's container are proper ones for a caret, though only the first starts a range.
  if (hasClass(startContainer, EDITOR_CLASS.EMBED_CONTAINER)) return {};
  return tryMoveCaretToBlock(startContainer, startOffset, "start");
}

/** Whether a repair would move the selection. */
export function isMisplaced(range: Range): boolean {
  const { collapsed, startContainer, startOffset, endContainer, endOffset } = range;
  if (collapsed) return Boolean(findCaretTarget(range).block);
  return Boolean(
    tryMoveCaretToBlock(startContainer, startOffset, "start").block ??
    tryMoveCaretToBlock(endContainer, endOffset, "end").block,
  );
}

function isBehindRemoteCaret(block: HTMLElement, offset: number | undefined): boolean {
  return isTextTypeBlock(block) && offset === getBlockTextLength(block) && isEndWithRemoteCaret(getTextElement(block));
}

function repair(editor: Editor, request: SelectionRepairRequest): void {
  const before = editor.getSelectionDetail();
  const anchor = document.getSelection()?.anchorNode;
  if (!anchor || nodeInBlockTools(anchor) || editor.isComposing()) return;
  if (!editor.rootContainer().contains(before.range.startContainer) || !settle(editor, before, request)) {
    return fixAllBlocksSelection(before);
  }

  const detail = editor.getSelectionDetail();
  for (const block of new Set([detail.startBlock, detail.endBlock])) {
    if (block) handleSelectionChanged(block, detail, request.lastEvent, request.lastPosition);
  }
  fixAllBlocksSelection(detail);
  // A reader's view follows only a range being extended; so does a view that was moved with the wheel.
  if (request.autoScroll && (!detail.collapsed || (!editor.isReadOnly() && !editor.mouseWheeled))) autoScroll(editor);
}
