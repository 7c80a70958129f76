import { debounce } from "es-toolkit";
import { typeInto, type Typing } from "../../../uikit/inputs/typeInto.ts";
import { watchReader } from "../../../viewkit/watchReader.ts";
import { getLastHit, keepSearch } from "./findInPage.ts";
import { readHeadings } from "./headings.ts";
import { post, query } from "./host.ts";
import { getSelectedRows, keepRow, reveal, startOutline, tidyOutline } from "./outline.ts";
import { OutlineHistory } from "./OutlineHistory.ts";
import {
  exec,
  getCaretBottom,
  getCaretElement,
  getRange,
  goToEdge,
  keepPlace,
  LINE_PX,
  replacePage,
  select,
  serializePage,
} from "./pageDom.ts";
import { keepTextReadable } from "./pageLook.ts";
import { findTextBelow, fitFrame, getPartOnShow, keepReading, rememberLine, showPlace } from "./pageView.ts";
import type { PageContent } from "./protocol.ts";
import { readLines } from "./readLines.ts";
import { showForReading, showInstead } from "./readingView.ts";
import { readCommandStatus } from "./styleCommands.ts";

const STATUS_DELAY_MS = 100;
const HEADINGS_DELAY_MS = 500;
const NEW_ROW_PX = 60;

/** Also just below: in an outline, the row that Enter has begun comes into view with its first letter. */
function isOnShow(clientY: number): boolean {
  const { top, bottom } = getPartOnShow();
  return clientY >= top && clientY <= bottom + NEW_ROW_PX;
}

/** The state of the page: whether it is being edited, and whether it has changes that are not stored. */
export class NotePage {
  readonly isOutline = query.get("readerType") === "outline";
  isReadOnly = true;
  /** Counts the changes. */
  revision = 0;
  savedRevision = 0;
  hotkeys: string[] = [];
  /** A double click while reading will be answered with editing. */
  autoEditByDblclick = Boolean(query.get("canEdit"));
  openWord: Promise<void> | undefined;
  endWord = (): void => {};
  /** Where the double click was that asked for editing. */
  wantedCaret: Range | undefined;
  /** Leads back to where the user has last written, or pressed while reading. False when they have read on since. */
  private goBack: (() => boolean) | undefined;

  /** In which the last edit of an outline began. */
  private row: HTMLElement | undefined;

  private readonly history = this.isOutline ? new OutlineHistory() : undefined;

  readonly reportStatus = debounce(() => post("NoteStatusChanged", readCommandStatus()), STATUS_DELAY_MS);
  readonly reportHeadings = debounce(() => post("NoteUpdateToc", readHeadings()), HEADINGS_DELAY_MS);

  setReadOnly(readOnly: boolean): void {
    if (readOnly === this.isReadOnly) return;
    this.isReadOnly = readOnly;
    if (readOnly) this.goBack = this.keepPlace();
    const hasCaret = getRange() !== undefined;
    document.body.contentEditable = String(!readOnly);
    // Firefox puts one behind the last word.
    if (!hasCaret) getSelection()?.removeAllRanges();
    void this.showNote();
    if (readOnly || this.goBack?.()) return;
    if (this.goBack) getSelection()?.removeAllRanges();
    this.enterView();
  }

  private keepPlace(): () => boolean {
    const goBack = keepPlace();
    const isStillThere = watchReader(frameElement, () => isOnShow(getCaretBottom()));
    return () => {
      goBack();
      return isStillThere();
    };
  }

  switchMode(readOnly: boolean, takesFocus: boolean): void {
    this.setReadOnly(readOnly);
    if (!takesFocus || readOnly) return;
    this.focus();
    // What was selected to be copied isn't to be written over.
    getSelection()?.collapseToEnd();
  }

  /** Who has read on writes at the hit of a search, if it is still on show, or else in the first line that is. */
  private enterView(): void {
    const { top } = getPartOnShow();
    const hit = getLastHit();
    const line = top > 0 ? findTextBelow(top + LINE_PX) : undefined;
    if (hit && isOnShow(hit.getBoundingClientRect().bottom)) getSelection()?.collapse(hit.endContainer, hit.endOffset);
    else if (line) select(line);
  }

  /** Who presses a picture while reading, or selects words to copy them, chooses no place to write. */
  choosePlace({ target }: MouseEvent): void {
    const isPlace = getRange()?.collapsed && !(target instanceof HTMLImageElement);
    if (this.isReadOnly && isPlace) this.goBack = this.keepPlace();
  }

  /** As its mode asks: the text to edit, or what is rendered from it. */
  async showNote(): Promise<void> {
    await keepReading(() => (this.isReadOnly ? showForReading() : showInstead()));
    keepTextReadable();
    post("NoteUpdateToc", readHeadings());
  }

  /** The caret stays where it was, if it was anywhere. */
  focus(atStart = false): void {
    const range = this.wantedCaret ?? getRange();
    this.wantedCaret = undefined;
    window.focus();
    if (this.isReadOnly) return;
    document.body.focus({ preventScroll: true });
    if (range && !atStart) select(range);
    else this.goToStart();
  }

  private goToStart(): void {
    getSelection()?.collapse(document.body.firstElementChild ?? document.body, 0);
    if (document.body.firstChild instanceof Text) goToEdge("backward");
  }

  /** Begins a new note with what was typed before its page was there. */
  begin(typing: Typing, takesFocus: boolean): void {
    this.setReadOnly(false);
    if (takesFocus) this.focus(true);
    else this.goToStart();
    typeInto(document.body, typing);
  }

  beginWord(): void {
    this.endWord();
    this.openWord = new Promise((resolve) => {
      this.endWord = () => {
        this.openWord = undefined;
        resolve();
      };
    });
  }

  markModified(): void {
    this.revision++;
    fitFrame();
    rememberLine();
    post("NoteModified");
    this.reportStatus();
    this.reportHeadings();
  }

  /** Runs a change that is not plain typing, unless the note is only read. */
  edit(change: () => unknown): void {
    if (this.isReadOnly) return;
    this.beginInput();
    change();
    this.settle();
  }

  takeBack(direction: "undo" | "redo"): void {
    if (this.isReadOnly) return;
    // Only of an outline; the browser has the changes of other notes, and tells of what it does.
    if (!this.history) return exec(direction);
    if (!this.history[direction]()) return;
    // It doesn't take back any folding, which may hide the caret.
    tidyOutline();
    const { startContainer = null, endContainer = null } = getRange() ?? {};
    for (const end of [startContainer, endContainer]) reveal(end);
    this.settle();
  }

  beginInput({ inputType, isComposing }: Partial<InputEvent> = {}): void {
    if (!this.history) return;
    this.history.begin(inputType, isComposing);
    [this.row] = getSelectedRows();
  }

  endInput(inputType: string): void {
    if (inputType.startsWith("delete")) keepRow(this.row);
    if (this.isOutline && inputType !== "insertText") tidyOutline();
    this.history?.end();
    this.markModified();
    if (inputType.startsWith("history")) showPlace(getRange());
  }

  show(html: string, isStored: boolean): void {
    const replace = () => keepSearch(() => replacePage(html));
    keepReading(() => {
      if (!this.history) return replace();
      this.history.letPass(() => {
        replace();
        startOutline();
      });
    });
    void this.showNote();
    if (isStored) this.savedRevision = this.revision;
    else this.markModified();
  }

  private settle(): void {
    if (this.isOutline) tidyOutline();
    keepTextReadable();
    this.markModified();
    // The browser follows the caret only while it is typed with.
    const line = getCaretElement();
    if (line && line.clientHeight < parent.innerHeight / 2) line.scrollIntoView({ block: "nearest" });
  }

  readUnsaved(): PageContent | undefined {
    return this.revision === this.savedRevision ? undefined : { html: serializePage(), text: readLines(document.body) };
  }
}
