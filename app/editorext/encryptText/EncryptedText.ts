import type { Editor } from "../../../brindle/index.ts";
import { type EmbedData, ENCRYPT_TEXT, isEmbedDocBlock } from "../../../commons/index.ts";
import { decryptText, encryptText, genKey } from "./cipher.ts";
import { createResizeSplitter, processDrag } from "./dragging.ts";
import { add, ICONS, keepFocusOnPress, text } from "./elements.ts";
import { ENCRYPT_TEXT_INIT_HEIGHT, type EncryptTextData, readData, writeData } from "./EncryptTextData.ts";
import { keepPointInView, measureText, MOBILE_PANE_CLASS } from "./mobileText.ts";
import { type PasswordChoice, showSetPasswordDialog } from "./showSetPasswordDialog.ts";
import { type BlockView, showEditView, showUnlockView } from "./views.ts";

/** At most one popover asks for a new password in the page. */
let isChoosingPassword = false;

/**
 * One encrypted-text block in one view of its note. It holds the key, in memory only and no longer than its element
 * lives, so a block is locked wherever it is drawn anew.
 */
export class EncryptedText {
  readonly element = add(null, "div", "editor-encrypt-text-container");
  private key: string | undefined;
  private view: BlockView | undefined;

  constructor(private readonly editor: Editor) {}

  get data(): EncryptTextData {
    return readData(this.element);
  }

  /** Only the owner changes the block. Anybody with the password may read it. */
  get isOwner(): boolean {
    return this.data.ownerId === this.editor.auth.userId;
  }

  get isLocked(): boolean {
    return this.data.hasPassword && !this.key;
  }

  /** The hint that this user may see. */
  get prompt(): string | undefined {
    return this.isOwner || this.data.showPromptForAll ? this.data.prompt : undefined;
  }

  private get block(): HTMLElement | null {
    return this.element.isConnected ? window.Brindle.containerUtils.getParentBlock(this.element) : null;
  }

  private get editableBlock(): HTMLElement | null {
    const { block } = this;
    return block && this.isOwner && this.editor.isBlockWritable(block) ? block : null;
  }

  private get plainText(): string | undefined {
    return decryptText(this.data.realText ?? "", this.key);
  }

  /** Shows a record from outside: the stored one, another user's change, or an undo. */
  update(data: EmbedData): void {
    const { isLocked: wasLocked, plainText: shown } = this;
    const { id, hasPassword } = this.data;
    writeData(this.element, data);
    if (id && !hasPassword && this.data.hasPassword) this.protectUndoHistory(() => this.data.realText);
    if (!this.data.hasPassword || this.plainText === undefined) this.key = undefined;
    // A password from another device ends the editing here, which would go on in the clear.
    if (this.isLocked !== wasLocked) this.view?.dispose();
    else if (this.plainText !== undefined && this.plainText !== shown) this.view?.showText(this.plainText);
    this.draw();
  }

  /** A locked block asks for its password first. */
  open(): void {
    const { block, editableBlock } = this;
    if (!block || (this.view && !this.view.disposed)) return;
    if (this.isLocked) {
      this.showView(showUnlockView(block, this.prompt, (password) => this.unlockAndEdit(password)));
      if (this.isOwner && this.view) processDrag(this.editor, this.view.overlay);
    } else if (editableBlock) {
      this.showView(showEditView(block, this.plainText ?? "", (area, isDeletion) => this.storeText(area, isDeletion)));
      if (this.editor.options.isMobile && this.view) this.view.own(this.editor.later(() => this.revealEnd()));
    }
  }

  /** False when the password does not fit. */
  unlock(password: string): boolean {
    const key = genKey(this.data.ownerId, password);
    if (decryptText(this.data.realText ?? "", key) === undefined) return false;
    this.key = key;
    this.view?.dispose();
    this.draw();
    return true;
  }

  lock(): void {
    this.key = undefined;
    this.view?.dispose();
    this.draw();
  }

  async askForNewPassword(): Promise<void> {
    const block = this.editableBlock;
    if (!block || isChoosingPassword || this.data.hasPassword) return;
    const wasEditing = this.view?.disposed === false;
    this.view?.dispose();
    isChoosingPassword = true;
    const choice = await showSetPasswordDialog(this.editor, block).finally(() => (isChoosingPassword = false));
    if (!choice) return;
    this.setPassword(choice);
    if (wasEditing) this.open();
  }

  setPassword({ password, prompt, showPromptForAll }: PasswordChoice): void {
    const { ownerId, hasPassword, realText = "" } = this.data;
    if (hasPassword || !this.editableBlock) return;
    const key = (this.key = genKey(ownerId, password));
    this.store({ hasPassword: true, prompt, showPromptForAll, realText: encryptText(realText, key) });
    this.protectUndoHistory((clearText) => encryptText(clearText, key));
    this.draw();
  }

  /** A move or a cut has left the block in the undo history as it was before its password. */
  private protectUndoHistory(seal: (clearText: string) => string | undefined): void {
    const { data } = this;
    this.editor.undoState.amendBlocks((block) => {
      if (!isEmbedDocBlock(block) || block.embedType !== ENCRYPT_TEXT) return block;
      const { id, hasPassword, realText } = block.embedData;
      if (id !== data.id || hasPassword) return block;
      return { ...block, embedData: { ...data, realText: seal(typeof realText === "string" ? realText : "") } };
    });
  }

  private unlockAndEdit(password: string): boolean {
    const fits = this.unlock(password);
    if (fits) this.open();
    return fits;
  }

  private showView(view: BlockView): void {
    this.view = view;
    view.own(() => this.draw());
    this.addSplitter(view.overlay);
    this.showHeight();
  }

  private storeText(area: HTMLTextAreaElement, isDeletion: boolean): void {
    if (this.isLocked) return;
    const realText = encryptText(area.value, this.key);
    if (!this.editor.options.isMobile || !area.parentElement) return this.store({ realText });
    const { height, caretBottom } = measureText(area.parentElement, area.value, area.selectionEnd);
    this.store({ realText, mobileHeight: height });
    this.showHeight();
    if (!isDeletion) keepPointInView(this.editor, caretBottom - area.scrollTop);
  }

  /** The text may have been written on a wider screen. Its height here is stored only with the next edit. */
  private fitHeight(): void {
    const pane = this.element.querySelector<HTMLElement>(`.${MOBILE_PANE_CLASS}`);
    if (pane?.offsetWidth) this.showHeight(measureText(pane, this.plainText ?? "").height);
  }

  private revealEnd(): void {
    this.fitHeight();
    keepPointInView(this.editor, this.element.getBoundingClientRect().bottom);
  }

  /** Never as a step of the undo history, which would keep the text from before the password. */
  private store(changes: Partial<EncryptTextData>): void {
    const block = this.editableBlock;
    if (!block) return;
    writeData(this.element, { ...this.data, ...changes });
    this.editor.updateBlockData(block, this.editor.getBlockData(block), { fromUndo: true });
  }

  private showHeight(height = this.editor.options.isMobile ? this.data.mobileHeight : this.data.height): void {
    this.element.style.height = `${height}px`;
    this.view?.overlay.style.setProperty("height", `${height}px`);
    this.view?.overlay.classList.toggle("sm", height < ENCRYPT_TEXT_INIT_HEIGHT);
  }

  private addSplitter(parent: HTMLElement): void {
    if (this.editor.options.isMobile || !this.isOwner) return;
    createResizeSplitter(parent, (height, isEnd) => {
      if (isEnd) this.store({ height });
      this.showHeight(isEnd ? undefined : height);
    });
  }

  private draw(): void {
    this.element.replaceChildren();
    this.element.classList.toggle("locked", this.isLocked);
    this.showHeight();
    if (this.isLocked) this.drawLockedCard();
    else this.drawText();
  }

  private drawLockedCard(): void {
    const card = add(this.element, "div", "editor-encrypt-text-locked", "", ICONS.locked);
    add(card, "span", "", text("inputPassword"));
    Object.assign(card, { tabIndex: 0, role: "button", ariaLabel: `${text("encryptText")}: ${text("inputPassword")}` });
    card.addEventListener("keydown", (event) => {
      if (event.key !== "Enter" && event.key !== " ") return;
      event.preventDefault();
      event.stopPropagation();
      this.open();
    });
    this.addSplitter(card);
    if (this.isOwner) processDrag(this.editor, card);
  }

  private drawText(): void {
    const { element, isOwner } = this;
    const { hasPassword } = this.data;
    const pane = add(element, "div", "editor-encrypt-text-plaintext-container");
    add(pane, "div", "editor-encrypt-text-plaintext", this.plainText);
    this.addSplitter(pane);
    const [status, action] = hasPassword ? ["unLocked", "lock"] : ["hasNoPassword", "setPassword"];
    add(element, "div", "editor-encrypt-text-statusbar", text(status), ICONS.open);
    if (this.editor.options.isMobile) {
      pane.classList.add(MOBILE_PANE_CLASS);
      // A new element is not on the page yet.
      if (element.isConnected) this.fitHeight();
      else this.editor.later(() => this.fitHeight());
      return;
    }
    if (!isOwner) add(pane, "div", "editor-encrypt-text-hint", text("noEditNotify"), ICONS.locked);
    if (!isOwner && !hasPassword) return;

    const toolbar = add(element, "div", "editor-encrypt-text-toolbar");
    const button = add(toolbar, "button", "editor-encrypt-text-toolbar-button", text(action), ICONS.locked);
    element.classList.toggle("has-no-password", !hasPassword);
    keepFocusOnPress(button);
    button.addEventListener("click", (event) => {
      event.stopPropagation();
      if (hasPassword) this.lock();
      else void this.askForNewPassword();
    });
  }
}
