// What other users did, brought onto the page. The document has the operation already; nothing here records an undo
// step, and only the refilling of an emptied container submits anything.
import { once } from "es-toolkit";
import type { DocOp } from "../../../../commons/index.ts";
import { getBlockPlainText, storedToBlockData } from "../../blocks/blockData.ts";
import { getBlockId, getBlockRichText } from "../../blocks/blockElement.ts";
import { getBlockTextLength } from "../../blocks/blockText.ts";
import { handleBlockInserted } from "../../blocks/blockEvents.ts";
import { isComplexBlock, isTextTypeBlock } from "../../blocks/blockKinds.ts";
import { getFirstVisibleBlock } from "../../blocks/container/deepNavigation.ts";
import {
  getAllBlocksInComplexBlock,
  getBlockByIndex,
  getBlockCount,
  getBlockIndex,
  getParentContainer,
} from "../../blocks/container/navigation.ts";
import * as page from "../../blocks/container/pageEdits.ts";
import { createBlockFromStored } from "../../blocks/createBlock.ts";
import { selectBlocksWithDirect } from "../../blocks/selection/selectBlocks.ts";
import { hasBlocks } from "../../blocks/selection/SelectionDetail.ts";
import { toError } from "../../interface/errors.ts";
import { processOps, type PageLookups, type RemoteOpHandlers } from "../../ot/processOps.ts";
import { withoutRepeatedLetter } from "../../text/repeatedLetter.ts";
import type { RichTextOperations } from "../../text/RichTextOperations.ts";
import { getScrollContainer } from "../../utils/dom.ts";
import type { Editor } from "../Editor.ts";
import { markTitleBlock, redrawDocument } from "../loading.ts";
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

/** Text that has come into a line. */
interface Words {
  line: HTMLElement;
  start: number;
  text: string;
}

/** What an operation did to the page. */
interface PageChanges {
  /** The containers that lost a block. */
  shrunk: Set<HTMLElement>;
  inserted: HTMLElement[];
  /** What lines that stay have got. */
  received: Words[];
  /** Any block was drawn anew. */
  hasNewBlocks: boolean;
  /** As it was before anything went. */
  readSelection: () => ReturnType<typeof readSelection>;
}

function createHandlers(editor: Editor, changes: PageChanges, isOwn: boolean): RemoteOpHandlers<HTMLElement> {
  return {
    onUpdateBlockText(container, index, change) {
      const block = getBlockByIndex(container, index);
      const shown = withoutRepeatedLetter(getBlockRichText(block), change);
      if (shown.ops.some((op) => op.delete)) changes.readSelection();
      editor.presence.remoteCaretPos.followTextChange(getBlockId(block), shown);
      page.remoteUpdateBlockText(container, index, shown);
      changes.received.push(...getReceivedWords(block, shown));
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
      changes.readSelection();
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

function getReceivedWords(line: HTMLElement, { ops }: RichTextOperations): Words[] {
  const received: Words[] = [];
  let [start, last] = [0, undefined as Words | undefined];
  for (const { insert, retain = 0 } of ops) {
    // Each look has an insert of its own.
    if (insert && last) last.text += insert;
    else if (insert) received.push((last = { line, start, text: insert }));
    else last = undefined;
    start += retain + (insert?.length ?? 0);
  }
  return received;
}

interface Edge {
  line: HTMLElement;
  offset: number;
  id: string;
  text: string;
}

/** The caret, or the ends of a selection. Their lines may be about to go. */
function readSelection(editor: Editor): { start: Edge; end: Edge; direction: number } | null {
  const detail = editor.getSelectionDetail();
  if (!hasBlocks(detail) || !editor.hasFocus()) return null;
  const read = (line: HTMLElement, at: number): Edge => {
    const offset = at < 0 ? getBlockTextLength(line) : at;
    return { line, offset, id: getBlockId(line), text: getBlockPlainText(line) };
  };
  const start = read(detail.startBlock, detail.startOffset);
  const end = detail.collapsed ? start : read(detail.endBlock, detail.endOffset);
  return { start, end, direction: detail.direction };
}

/** Where an edge has gone; nothing if its words are still in its line, or nowhere else. */
function findPlace(edge: Edge, { inserted, received }: PageChanges, takesNext: boolean): [HTMLElement, number] | null {
  const { line, id, text, offset } = edge;
  const left = line.isConnected ? getBlockPlainText(line) : "";
  const isLeft = offset < left.length || (offset === left.length && !takesNext);
  if (line.isConnected && (isLeft || !text.startsWith(left))) return null;
  const lines = inserted.flatMap((block) => (isComplexBlock(block) ? getAllBlocksInComplexBlock(block) : [block]));
  const same = lines.find((each) => getBlockId(each) === id);
  if (same) return [same, offset];
  const places = lines.filter(isTextTypeBlock).map((each) => ({ line: each, start: 0, text: getBlockPlainText(each) }));
  // A line that stays gets the end of the other one, perhaps behind a blank. Anything else was written there.
  const ends = received.flatMap((words) => {
    if (text.endsWith(words.text)) return words;
    const before = words.text.length - text.length;
    return words.text.endsWith(text) ? { ...words, start: words.start + before, text } : [];
  });
  const parts = [...places, ...ends].flatMap((place) => {
    const start = text.lastIndexOf(place.text, offset);
    const isHere = place.text && start >= left.length && offset <= start + place.text.length;
    return isHere ? { ...place, offset: place.start + offset - start } : [];
  });
  const longest = Math.max(...parts.map((part) => part.text.length));
  const [found, ...others] = parts.filter((part) => part.text.length === longest);
  return found && others.length === 0 ? [found.line, found.offset] : null;
}

/**
 * Who moves a line or a table puts in a copy and removes the original, who splits a line does so with its end, who joins two
 * does so with the second, and words stay in a line of their own when theirs is removed. Caret and selection go along, so
 * that the next key acts where the last ones did.
 */
function followSelection(selected: ReturnType<typeof readSelection>, changes: PageChanges): void {
  if (!selected) return;
  const { start, end, direction } = selected;
  const first = findPlace(start, changes, start !== end);
  const last = start === end ? first : findPlace(end, changes, false);
  if (!first || !last) return;
  const isReversed = first[0].compareDocumentPosition(last[0]) & Node.DOCUMENT_POSITION_PRECEDING;
  if (!isReversed) selectBlocksWithDirect(...first, ...last, direction);
}

/** Keeps what the user is reading where it is while blocks above it change. */
function keepingView(editor: Editor, work: () => void): void {
  const scroller = getScrollContainer(editor.rootElement);
  const anchor = scroller.scrollTop > 0 ? getFirstVisibleBlock(editor) : null;
  const top = anchor?.getBoundingClientRect().top ?? 0;
  work();
  const movedPx = anchor?.isConnected ? anchor.getBoundingClientRect().top - top : 0;
  if (movedPx !== 0) scroller.scrollTop += movedPx;
}

export function updateDocumentByRemoteOps(editor: Editor, op: DocOp, local: boolean): void {
  if (local) return;
  if (editor.compositionLockData) editor.compositionLockData.remoteOps.push(op);
  else showOp(editor, op, false);
}

/** @param isOwn The user has undone or redone a step. */
export function showOp(editor: Editor, op: DocOp, isOwn: boolean): void {
  const hadFocus = editor.hasFocus();
  const changes: PageChanges = {
    shrunk: new Set(),
    inserted: [],
    received: [],
    hasNewBlocks: false,
    readSelection: once(() => readSelection(editor)),
  };
  keepingView(editor, () => {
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

  if (!isOwn && changes.inserted.length + changes.received.length > 0)
    followSelection(changes.readSelection(), changes);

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
  if (editor.textToolbar.isVisible()) editor.updateTextToolbar();
}
