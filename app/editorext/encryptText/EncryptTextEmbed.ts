// The block that holds a text under a password, as a plug-in of the editor, and what a host can ask of such a block.
import type { Editor, EmbedClass } from "../../../brindle/index.ts";
import { assert, ENCRYPT_TEXT } from "../../../commons/index.ts";
import { add, ICONS, text } from "./elements.ts";
import styles from "./encryptText.css?inline";
import { EncryptedText } from "./EncryptedText.ts";
import { readData } from "./EncryptTextData.ts";
import { encryptTextMessages } from "./encryptTextMessages.ts";
import type { PasswordChoice } from "./showSetPasswordDialog.ts";

const AT_CARET = -2;
const COMMAND_PREFIX = "encryptText/";
const SELECTED_CLASS = "encrypt-text-select";

export enum EncryptTextStatus {
  UNKNOWN = -1,
  HAS_NO_PASSWORD = 0,
  UNLOCKED = 1,
  LOCKED = 2,
  HAS_NO_PERMISSION = 3,
}

export type EncryptTextBlockCommands = `encryptText/${"setPassword" | "lock" | "unlock" | "edit" | "mobileUnselect"}`;

/** For a host with a touch keyboard and dialogs of its own. */
interface EncryptTextOptions {
  callbacks?: {
    onMobileInputEncryptTextPassword?: (editor: Editor, block: HTMLElement, hint: string | undefined) => void;
    onMobileCheckedEncryptTextPassword?: (editor: Editor, block: HTMLElement, fits: boolean) => void;
    onMobileEditEncryptText?: (editor: Editor, block: HTMLElement, hasPassword: boolean) => void;
  };
}

const byElement = new WeakMap<HTMLElement, EncryptedText>();
let options: EncryptTextOptions = {};

function textOf(block: HTMLElement): EncryptedText {
  const found = byElement.get(window.Brindle.embedBlockUtils.getChildEmbed(block));
  assert(found, "not an encrypted-text block");
  return found;
}

function clearSelectionMarks(): void {
  for (const element of document.querySelectorAll(`.${SELECTED_CLASS}`)) element.classList.remove(SELECTED_CLASS);
}

function open(block: HTMLElement): void {
  const editor = window.Brindle.getEditor(block);
  const secret = textOf(block);
  const host = (editor.options.isMobile && options.callbacks) || {};
  if (editor.options.isMobile && !editor.isReadOnly()) editor.selectBlock(block, 1);
  if (secret.isLocked && host.onMobileInputEncryptTextPassword) {
    // The host's dialog takes the focus, so a mark has to say which block it asks about.
    clearSelectionMarks();
    secret.element.classList.add(SELECTED_CLASS);
    return host.onMobileInputEncryptTextPassword(editor, block, secret.prompt);
  }
  secret.open();
  if (!secret.isLocked && secret.isOwner && !editor.isReadOnly())
    host.onMobileEditEncryptText?.(editor, block, secret.data.hasPassword);
}

export function insertEncryptText(editor: Editor, container: HTMLElement | null, index: number): HTMLElement {
  const data = { id: window.Brindle.genId(), ownerId: editor.auth.userId };
  const block = editor.insertEmbed(container, index, ENCRYPT_TEXT, data);
  // After the menu from which this came has closed, and has given the focus back.
  editor.later(() => block.isConnected && open(block));
  return block;
}

function insertFromMenu(editor: Editor): void {
  const { getCurrentCommandBlock, blockUtils } = window.Brindle;
  const target = getCurrentCommandBlock();
  if (blockUtils.isBlockRemoved(target)) return;
  const index = editor.getBlockIndex(target) + (blockUtils.isEmptyTextBlock(target) ? 0 : 1);
  insertEncryptText(editor, editor.getBlockContainer(target), index);
}

const EncryptTextEmbed: EmbedClass = {
  createElement(editor, _container, data) {
    const secret = new EncryptedText(editor);
    byElement.set(secret.element, secret);
    secret.update(data);
    return secret.element;
  },
  updateData: (_editor, element, data) => byElement.get(element)?.update(data),
  saveData: (_editor, element) => readData(element),

  getEmbedOptions() {
    const look = { id: ENCRYPT_TEXT, text: text("encryptText") };
    const onClick = (editor: Editor) => insertEncryptText(editor, null, AT_CARET);
    return {
      menuItems: [{ ...look, icon: ICONS.block, onClick: insertFromMenu }],
      autoSuggestItems: [
        { ...look, subText: "/encrypt", iconUrl: "", data: { shortcut: "et", icon: ICONS.block, onClick } },
      ],
    };
  },
  getBlockMenuOptions: (_editor, block): Record<string, boolean> =>
    textOf(block).isOwner ? {} : { copy: true, cut: true, delete: true, lock: true },
  getEmbedPermission(_editor, block) {
    const { isOwner } = textOf(block);
    return { dragNotAllowed: !isOwner, deleteNotAllowed: !isOwner };
  },

  handleEmbedClicked(block, element, { target }) {
    if (!(target instanceof Node) || !element.contains(target)) return false;
    const editor = window.Brindle.getEditor(block);
    // There is no toolbar on a phone.
    if (editor.options.isMobile && editor.isReadOnly() && !textOf(block).isLocked) textOf(block).lock();
    else open(block);
    return true;
  },

  notify(block, _element, command, data) {
    const secret = textOf(block);
    if (command === "edit") open(block);
    else if (command === "lock") secret.lock();
    else if (command === "setPassword") void secret.askForNewPassword();
    else if (command === "setPasswordResult") secret.setPassword(data as PasswordChoice);
    else if (command === "mobileUnselect") clearSelectionMarks();
    else if (command === "unlock") {
      const fits = secret.unlock((data as { password: string }).password);
      options.callbacks?.onMobileCheckedEncryptTextPassword?.(window.Brindle.getEditor(block), block, fits);
    }
  },
};

/** Call before the first editor is made: until then such a block shows as unknown. */
export function registerEncryptText(): void {
  // A note's web page is one script, and has no sheet of the application.
  add(document.head, "style", "", styles);
  window.Brindle.mergeLangs(encryptTextMessages);
  window.Brindle.embedUtils.registerEmbed(ENCRYPT_TEXT, EncryptTextEmbed);
}

export function setEncryptTextOptions(given: EncryptTextOptions): void {
  options = given;
}

export function executeEncryptTextBlockCommand(
  command: EncryptTextBlockCommands,
  block: HTMLElement,
  data?: unknown,
): void {
  window.Brindle.blockUtils.notify(block, command.slice(COMMAND_PREFIX.length), data);
}

export function isEncryptTextBlock(block: HTMLElement): boolean {
  const { blockUtils, embedBlockUtils } = window.Brindle;
  return blockUtils.isEmbedBlock(block) && embedBlockUtils.getEmbedType(block) === ENCRYPT_TEXT;
}

export function getEncryptTextBlockStatus(block: HTMLElement | null | undefined): EncryptTextStatus {
  if (!block || !isEncryptTextBlock(block)) return EncryptTextStatus.UNKNOWN;
  const { isOwner, isLocked, data } = textOf(block);
  if (!isOwner) return EncryptTextStatus.HAS_NO_PERMISSION;
  if (!data.hasPassword) return EncryptTextStatus.HAS_NO_PASSWORD;
  return isLocked ? EncryptTextStatus.LOCKED : EncryptTextStatus.UNLOCKED;
}
