import { assert, type BlockLock } from "../../../commons/index.ts";
import { getBlockId, isBlockExclusive } from "../blocks/blockElement.ts";
import { getParentComplexBlock, isComplexBlock, isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getBlockLockInfoFromBlock, isBlockLocked } from "../blocks/blockLock.ts";
import { getBlockByIndex, getBlockCount } from "../blocks/container/navigation.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { AccessDeniedError } from "../interface/errors.ts";
import type { Editor } from "./Editor.ts";
import { getStoredBlock } from "./storedBlocks.ts";

export function isReadOnly(editor: Editor): boolean {
  return !editor.doc?.data() || editor.readonly || !isWritable(editor);
}

/** Whether this user could write, were the host's read-only switch off. */
export function isWritable(editor: Editor): boolean {
  return editor.auth.permission === "w" && !editor.isWriteForbidden && editor.loaded;
}

export function isCommentable(editor: Editor): boolean {
  if (editor.auth.permission === "r" || editor.isChildEditor()) return false;
  return !(isReadOnly(editor) && editor.options.commentsOptions?.disableForReadonly);
}

export function isTitleBlock(editor: Editor, block: HTMLElement): boolean {
  if (!editor.options.titleInEditor) return false;
  const root = editor.rootContainer();
  return getBlockCount(root) > 0 && getBlockByIndex(root, 0) === block && isTextTypeBlock(block);
}

export function isBlockWritable(editor: Editor, block: HTMLElement): boolean {
  return !isReadOnly(editor) && isBlockOpen(editor, block);
}

/** Whether what was begun may be finished: also while a shared note is only being read. */
export function mayFinish(editor: Editor): boolean {
  return !isReadOnly(editor) || (!editor.isLocal() && isWritable(editor) && isCommentable(editor));
}

/** Whether nobody keeps it from this user. */
export function isBlockOpen(editor: Editor, block: HTMLElement): boolean {
  if (isBlockExclusive(block)) return false;
  const owner = isComplexBlock(block) ? null : getParentComplexBlock(block);
  if (owner && !isBlockOpen(editor, owner)) return false;
  const lock = getBlockLockInfoFromBlock(block);
  return (
    !lock ||
    lock.userId === editor.auth.userId ||
    block.classList.contains(EDITOR_CLASS.READONLY) ||
    editor.unlockedBlocksByPassword.has(getBlockId(block))
  );
}

export function isParentBlockLocked(block: HTMLElement): boolean {
  const owner = isComplexBlock(block) ? block : getParentComplexBlock(block);
  return owner !== null && isBlockLocked(owner);
}

export function getBlockLockInfo(editor: Editor, block: HTMLElement): BlockLock {
  const { lock } = getStoredBlock(editor, block);
  assert(lock, "the block is not locked");
  return { ...lock };
}

export function canInsertBlockAt(editor: Editor, container: HTMLElement, index: number): boolean {
  const count = getBlockCount(container);
  const writableAt = (at: number) => isBlockWritable(editor, getBlockByIndex(container, at));
  if (index === count) return count === 0 || !editor.options.disableInsertAfterLastLockedBlock || writableAt(count - 1);
  if (index === 0) return !(editor.options.titleInEditor && container === editor.rootContainer());
  return writableAt(index - 1) || writableAt(index);
}

/** @throws AccessDeniedError when the editor is read-only, or the block may not be changed. */
export function requireWritable(editor: Editor, block?: HTMLElement): void {
  if (block ? !isBlockWritable(editor, block) : isReadOnly(editor)) throw new AccessDeniedError();
}
