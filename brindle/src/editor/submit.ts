// The second half of every local edit, after the page has changed: one undo record, one operation, one notice.
import {
  assert,
  convertBlockOp,
  deleteBlockOp,
  deleteBlocksOp,
  type DocBlock,
  editTextOp,
  insertBlockOp,
  insertBlocksOp,
  insertContainersOp,
  invertText,
  RichTextType,
  updateBlockOp,
} from "../../../commons/index.ts";
import { getBlockId } from "../blocks/blockElement.ts";
import { getBlockIndex, getContainerKey, getParentContainer } from "../blocks/container/navigation.ts";
import type { UpdateBlockDataOptions } from "../interface/editOptions.ts";
import { toError } from "../interface/errors.ts";
import { type BlockData, blockDataToDocBlock } from "../text/BlockData.ts";
import { repeatLetter } from "../text/repeatedLetter.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import type { RichTextOperations } from "../text/RichTextOperations.ts";
import { calType } from "../undo/calType.ts";
import type { Change } from "../undo/Change.ts";
import type { Typing } from "../undo/UndoAction.ts";
import type { Editor } from "./Editor.ts";
import { getOpenDoc, getStoredBlock, getStoredBlockAt } from "./storedBlocks.ts";
import { autoShowHideTemplates } from "./templates/selectTemplate.ts";

/** An edit does not wait for its operation. A refusal that matters comes back as a write conflict, which reloads. */
export function send(submission: Promise<void>): void {
  submission.catch((error: unknown) => console.error(`failed to submit an edit: ${toError(error).message}`));
}

/** A page that is out of step shows an edit that the document will never have, and would misplace the next ones. */
export function assertInStep(editor: Editor, stored: DocBlock, blockId: string): void {
  const isInStep = stored.id === blockId;
  if (!isInStep) editor.later(() => editor.loaded && editor.redrawDocument());
  assert(isInStep, "page and document hold different blocks");
}

/** Call when the document has the change. */
function record({ undoState }: Editor, change: Change, fromUndo = false, typing?: Typing): void {
  if (fromUndo) undoState.onForeignChange(change);
  else undoState.addAction(change, typing);
}

export function submitInsertBlockAction(
  editor: Editor,
  container: HTMLElement,
  block: HTMLElement,
  index: number,
  data: BlockData,
  fromUndo = false,
): void {
  assert(getBlockId(block) === data.id, "the block was made from other data");
  submitInsertBlocksAction(editor, container, index, [data], fromUndo);
}

/** However many blocks there are, this is one operation. */
export function submitInsertBlocksAction(
  editor: Editor,
  container: HTMLElement,
  index: number,
  data: readonly BlockData[],
  fromUndo = false,
): void {
  const key = getContainerKey(container);
  const stored = data.map(blockDataToDocBlock);
  send(getOpenDoc(editor).insertBlocks(key, index, stored));
  const inverse = deleteBlocksOp(key, index, stored.length);
  record(editor, { op: insertBlocksOp(key, index, stored), inverse }, fromUndo);
  onDirty(editor);
}

/** Call while the block is still in its place. */
export function submitDeleteBlockAction(editor: Editor, block: HTMLElement, fromUndo = false): void {
  const stored = getStoredBlock(editor, block);
  assertInStep(editor, stored, getBlockId(block));
  const [key, index] = [getContainerKey(getParentContainer(block)), getBlockIndex(block)];
  send(getOpenDoc(editor).deleteObject(key, index));
  record(editor, { op: deleteBlockOp(key, index), inverse: insertBlockOp(key, index, stored) }, fromUndo);
  onDirty(editor);
}

export function submitUpdateBlockDataAction(
  editor: Editor,
  container: HTMLElement,
  index: number,
  blockId: string,
  data: BlockData,
  options: UpdateBlockDataOptions = {},
): void {
  const before = getStoredBlockAt(editor, container, index);
  assertInStep(editor, before, blockId);
  assert(data.id === blockId, "a data update cannot change the id");
  assert(before.type === data.type, "a data update cannot change the type");
  const key = getContainerKey(container);
  const changed = getOpenDoc(editor).updateObject(key, index, blockDataToDocBlock(data));
  const after = getStoredBlockAt(editor, container, index);
  const [op, inverse] = [updateBlockOp(key, index, before, after), updateBlockOp(key, index, after, before)];
  record(editor, { op, inverse }, options.fromUndo);
  if (changed) onDirty(editor, options.skipDirtyCallback);
  else console.debug("no data changed");
}

export function submitReplaceBlockAction(
  editor: Editor,
  container: HTMLElement,
  index: number,
  data: BlockData,
  fromUndo = false,
): void {
  const before = getStoredBlockAt(editor, container, index);
  assert(before.id === data.id, "a replaced block keeps its id");
  const key = getContainerKey(container);
  send(getOpenDoc(editor).replaceObject(key, index, blockDataToDocBlock(data)));
  const after = getStoredBlockAt(editor, container, index);
  const [op, inverse] = [convertBlockOp(key, index, before, after), convertBlockOp(key, index, after, before)];
  record(editor, { op, inverse }, fromUndo);
  onDirty(editor);
}

export function submitBlockTextChanges(
  editor: Editor,
  block: HTMLElement,
  oldText: RichTextDocument,
  newText: RichTextDocument,
  change: RichTextOperations,
  fromUndo = false,
): void {
  const ops = change.toOps();
  if (ops.length === 0) {
    if (!fromUndo) editor.undoState.prepareSveUndoState();
    return;
  }
  const composed = RichTextType.compose(oldText.ops, ops);
  const isText = RichTextDocument.isDocument(composed);
  if (!isText) console.error(`invalid ops, doc: ${JSON.stringify(oldText.ops)}, ops: ${JSON.stringify(ops)}`);
  assert(isText && RichTextType.diff(composed, newText.ops).length === 0, "the change does not lead to the new text");

  const before = getStoredBlock(editor, block);
  assertInStep(editor, before, getBlockId(block));
  const [key, index] = [getContainerKey(getParentContainer(block)), getBlockIndex(block)];
  const isShared = !fromUndo && editor.presence.isAmongOthers();
  const continuesOwn = isShared && editor.undoState.hasWritten({ key, index, offset: change.insertOffset });
  const sent = continuesOwn ? repeatLetter(oldText, change).toOps() : ops;
  send(getOpenDoc(editor).submitRichTextBlockOps(key, index, sent));
  const inverse = editTextOp(key, index, invertText(ops, before.text ?? []));
  const typing = { blockId: before.id, kind: calType(ops) };
  record(editor, { op: editTextOp(key, index, ops), inverse }, fromUndo, typing);
  onDirty(editor);
}

/** Not recorded: a container stays in the document when its block goes, so that an undo finds it again. */
export function submitInsertContainerAction(editor: Editor, id: string, blocks: DocBlock[]): void {
  send(getOpenDoc(editor).insertRootObject(id, blocks));
  onDirty(editor);
}

/** All cells of a table at once, or a long one would freeze the page. */
export function submitInsertContainersAction(editor: Editor, containers: Record<string, DocBlock[]>): void {
  send(getOpenDoc(editor).submitOp(insertContainersOp(containers)));
  onDirty(editor);
}

/** A host that fails to take a notice must not stop the edit. */
function notify(hook: () => void): void {
  try {
    hook();
  } catch (error) {
    console.error(error);
  }
}

export function onDirty(editor: Editor, skipDirtyCallback = false): void {
  editor.findDialog.research();
  editor.dirty = true;
  if (!skipDirtyCallback) notify(() => editor.callbacks.onStatusChanged?.(editor, true));
  editor.onChange();
  editor.updateComments();
  autoShowHideTemplates(editor);
}

export function onClean(editor: Editor): void {
  editor.dirty = false;
  editor.presence.handleEditsSent();
  notify(() => editor.callbacks.onStatusChanged?.(editor, false));
}

export function reportChange(editor: Editor): void {
  if (editor.isLocal()) notify(() => editor.callbacks.onChange?.(editor));
}
