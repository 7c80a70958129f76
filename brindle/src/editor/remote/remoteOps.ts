// What other users did, brought onto the page. The document has the operation already; nothing here records an undo
// step, and only the refilling of an emptied container submits anything.
import { type DocData, type DocOp, followPlace } from "../../../../commons/index.ts";
import { storedToBlockData } from "../../blocks/blockData.ts";
import { getBlockId, getBlockRichText } from "../../blocks/blockElement.ts";
import { getBlockTextLength } from "../../blocks/blockText.ts";
import { handleBlockInserted } from "../../blocks/blockEvents.ts";
import { isTextTypeBlock } from "../../blocks/blockKinds.ts";
import { getFirstVisibleBlock } from "../../blocks/container/deepNavigation.ts";
import {
  getBlockByIndex,
  getBlockCount,
  getBlockIndex,
  getNextBlock,
  getParentContainer,
} from "../../blocks/container/navigation.ts";
import * as page from "../../blocks/container/pageEdits.ts";
import { createBlockFromStored } from "../../blocks/createBlock.ts";
import { selectBlocksWithDirect } from "../../blocks/selection/selectBlocks.ts";
import { hasBlocks } from "../../blocks/selection/SelectionDetail.ts";
import { toError } from "../../interface/errors.ts";
import { processOps, type PageLookups, type RemoteOpHandlers } from "../../ot/processOps.ts";
import { withoutRepeatedLetter } from "../../text/repeatedLetter.ts";
import { getScrollContainer } from "../../utils/dom.ts";
import type { Editor } from "../Editor.ts";
import { markTitleBlock, redrawDocument } from "../loading.ts";
import { findSelection, rememberSelection } from "../selection.ts";
import { getStoredBlockAt } from "../storedBlocks.ts";
import { autoShowHideTemplates } from "../templates/selectTemplate.ts";

/** A block's element is built for these; it cannot be changed to show others. */
const STRUCTURAL_FIELDS = ["id", "type", "heading", "embedType", "text"];

function createLookups(editor: Editor): PageLookups<HTMLElement, HTMLElement> {
  return { getContainer: editor.getContainerById, getBlock: getBlockByIndex, getParentContainer, getBlockIndex };
}

function rebuildBlock(editor: Editor, block: HTMLElement): void {
  const { startBlock, endBlock } = editor.getSelectionDetail();
  const holdsSelection = block.contains(startBlock ?? null) || block.contains(endBlock ?? null);
  const selection = holdsSelection ? editor.saveSelectionState() : null;
  if (holdsSelection && editor.isComposing()) editor.endComposition();
  page.reloadBlock(block);
  if (selection) editor.restoreSelectionState(selection);
}

/** A line that the user is reading, and where it is in the window. */
interface ReadLine {
  block: HTMLElement;
  top: number;
}

/** What an operation did to the page. */
interface PageChanges {
  /** The containers that lost a block. */
  shrunk: Set<HTMLElement>;
  inserted: HTMLElement[];
  /** Any block was drawn anew. */
  hasNewBlocks: boolean;
  /** As it was before anything went; nothing when all has its place. */
  selected?: Selected | null;
  /** What stays in its place on the screen. */
  read?: ReadLine | undefined;
}

function createHandlers(editor: Editor, changes: PageChanges, isOwn: boolean): RemoteOpHandlers<HTMLElement> {
  const keepSelection = () => {
    if (!isOwn && changes.selected === undefined) changes.selected = readSelection(editor);
  };
  return {
    onUpdateBlockText(container, index, change) {
      const block = getBlockByIndex(container, index);
      const shown = withoutRepeatedLetter(getBlockRichText(block), change);
      if (shown.ops.some((op) => op.delete)) keepSelection();
      editor.presence.remoteCaretPos.followTextChange(getBlockId(block), shown);
      page.remoteUpdateBlockText(container, index, shown);
      if (editor.isComposing()) editor.broadcastCaretPos();
    },
    onUpdateBlockData(container, index, fields) {
      const isStructural = STRUCTURAL_FIELDS.some((field) => field in fields);
      const show = isOwn ? page.updateBlockData : page.remoteUpdateBlockData;
      if (isStructural) rebuildBlock(editor, getBlockByIndex(container, index));
      else show(container, index, storedToBlockData(getStoredBlockAt(editor, container, index)));
      changes.hasNewBlocks ||= isStructural || "children" in fields;
    },
    onDeleteBlocks(container, indexes) {
      keepSelection();
      const removed = new Set(indexes.map((index) => getBlockByIndex(container, index)));
      if (changes.read) changes.read = passOn(changes.read, removed);
      page.remoteDeleteBlocksAt(editor, container, indexes);
      changes.shrunk.add(container);
    },
    onInsertBlocks(container, index, stored) {
      const blocks = stored.map((block) => createBlockFromStored(editor, block));
      page.remoteInsertBlocks(container, index, blocks);
      changes.inserted = changes.inserted.concat(blocks);
      changes.hasNewBlocks = true;
    },
    // The page keeps a container until its table or code block goes.
    onDeleteContainer: (key) => console.debug(`delete container: ${key}`),
    onUpdateComment: editor.updateCommentsSoon,
    onUpdateCommentText: editor.updateCommentsSoon,
    onDeleteComment: editor.updateCommentsSoon,
  };
}

interface Edge {
  line: HTMLElement;
  id: string;
  offset: number;
}

/** The caret, or the ends of a selection. */
interface Selected {
  start: Edge;
  end: Edge;
  direction: number;
  /** The page has something else selected, and the user will come back to this. */
  isLeft?: boolean;
}

function readSelection(editor: Editor): Selected | null {
  const read = (line: HTMLElement, at: number): Edge => {
    return { line, id: getBlockId(line), offset: at < 0 ? getBlockTextLength(line) : at };
  };
  const detail = editor.getSelectionDetail();
  if (hasBlocks(detail) && editor.hasFocus()) {
    const start = read(detail.startBlock, detail.startOffset);
    const end = detail.collapsed ? start : read(detail.endBlock, detail.endOffset);
    return { start, end, direction: detail.direction };
  }
  const left = editor.lastSelectionState && findSelection(editor, editor.lastSelectionState);
  if (!left) return null;
  const [start, end] = [read(...left.start), read(...left.end)];
  const isCaret = start.line === end.line && start.offset === end.offset;
  return { start, end: isCaret ? start : end, direction: 1, isLeft: true };
}

/**
 * Who moves a line or a table puts in a copy and removes the original, who splits a line does so with its end, who joins two
 * does so with the second, and words stay in a line of their own when theirs is removed. Caret and selection go along, so
 * that the next key acts where the last ones did.
 */
function followSelection(
  editor: Editor,
  { start, end, direction, isLeft }: Selected,
  before: DocData,
  op: DocOp,
): void {
  const find = (edge: Edge, isStart: boolean): [HTMLElement, number] | null => {
    const place = followPlace(before, op, edge, isStart) ?? edge;
    const line = editor.getBlockById(place.id);
    return line && isTextTypeBlock(line) ? [line, Math.min(place.offset, getBlockTextLength(line))] : null;
  };
  const first = find(start, start !== end);
  const last = start === end ? first : find(end, false);
  // In its own line the selection has followed already.
  if (!first || !last || (first[0] === start.line && last[0] === end.line)) return;
  const isReversed = first[0].compareDocumentPosition(last[0]) & Node.DOCUMENT_POSITION_PRECEDING;
  if (isReversed) return;
  if (isLeft) rememberSelection(editor, first, last);
  else selectBlocksWithDirect(...first, ...last, direction);
}

function getTop(block: HTMLElement): number {
  return block.getBoundingClientRect().top;
}

/** Once the line is removed, the next on show that stays is kept where it is. One from below the window takes its place. */
function passOn(read: ReadLine, removed: ReadonlySet<HTMLElement>): ReadLine | undefined {
  let next = [...removed].find((block) => block.contains(read.block)) ?? null;
  if (!next) return read;
  while (next && (removed.has(next) || next.offsetHeight === 0)) next = getNextBlock(next);
  if (!next) return undefined;
  // The same operation may have moved both by now.
  const top = getTop(next) - (getTop(read.block) - read.top);
  return { block: next, top: top < innerHeight ? top : read.top };
}

/** Keeps what the user is reading where it is while blocks above it change. */
function keepingView(editor: Editor, changes: PageChanges, work: () => void): void {
  const scroller = getScrollContainer(editor.rootElement);
  const first = scroller.scrollTop > 0 ? getFirstVisibleBlock(editor) : null;
  changes.read = first ? { block: first, top: getTop(first) } : undefined;
  work();
  const { read } = changes;
  const movedPx = read?.block.isConnected ? getTop(read.block) - read.top : 0;
  if (movedPx !== 0) scroller.scrollTop += movedPx;
}

/** @param before The document without the operation, by which the caret finds its words again. */
export function updateDocumentByRemoteOps(editor: Editor, op: DocOp, local: boolean, before?: DocData): void {
  if (local) return;
  if (editor.compositionLockData) editor.compositionLockData.remoteOps.push(op);
  else showOp(editor, op, false, before);
}

/** @param isOwn The user has undone or redone a step. */
export function showOp(editor: Editor, op: DocOp, isOwn: boolean, before?: DocData): void {
  const hadFocus = editor.hasFocus();
  const changes: PageChanges = { shrunk: new Set(), inserted: [], hasNewBlocks: false };
  keepingView(editor, changes, () => {
    try {
      processOps(createLookups(editor), op, createHandlers(editor, changes, isOwn));
      // What blocks store in answer needs the whole page to be in step.
      for (const block of changes.inserted)
        handleBlockInserted(block, { localAction: isOwn, fromUndo: isOwn, focusToBlock: false });
    } catch (error) {
      // Edits address blocks by index, so a page that is out of step would send the next one to the wrong block.
      console.warn(`failed to apply a remote operation, redrawing: ${toError(error).message}`);
      redrawDocument(editor);
    }
  });

  if (changes.selected && before) followSelection(editor, changes.selected, before, op);

  // Two people can each delete one of the last two blocks.
  for (const container of changes.shrunk) {
    if (container.isConnected && getBlockCount(container) === 0)
      page.addFirstBlock(editor, container, hadFocus && editor.isMainContainer(container));
  }
  if (changes.hasNewBlocks || changes.shrunk.size > 0) {
    markTitleBlock(editor);
    editor.scheduleTocUpdate();
  }
  if (changes.hasNewBlocks) editor.presence.showOnPage();
  editor.presence.caretLayer.updateRemoteCaret();
  editor.findDialog.research();
  editor.updateComments();
  autoShowHideTemplates(editor);
  if (hadFocus && changes.shrunk.size > 0) editor.fixSelection({ autoScroll: false });
  if (editor.textToolbar.isVisible()) {
    editor.updateTextToolbar();
    editor.textToolbar.updatePosition?.();
  }
}
