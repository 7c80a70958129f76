// The second half of every local edit, after the page has changed: one undo record, one operation, one notice.
import { assert, type DocBlock, RichTextType } from "../../../commons/index.ts";
import { getBlockId } from "../blocks/blockElement.ts";
import { getBlockIndex, getContainerKey, getParentContainer } from "../blocks/container/navigation.ts";
import type { UpdateBlockDataOptions } from "../interface/editOptions.ts";
import { toError } from "../interface/errors.ts";
import { type BlockData, blockDataToDocBlock } from "../text/BlockData.ts";
import { repeatLetter } from "../text/repeatedLetter.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import type { RichTextOperations } from "../text/RichTextOperations.ts";
import type { Editor } from "./Editor.ts";
import { getBlockPlace } from "./EditorUndoHost.ts";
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

/** The undo record is left to the caller. */
export function submitInsertBlockAction(
  editor: Editor,
  container: HTMLElement,
  block: HTMLElement,
  index: number,
  data: BlockData,
): void {
  assert(getBlockId(block) === data.id, "the block was made from other data");
  send(getOpenDoc(editor).insertBlock(getContainerKey(container), index, blockDataToDocBlock(data)));
  onDirty(editor);
}

/** Call while the block is still in its place. */
export function submitDeleteBlockAction(editor: Editor, block: HTMLElement, fromUndo = false): void {
  const stored = getStoredBlock(editor, block);
  assertInStep(editor, stored, getBlockId(block));
  if (!fromUndo) editor.undoState.onDeleteBlockAction(stored, getBlockPlace(block));
  send(getOpenDoc(editor).deleteObject(getContainerKey(getParentContainer(block)), getBlockIndex(block)));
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
  const changed = getOpenDoc(editor).updateObject(getContainerKey(container), index, blockDataToDocBlock(data));
  if (!options.fromUndo) editor.undoState.onUpdateBlockDataAction(before, getStoredBlockAt(editor, container, index));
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
  send(getOpenDoc(editor).replaceObject(getContainerKey(container), index, blockDataToDocBlock(data)));
  if (!fromUndo) editor.undoState.onReplaceBlockAction(before, getStoredBlockAt(editor, container, index));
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
  const key = getContainerKey(getParentContainer(block));
  const text = before.text ?? [];
  const isShared = !fromUndo && editor.getOnlineUsers().length > 1;
  const continuesOwn = isShared && editor.undoState.hasWritten(before.id, { text, offset: change.insertOffset });
  const sent = continuesOwn ? repeatLetter(oldText, change).toOps() : ops;
  send(getOpenDoc(editor).submitRichTextBlockOps(key, getBlockIndex(block), sent));
  if (fromUndo) editor.undoState.onForeignTextChange(before.id, { text, change: ops });
  else editor.undoState.onUpdateBlockTextAction(before.id, text, ops);
  onDirty(editor);
}

/** Not recorded: a container stays in the document when its block goes, so that an undo finds it again. */
export function submitInsertContainerAction(editor: Editor, id: string, blocks: DocBlock[]): void {
  send(getOpenDoc(editor).insertRootObject(id, blocks));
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
  notify(() => editor.callbacks.onStatusChanged?.(editor, false));
}

export function reportChange(editor: Editor): void {
  if (editor.isLocal()) notify(() => editor.callbacks.onChange?.(editor));
}
