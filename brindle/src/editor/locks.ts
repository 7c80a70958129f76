import { md5 } from "@noble/hashes/legacy.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import type { BlockLock } from "../../../commons/index.ts";
import { getBlockId } from "../blocks/blockElement.ts";
import { updateBlockLockStatus } from "../blocks/blockLock.ts";
import { AccessDeniedError } from "../interface/errors.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";
import { getStoredBlock } from "./storedBlocks.ts";

/** The form that stored notes hold. Every reader sees it, so a lock guards against slips, not against attackers. */
function digest(lock: BlockLock, password: string): string {
  return bytesToHex(md5(utf8ToBytes(`${lock.userId}|${password}`)));
}

/** @throws AccessDeniedError when the lock is another user's. */
function getOwnLock(editor: Editor, block: HTMLElement): BlockLock | undefined {
  requireWritable(editor);
  const { lock } = getStoredBlock(editor, block);
  if (lock && lock.userId !== editor.auth.userId) throw new AccessDeniedError();
  return lock;
}

function storeLock(editor: Editor, block: HTMLElement, lock?: BlockLock): void {
  editor.updateBlockData(block, { ...editor.getBlockDataFromDoc(block), lock }, { updateBlock: true });
}

export function lockBlock(editor: Editor, block: HTMLElement): void {
  const { userId, displayName } = editor.auth;
  if (!getOwnLock(editor, block)) storeLock(editor, block, { userId, displayName, locked: Date.now() });
}

export function unlockBlock(editor: Editor, block: HTMLElement): void {
  if (getOwnLock(editor, block)) storeLock(editor, block);
}

/** Only for the user who locked the block. An empty password removes the one that is set. */
export function setBlockLockPassword(editor: Editor, block: HTMLElement, password: string): void {
  const lock = getOwnLock(editor, block);
  if (!lock) throw new AccessDeniedError();
  storeLock(editor, block, { ...lock, password: password ? digest(lock, password) : undefined });
}

/** Opens another user's block in this editor, until it reloads. The document is not changed. */
export function unlockBlockByPassword(editor: Editor, block: HTMLElement, password: string): void {
  const { lock } = getStoredBlock(editor, block);
  if (!lock || lock.userId === editor.auth.userId) return;
  if (lock.password !== digest(lock, password)) throw new AccessDeniedError();
  editor.unlockedBlocksByPassword.add(getBlockId(block));
  updateBlockLockStatus(editor, block, lock);
}
