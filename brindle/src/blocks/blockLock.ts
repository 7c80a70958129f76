import type { BlockLock } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { hasClass } from "../utils/dom.ts";

const LOCKED_AT = "data-locked";
const USER_ID = "data-lock-userId";
const USER_NAME = "data-lock-name";
const PASSWORD_DIGEST = "data-lock-code";

/** Shows the lock, or its absence. A block that is locked against this user stops being editable. */
export function updateBlockLockStatus(editor: Editor, block: HTMLElement, lock?: BlockLock | null): void {
  const readOnly = !!lock && lock.userId !== editor.auth.userId && !editor.isBlockUnlockedByPassword(block);
  block.classList.toggle(EDITOR_CLASS.LOCKED_BY_USER, !!lock);
  block.classList.toggle(EDITOR_CLASS.LOCKED_READONLY, readOnly);
  const attributes = {
    [LOCKED_AT]: lock?.locked,
    [USER_ID]: lock?.userId,
    [USER_NAME]: lock?.displayName,
    [PASSWORD_DIGEST]: lock?.password,
    contenteditable: readOnly ? "false" : undefined,
  };
  for (const [name, value] of Object.entries(attributes)) {
    if (value === undefined) block.removeAttribute(name);
    else block.setAttribute(name, String(value));
  }
}

export function getBlockLockInfoFromBlock(block: HTMLElement): BlockLock | undefined {
  if (!isBlockLocked(block)) return undefined;
  const password = block.getAttribute(PASSWORD_DIGEST);
  return {
    locked: Number(block.getAttribute(LOCKED_AT)),
    userId: block.getAttribute(USER_ID) ?? "",
    displayName: block.getAttribute(USER_NAME) ?? "",
    ...(password !== null && { password }),
  };
}

export function isBlockLocked(block: HTMLElement): boolean {
  return hasClass(block, EDITOR_CLASS.LOCKED_BY_USER);
}
