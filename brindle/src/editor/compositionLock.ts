// An input method that composes over a selection rewrites the page in ways that the editor cannot follow. So the editor
// looks away until it is done, rebuilds that stretch from the document, and then makes the edit itself.
import { isEqual } from "es-toolkit";
import { assert, composeOps, type DocData, type DocOp, getContainerBlocks } from "../../../commons/index.ts";
import { getBlockId, getBlockRichText } from "../blocks/blockElement.ts";
import { isTextTypeBlock } from "../blocks/blockKinds.ts";
import { findParentBox } from "../blocks/box/boxElement.ts";
import { tryRestoreCaretPos } from "../blocks/container/caretPos.ts";
import {
  getAllBlocks,
  getContainerKey,
  getNextBlock,
  getParentContainer,
  getPreviousBlock,
  inSameContainer,
  insertBlockElements,
  removeStrayNodes,
  removeBlockElement,
} from "../blocks/container/navigation.ts";
import { createBlockFromStored } from "../blocks/createBlock.ts";
import { isViewingAsMindmap } from "../blocks/list/mindmap/mindmapMarks.ts";
import { hasBlocks, type SelectionDetail } from "../blocks/selection/SelectionDetail.ts";
import { getBoxOffsetInBlock } from "../blocks/text-element/TextRange.ts";
import { handleBlockLoaded } from "../blocks/blockHooks.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { toError } from "../interface/errors.ts";
import type { CaretPos } from "../interface/CaretPos.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import { RichTextOperations } from "../text/RichTextOperations.ts";
import { clientType } from "../utils/client.ts";
import type { Editor } from "./Editor.ts";
import { markTitleBlock } from "./loading.ts";
import type { SelectionState } from "./SelectionState.ts";

/** The blocks strictly between two others. An empty id stands for the container's edge. */
export interface DamagedRange {
  /** The container's key in the document. */
  containerId: string;
  prevBlockId: string;
  nextBlockId: string;
}

export interface CompositionLock {
  /** The document as the page showed it when the lock was taken. */
  doc: DocData;
  /** The last input event of the composition, if there was one. */
  inputEvent: InputEvent[];
  info: DamagedRange;
  selectionStatus: SelectionState;
  /** What others have changed since, oldest first. */
  remoteOps: DocOp[];
  reason: "table" | "sogou";
}

export function getBlocksForComposition(detail: SelectionDetail): DamagedRange {
  assert(hasBlocks(detail), "no block need to repair");
  const together = inSameContainer(detail.startBlock, detail.endBlock);
  const first = together ? detail.startBlock : (detail.startComplexBlock ?? detail.startBlock);
  const last = together ? detail.endBlock : (detail.endComplexBlock ?? detail.endBlock);
  const idOf = (block: HTMLElement | null) => (block ? getBlockId(block) : "");
  // A block without text has no room for the composition, so the browser puts it into a neighbour.
  const spills = !isTextTypeBlock(first) || !isTextTypeBlock(last);
  const outside = (edge: HTMLElement, step: typeof getNextBlock) => {
    const neighbour = step(edge);
    return spills && neighbour ? step(neighbour) : neighbour;
  };
  return {
    containerId: getContainerKey(getParentContainer(first)),
    prevBlockId: idOf(outside(first, getPreviousBlock)),
    nextBlockId: idOf(outside(last, getNextBlock)),
  };
}

export function lockForComposition(editor: Editor, reason: CompositionLock["reason"]): void {
  assert(!editor.compositionLockData, "a composition lock is held already");
  editor.compositionLockData = {
    // An operation of another user makes a new document and leaves this one as it is.
    doc: editor.data(),
    inputEvent: [],
    info: getBlocksForComposition(editor.getSelectionDetail()),
    selectionStatus: editor.saveSelectionState(),
    remoteOps: [],
    reason,
  };
}

/**
 * False leaves it to the caller to take the composed text from the page. Pass the text of the composition's end: after
 * a cancel, the last input event still holds what was given up.
 */
export function unlockComposition(editor: Editor, text?: string): boolean {
  const lock = editor.compositionLockData;
  assert(lock, "no composition lock is held");
  editor.applyingRemoteOpsForComposition = true;
  try {
    return applyRemoteOpsForComposition(editor, lock, text ?? lock.inputEvent[0]?.data ?? "");
  } finally {
    editor.compositionLockData = null;
    editor.applyingRemoteOpsForComposition = false;
  }
}

function applyRemoteOpsForComposition(editor: Editor, lock: CompositionLock, text: string): boolean {
  const { isAndroid } = clientType;
  if (isAndroid && !text) leaveBox(editor, lock.selectionStatus.startCaret);
  const selection = isAndroid ? editor.saveSelectionState() : lock.selectionStatus;
  const { startCaret, endCaret } = selection;
  const inOneBlock = startCaret?.blockId === endCaret?.blockId;
  if (lock.reason === "table" && lock.remoteOps.length === 0 && inOneBlock && isIntact(editor, startCaret))
    return false;

  const [input] = lock.inputEvent;
  // On Android it is often a tap elsewhere that ends the composition, so the caret may have left its block.
  const began = lock.selectionStatus.startCaret;
  const place = isIntact(editor, began) ? began : startCaret;
  // Asked before the repair, after which the map takes a moment to come back.
  const caretBlock = place && editor.getBlockById(place.blockId);
  const isInMindmap = !!caretBlock && isViewingAsMindmap(caretBlock);
  // Meanwhile one can tick the line, or make it a heading. What others changed is not on the page yet.
  if (lock.remoteOps.length === 0) lock.doc = editor.data();
  // An input method there also rewrites words that were typed before, so its text cannot simply be inserted.
  const composed = isAndroid && input ? readComposedChange(editor, place, lock.doc) : null;
  if (input || !isAndroid) repairDamagedRange(editor, lock);
  editor.compositionLockData = null;
  // As one: a new table is built from the present document, and would get the later edits of its cells twice.
  if (lock.remoteOps.length > 0) {
    editor.updateDocumentByRemoteOps(composeOps(lock.remoteOps), false, lock.doc);
    // A block that was inserted here meanwhile, such as a table, is in none of the two.
    const shown = getAllBlocks(editor.rootContainer());
    const isInStep = isEqual(
      shown.map(getBlockId),
      editor.data().blocks.map(({ id }) => id),
    );
    if (!isInStep) editor.redrawDocument();
  }
  if (isAndroid && !input) return true;

  const block = place && editor.getBlockById(place.blockId);
  if (composed && block && !isInMindmap && isTextTypeBlock(block) && editor.isBlockWritable(block)) {
    const text = getBlockRichText(block).clone();
    // Others may have changed the same text meanwhile.
    const change = composed.before.diff(text).delta.transform(composed.change.delta, true);
    const operations = new RichTextOperations(change.ops);
    const { endOffset: caretOffset } = operations;
    editor.updateBlockText(block, text.compose(operations), { updateBlock: true, caretOffset });
  }
  if (editor.restoreSelectionState(selection) && !isAndroid && !isInMindmap && editor.isSelectionWritable()) {
    editor.pastePlainText(text);
  }
  return true;
}

/**
 * When all of a word is erased that stands behind a box, Chromium leaves the caret in that, and Firefox in the next line
 * if the box is all that is left.
 */
function leaveBox(editor: Editor, began: CaretPos | null): void {
  const { startBlock, range } = editor.getSelectionDetail();
  const box = findParentBox(range.startContainer);
  if (startBlock && box) editor.selectBlock(startBlock, getBoxOffsetInBlock(startBlock, box) + 1);
  else if (clientType.isFirefox && began && began.blockId !== startBlock?.id) tryRestoreCaretPos(editor, began);
}

function isIntact(editor: Editor, caret: CaretPos | null): boolean {
  const block = caret && editor.getBlockById(caret.blockId);
  return (
    !!block?.querySelector(`.${EDITOR_CLASS.BLOCK_CONTENT}`) && isTextTypeBlock(block) && editor.isBlockWritable(block)
  );
}

function readComposedChange(editor: Editor, caret: CaretPos | null, doc: DocData) {
  const block = caret && isIntact(editor, caret) ? editor.getBlockById(caret.blockId) : null;
  const shown = block && editor.getBlockData(block).text;
  if (!shown) return null;
  const stored = getContainerBlocks(doc, getContainerKey(getParentContainer(block)));
  const before = new RichTextDocument(stored?.find(({ id }) => id === getBlockId(block))?.text ?? []);
  const { startBlock, startOffset } = editor.getSelectionDetail();
  return { before, change: before.diff(shown, startBlock === block ? startOffset : undefined) };
}

function repairDamagedRange(editor: Editor, { doc, info }: CompositionLock): void {
  try {
    rebuild(editor, doc, info);
  } catch (error) {
    console.warn("failed to repair damaged blocks", toError(error).message);
    rebuild(editor, doc, { containerId: "blocks", prevBlockId: "", nextBlockId: "" });
  }
  markTitleBlock(editor);
}

function rebuild(editor: Editor, doc: DocData, { containerId, prevBlockId, nextBlockId }: DamagedRange): void {
  const container = editor.getContainerById(containerId);
  const stored = getContainerBlocks(doc, containerId);
  assert(container && stored, `no container ${containerId}`);
  const between = (blocks: { id: string }[]) => {
    const previous = prevBlockId ? blocks.findIndex(({ id }) => id === prevBlockId) : -1;
    const next = nextBlockId ? blocks.findIndex(({ id }) => id === nextBlockId) : blocks.length;
    assert((previous >= 0 || !prevBlockId) && next >= 0, "the damage reaches further than the selection");
    return [previous + 1, next] as const;
  };

  removeStrayNodes(container);
  const shown = getAllBlocks(container);
  const [start, end] = between(shown);
  for (const block of shown.slice(start, end).toReversed()) removeBlockElement(block);
  const rebuilt = stored.slice(...between(stored)).map((block) => createBlockFromStored(editor, block));
  insertBlockElements(container, start, rebuilt);
  for (const block of rebuilt) handleBlockLoaded(block);
}
