/** Where a navigation key takes the caret. Between lines and blocks it keeps its column. */
import type { Editor } from "../../editor/Editor.ts";
import { isEmptyTextBlock } from "../blockData.ts";
import { isVisible } from "../blockElement.ts";
import { getSubContainerInComplexBlock } from "../blockHooks.ts";
import { getParentComplexBlock, getTextElement, isComplexBlock, isEmbedBlock, isTextTypeBlock } from "../blockKinds.ts";
import { getBlockTextLength } from "../blockText.ts";
import { getNextVisibleBlockInDeep, getPreviousVisibleBlockInDeep } from "../container/deepNavigation.ts";
import {
  getAllBlocksInComplexBlock,
  getBlockCount,
  getBlockIndex,
  getFirstBlock,
  getLastBlock,
  getNextBlock,
  getParentContainer,
  getPreviousBlock,
} from "../container/navigation.ts";
import { adjustArrowMove } from "../Embed.ts";
import { type CaretLineDetail, getCaretDetail, getLineEndStop, getLineHomeOffset } from "../selection/lineGeometry.ts";
import { getSelection } from "../selection/readSelection.ts";
import { getNextWordOffset, getPreviousWordOffset } from "../text-element/wordOffsets.ts";
import { hasCtrlOrCmdOnly, isMac } from "./keyboardTypes.ts";

const BLOCKS_PER_PAGE = 5;

/** The key, and the end of the selection that it moves. */
interface Move {
  editor: Editor;
  event: KeyboardEvent;
  block: HTMLElement;
  offset: number;
}

export interface MoveResult {
  block: HTMLElement;
  offset: number;
  /** The offset is meant as the end of a line, not as the start of the next. */
  moveToEnd?: boolean;
}

/** Null when the caret stays. May insert an empty paragraph where the caret would have nowhere to go. */
export function findMoveTarget(move: Move): MoveResult | null {
  switch (move.event.key) {
    case "ArrowLeft":
      return moveSideways(move, "left");
    case "ArrowRight":
      return moveSideways(move, "right");
    case "ArrowUp":
      return moveUp(move);
    case "ArrowDown":
      return moveDown(move);
    case "Home":
      return moveToLineStart(move);
    case "End":
      return moveToLineEnd(move);
    default:
      return moveByPage(move, move.event.key === "PageUp" ? getPreviousBlock : getNextBlock);
  }
}

/** Reads the layout, so it is asked only by the keys that need lines. */
function measureLine({ block, offset }: Move): CaretLineDetail {
  return getCaretDetail(getSelection(), block, offset);
}

function moveToLineStart(move: Move): MoveResult {
  return { block: move.block, offset: measureLine(move).homeOffset };
}

function moveToLineEnd(move: Move): MoveResult | null {
  const { atEnd, homeOffset } = measureLine(move);
  return atEnd ? null : { block: move.block, offset: getLineEndStop(move.block, homeOffset), moveToEnd: true };
}

function moveSideways(move: Move, side: "left" | "right"): MoveResult | null {
  const { editor, event, block, offset } = move;
  const toLeft = side === "left";
  const inText = isTextTypeBlock(block);
  if (isEmbedBlock(block)) {
    const own = adjustArrowMove(editor, event, measureLine(move), block, offset, side);
    if (own) return "block" in own ? own : null;
  }
  // On a Mac these are the keys Home and End.
  if (inText && event.metaKey && isMac()) return toLeft ? moveToLineStart(move) : moveToLineEnd(move);
  if (!inText || offset === (toLeft ? 0 : getBlockTextLength(block))) {
    const neighbour = toLeft ? getPreviousVisibleBlockInDeep(block) : getNextVisibleBlockInDeep(block);
    return neighbour && { block: neighbour, offset: toLeft ? -1 : 0 };
  }
  if (!event.ctrlKey) return { block, offset: offset + (toLeft ? -1 : 1) };
  return { block, offset: (toLeft ? getPreviousWordOffset : getNextWordOffset)(getTextElement(block), offset) };
}

function moveUp(move: Move): MoveResult | null {
  const { editor, event, block } = move;
  const root = editor.rootContainer();
  if (hasCtrlOrCmdOnly(event)) return { block: getFirstBlock(root), offset: 0 };
  const line = measureLine(move);
  if (line.previousLineHomeOffset !== undefined) return keepColumn(line, block, line.previousLineHomeOffset);

  const owner = getPreviousBlock(block) ? null : getParentComplexBlock(block);
  const containerAbove = owner && getSubContainerInComplexBlock(owner, getParentContainer(block), "top");
  let above = containerAbove ? getLastBlock(containerAbove) : getPreviousVisibleBlockInDeep(owner ?? block);
  if (!above && owner && !event.shiftKey) above = insertParagraph(editor, 0);
  if (above) return keepColumn(line, above, getLineHomeOffset(above, getBlockTextLength(above)));
  return event.shiftKey ? { block, offset: 0 } : null;
}

function moveDown(move: Move): MoveResult | null {
  const { editor, event, block } = move;
  const root = editor.rootContainer();
  if (hasCtrlOrCmdOnly(event)) {
    const last = getLastBlock(root);
    return { block: isVisible(last) ? last : (getPreviousVisibleBlockInDeep(last) ?? last), offset: -1 };
  }
  const line = measureLine(move);
  if (!line.atBottom) return keepColumn(line, block, line.endOffset);

  const owner = getNextBlock(block) ? null : getParentComplexBlock(block);
  const containerBelow = owner && getSubContainerInComplexBlock(owner, getParentContainer(block), "bottom");
  const below = containerBelow ? getFirstBlock(containerBelow) : getNextVisibleBlockInDeep(owner ?? block);
  if (below) return keepColumn(line, below, 0);
  if (event.shiftKey) return { block, offset: -1 };
  // One empty line at the end is enough, however long the key is held. Below a folded section it would be hidden.
  const last = getLastBlock(root);
  if (isEmptyTextBlock(last) || !isVisible(last)) return null;
  const appended = insertParagraph(editor, owner ? getBlockIndex(owner) + 1 : getBlockCount(root));
  return appended && { block: appended, offset: 0 };
}

/** The place in the line of `block` that begins at `home`. From the end of a line the caret goes to the end. */
function keepColumn(from: CaretLineDetail, block: HTMLElement, home: number): MoveResult {
  const stop = getLineEndStop(block, home);
  const offset = home + from.lineOffset;
  const moveToEnd = (from.atEnd && !from.atHome) || offset >= stop;
  return { block, offset: moveToEnd ? stop : offset, moveToEnd };
}

function insertParagraph(editor: Editor, index: number): HTMLElement | null {
  const root = editor.rootContainer();
  return editor.canInsertBlockAt(root, index) ? editor.insertTextBlock(root, index, "") : null;
}

function moveByPage(move: Move, step: (block: HTMLElement) => HTMLElement | null): MoveResult {
  const from = step(move.block) ? move.block : (getParentComplexBlock(move.block) ?? move.block);
  let target = from;
  for (let block = step(from), passed = 0; block && passed < BLOCKS_PER_PAGE; block = step(block)) {
    if (!isVisible(block)) continue;
    target = block;
    passed++;
  }
  const edge = step === getPreviousBlock ? 0 : -1;
  const block = (isComplexBlock(target) && getAllBlocksInComplexBlock(target).at(edge)) || target;
  return { block, offset: target === from ? edge : Math.min(move.offset, getBlockTextLength(block)) };
}
