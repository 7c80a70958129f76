import { delay } from "../../../base/index.ts";
import { formatText } from "../../texts/intl.ts";
import type { Typing } from "../../uikit/inputs/typeInto.ts";

const CHECK_EVERY_MS = 50;
const LONGEST_WAIT_MS = 5000;

const keysByNote = new Map<string, EarlyKeys>();

/** The clipboard of an event is empty after it. */
function copy(data: DataTransfer): DataTransfer {
  const copied = new DataTransfer();
  for (const type of data.types) if (type !== "Files") copied.setData(type, data.getData(type));
  for (const file of data.files) copied.items.add(file);
  return copied;
}

/**
 * Takes the keys of somebody who has asked for a note until its view can. Otherwise they would be lost, and each blank
 * would press the same button once more. It is a real field, so that corrections and input methods work in it.
 */
export class EarlyKeys {
  private readonly field = document.createElement("textarea");
  /** What came before the text in the field. */
  private readonly before: (string | DataTransfer)[] = [];
  private isComposing = false;
  private opener: Element | null = null;
  private docGuid = "";

  static of(docGuid: string): EarlyKeys | undefined {
    return keysByNote.get(docGuid);
  }

  constructor() {
    const { field } = this;
    field.ariaLabel = formatText("editor.titlePlaceholder");
    // An input method shows its words beside it.
    field.style.cssText = "position: fixed; top: 25%; left: 50%; opacity: 0; pointer-events: none";
    field.addEventListener("compositionstart", () => (this.isComposing = true));
    field.addEventListener("compositionend", () => (this.isComposing = false));
    field.addEventListener("keydown", (event) => this.keepTab(event));
    field.addEventListener("paste", (event) => this.keepPaste(event));
    document.body.append(field);
    // A menu or dialog that was closed for it gives the focus back first.
    queueMicrotask(() => {
      this.opener = document.activeElement;
      field.focus();
    });
  }

  keepFor(docGuid: string): void {
    this.docGuid = docGuid;
    keysByNote.set(docGuid, this);
  }

  /** For when the note's page has been pressed, which can't take keys yet. */
  takeFocus(): void {
    this.field.focus();
  }

  /**
   * Gives what was typed, and sets the focus free if it is still here. A word that is being composed is waited for: an
   * input method would tear it.
   */
  async end(): Promise<Typing> {
    const { field } = this;
    if (this.isComposing)
      await new Promise((resolve) => field.addEventListener("compositionend", resolve, { once: true }));
    this.remove();
    return [...this.before, field.value];
  }

  /** For when no view will take them. */
  drop(): void {
    const hasFocus = document.activeElement === this.field;
    this.remove();
    if (hasFocus && this.opener instanceof HTMLElement) this.opener.focus();
  }

  /** Resolves when their view has typed them, at once when there are none, and in the end also without a view. */
  async whenTaken(): Promise<void> {
    const { field, before } = this;
    const isWaiting = () => field.isConnected && (field.value !== "" || before.length > 0);
    for (const end = Date.now() + LONGEST_WAIT_MS; isWaiting() && Date.now() < end;) await delay(CHECK_EVERY_MS);
  }

  private remove(): void {
    this.field.remove();
    keysByNote.delete(this.docGuid);
  }

  private keepTab(event: KeyboardEvent): void {
    if (event.key !== "Tab" || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    this.field.setRangeText("\t", this.field.selectionStart, this.field.selectionEnd, "end");
  }

  private keepPaste(event: ClipboardEvent): void {
    if (!event.clipboardData) return;
    event.preventDefault();
    this.before.push(this.field.value, copy(event.clipboardData));
    this.field.value = "";
  }
}
