import { debounce, once } from "es-toolkit";
import { delay, Logger, Owner } from "../../../base/index.ts";
import type { Editor, EditorError } from "../../../brindle/index.ts";
import { type DocData, docData2TextWithoutTitle } from "../../../commons/index.ts";
import { type DocEntity, OrvSdkError } from "../../../sdk/index.ts";
import { moveRangeToPoint } from "../../editorext/moveRangeToPoint.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { finishUploads } from "../../store/tabs/runningUploads.ts";
import { EarlyKeys } from "../../store/notes/EarlyKeys.ts";
import { isCustomStyleNote, loadCustomDataFromDoc } from "../../store/notes/customStyle.ts";
import { clearInitEdit, clearNoteInitPosition, getNoteInitPosition, isInitEdit } from "../../store/notes/openFlags.ts";
import { getKbReferences } from "../../store/references/KbReferences.ts";
import type { NoteViewState } from "../../store/slices/NoteViewsSlice.ts";
import { typeInto, type Typing } from "../../uikit/inputs/typeInto.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { isFocusFree } from "../../viewkit/isFocusFree.ts";
import { isFocusLost } from "../../viewkit/isFocusLost.ts";
import { canEditOwnNote, getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { NoteViewProps } from "../../viewkit/NoteViewProps.ts";
import { watchReader } from "../../viewkit/watchReader.ts";
import { announceUnstoredText } from "../unsent/announceUnsentText.tsx";
import { followLinkNames } from "./followLinkNames.ts";
import { gotoAndHighlightBlock } from "./gotoAndHighlightBlock.ts";
import { NoteMentions } from "./mentions/NoteMentions.ts";
import { updateNoteStatus, updateNoteTextAbstract } from "./noteUpdates.ts";
import { TitleWriter } from "./TitleWriter.ts";
import { isUnreported } from "./unreportedNotes.ts";
import { uploadOfflineEdits } from "./uploadOfflineEdits.ts";

/** Reading the whole text takes long in a long note, so it waits for a pause in the typing. */
const WORD_COUNT_DELAY_MS = 300;
const INDEX_DELAY_MS = 700;
const GOTO_BLOCK_DELAY_MS = 100;
/** What a full disk can't take is left to the page's other ways out. */
const STORING_TIMEOUT_MS = 3000;
/** A message that takes longer is sent by the time of the next sync. */
const MENTIONS_TIMEOUT_MS = 1000;
/** What the editor reports of a note that opens all the same. */
const NOT_FATAL = new Set(["DocumentRepaired", "NotStored", "WriteForbidden"]);

/** Where writing begins: in the title while that is empty, else in the text below it. */
function beginWriting(editor: Editor): void {
  const [title, body] = editor.data().blocks;
  const hasTitle = title && (!title.text || title.text.length > 0);
  const block = editor.getBlockById(((hasTitle && body) || title)?.id ?? "");
  if (block) editor.selectBlock(block, 0);
  editor.focus();
}

/** For somebody who writes elsewhere by now: typing would take the caret from them. */
function addAtStart(editor: Editor, typing: Typing): void {
  const text = typing.map((part) => (typeof part === "string" ? part : part.getData("text/plain"))).join("");
  if (!text) return;
  const root = editor.rootContainer();
  const lines = text.split(/\r\n?|\n/);
  editor.inUndoGroup(() => {
    const title = editor.getBlockByIndex(root, 0);
    if (title && !editor.data().blocks[0]?.text?.length) editor.insertBlockText(title, 0, lines.shift() ?? "");
    lines.forEach((line, index) => editor.insertTextBlock(root, index + 1, line, null, { focusToBlock: false }));
  });
}

/**
 * Ties the block editor of one collaborative note to the application. It lives as long as the view and draws nothing,
 * so that neither a key nor a refreshed record renders a component or makes a new editor.
 */
export class CollabView {
  /** While there is one; it may still be loading. */
  editor: Editor | undefined;
  readonly mentions: NoteMentions;
  private hasLoaded = false;
  private whileHeld = new Owner();
  private titleWriter: TitleWriter | undefined;
  /** The device has failed to store the note, so its record can't tell of unsent text either. */
  private isUnstored = false;
  /** The user may not even read the note any more. */
  private isOutOfReach = false;
  /** Leads back to where the user has last written, or pressed while reading. False when they have read on since. */
  private goBack: (() => boolean) | undefined;
  /** Has had the focus last, of the note's text and its comments. */
  private lastFocused: Element | undefined;
  /** The record that carries the flags of how to open; `props.note` is replaced by every refresh. */
  private readonly openedAs: DocEntity;

  readonly reportText = debounce(() => {
    const editor = this.loadedEditor;
    if (editor) this.props.updateWordCounter?.(docData2TextWithoutTitle(editor.data()));
  }, WORD_COUNT_DELAY_MS);

  /** It walks the whole note, so it too waits for a pause. */
  readonly indexReferences = debounce((stored: { ver: number; syncVer: number; data: DocData }) => {
    const { kbGuid, docGuid, deletedInfo } = this.props.note;
    const doc = { ...stored, appId: kbGuid, docId: docGuid };
    if (!deletedInfo) logFailure(getKbReferences(kbGuid).updateDatumByDoc(doc), "Failed to update the reference index");
  }, INDEX_DELAY_MS);

  constructor(
    readonly store: AppStore,
    public props: NoteViewProps,
  ) {
    this.openedAs = props.note;
    this.mentions = new NoteMentions(store, props.note);
  }

  /** A sync learns what else has changed, and sees to the edits that are left. */
  private readonly followLostRight = once(() => this.store.requireUser().sync());

  get loadedEditor(): Editor | undefined {
    return this.editor?.loaded ? this.editor : undefined;
  }

  get startsEditing(): boolean {
    return isInitEdit(this.openedAs) && this.mayEdit;
  }

  get mayEdit(): boolean {
    return !this.props.isExtra && canEditOwnNote(this.store, this.props.note);
  }

  setProps(props: NoteViewProps): void {
    this.props = props;
  }

  readonly hold = (editor: Editor): void => {
    this.editor = editor;
    this.hasLoaded = false;
    this.setViewState({});
    const { store, props } = this;
    const refreshTabs = () => logFailure(store.tabs.updateOpenedNotes(), "Failed to reload tab notes");
    this.titleWriter = new TitleWriter(getNoteKbServices(store, props.note).docApi, props.note, refreshTabs);

    this.goBack = undefined;
    const root = editor.rootContainer();
    const onClick = (event: MouseEvent) => this.handleClick(event);
    const onDoubleClick = (event: MouseEvent) => this.handleDoubleClick(event);
    root.addEventListener("click", onClick);
    root.addEventListener("dblclick", onDoubleClick);
    this.whileHeld = new Owner();
    this.whileHeld.own(() => root.removeEventListener("click", onClick));
    this.whileHeld.own(() => root.removeEventListener("dblclick", onDoubleClick));
    // The press that brings the focus isn't over yet.
    const onFocus = ({ target }: FocusEvent) => {
      if (target instanceof Element) this.lastFocused = target;
      editor.later(() => this.hasLoaded || EarlyKeys.of(props.note.docGuid)?.takeFocus());
    };
    editor.editorElement.addEventListener("focusin", onFocus);
    this.whileHeld.own(() => editor.editorElement.removeEventListener("focusin", onFocus));
    this.whileHeld.own(followLinkNames(editor, props.note.kbGuid));
    this.whileHeld.own(this.reportText.cancel);
    this.whileHeld.own(this.mentions.notices.clear);
  };

  readonly release = (editor: Editor): void => {
    const { note, isExtra } = this.props;
    this.indexReferences.flush();
    this.whileHeld.dispose();
    this.editor = undefined;
    if (!isExtra) this.store.noteViews.forgetView(note.docGuid);
    this.handleLastEdits(editor);
  };

  /** Waits until the last words are on disk, and whom they mention has been told. */
  async mayClose(): Promise<boolean> {
    // A panel, such as a formula's, writes down what is typed there when it closes.
    this.loadedEditor?.closeAutoSuggest();
    await this.loadedEditor?.doc?.whenStored(STORING_TIMEOUT_MS);
    await Promise.race([this.mentions.sendPending(), delay(MENTIONS_TIMEOUT_MS)]);
    return true;
  }

  /** The second note of a tab reports nothing: its note may have a tab, and tools, of its own. */
  setViewState(changes: NoteViewState): void {
    if (!this.props.isExtra) this.store.noteViews.setNoteViewState(this.props.note.docGuid, changes);
  }

  /** @throws AccessDeniedError When the user may not even read the note any more; the editor then takes no more keys. */
  async renewToken(): Promise<string> {
    const { note } = this.props;
    try {
      return (await getNoteKbServices(this.store, note).docApi.getEditorToken(note.docGuid)).editorToken;
    } catch (err) {
      if (!OrvSdkError.isRefusal(err)) throw err;
      this.isOutOfReach = true;
      this.followLostRight();
      throw new window.Brindle.AccessDeniedError();
    }
  }

  handleLoad(editor: Editor): void {
    this.hasLoaded = true;
    this.props.onLoadingChanged?.(false);
    this.setViewState({
      operationMode: editor.isReadOnly() ? "readonly" : "readOrWrite",
      isFocusMode: editor.isFocusMode(),
      isTypewriterMode: editor.isTypewriterMode(),
      showComment: editor.isCommentsVisible(),
    });
    this.reportText();

    if (isInitEdit(this.openedAs) && !editor.isReadOnly()) void this.startWriting(editor);
    else if (this.isActive && isFocusLost()) this.focus();
    clearInitEdit(this.openedAs);
    const blockId = getNoteInitPosition(this.openedAs);
    clearNoteInitPosition(this.openedAs);
    if (blockId) editor.later(() => this.gotoBlock(blockId), GOTO_BLOCK_DELAY_MS);
  }

  private get isActive(): boolean {
    return !this.props.isExtra && this.store.tabs.isActiveNote(this.openedAs.docGuid);
  }

  private async startWriting(editor: Editor): Promise<void> {
    const keys = EarlyKeys.of(this.openedAs.docGuid);
    if (!keys) return beginWriting(editor);
    const typing = await keys.end();
    if (!editor.isValid()) return;
    if (this.isActive && isFocusFree()) {
      beginWriting(editor);
      typeInto(editor.rootContainer(), typing);
    } else addAtStart(editor, typing);
  }

  handleError(error: EditorError | string): void {
    Logger.error("handle editor error", { err: error });
    // A text is a failed assertion, which every editor of the page hears, whichever of them it happened in.
    if (typeof error === "string") return;
    this.explain(error.code);
    if (!this.hasLoaded && !NOT_FATAL.has(error.code ?? "")) this.props.onLoadError?.(error);
  }

  /** What the link to the editing service reports. Other errors have a place of their own. */
  private explain(code: string | undefined): void {
    const { title } = this.props.note;
    if (code === "WriteForbidden") {
      void toast.warn(formatText("error.writeForbidden", { title }));
      this.followLostRight();
    } else if (code === "NotStored") {
      this.isUnstored = true;
      const hasUnstoredText = this.editor?.isDirty() === true;
      this.store.noteViews.setUnstored(this.props.note.docGuid, hasUnstoredText);
      if (hasUnstoredText) announceUnstoredText(this.store);
      else void toast.warn(formatText("error.noOfflineStore"));
    } else if (this.hasLoaded && (code === "AuthError" || code === "MaxUser"))
      void toast.warn(formatText("error.editingServiceBusy", { title }));
  }

  handleTitle(title: string): void {
    this.titleWriter?.write(title);
  }

  /** Called for every key: whatever takes time is put off. */
  handleStatus(editor: Editor, dirty: boolean): void {
    const { note } = this.props;
    const doc = editor.doc?.data();
    if (this.isUnstored) this.store.noteViews.setUnstored(note.docGuid, dirty);
    if (!note.deletedInfo) updateNoteStatus(note, dirty ? "localDataModified" : "normal");
    if (!doc) return;
    // By the time it is written, others' words may have come, and refused ones gone: at the latest with the confirmation.
    if (dirty || isUnreported(note))
      updateNoteTextAbstract(note, () => docData2TextWithoutTitle(editor.doc?.data() ?? doc));
    if (dirty) this.reportText();
    else if (note.kbGuid === this.store.personalKbGuid && !note.deletedInfo) {
      const { docApi } = getNoteKbServices(this.store, note);
      const version = editor.doc?.version() ?? 0;
      if (isCustomStyleNote(note) || isCustomStyleNote(doc))
        void loadCustomDataFromDoc(doc, note.docGuid, version, docApi);
    }
  }

  setReadOnly(readonly: boolean): void {
    const editor = this.loadedEditor;
    if (!editor || (!readonly && !this.mayEdit)) return;
    if (readonly && this.mayEdit && editor.isUploading()) {
      // A Markdown note that is only read could not store the name of the file.
      void finishUploads(editor).then((hasEnded) => hasEnded && this.setReadOnly(true));
      return;
    }
    const hadFocus = editor.rootElement.contains(document.activeElement);
    if (readonly && !editor.isReadOnly()) {
      const { endBlock } = editor.getSelectionDetail();
      // From the title the way leads into the text.
      this.goBack = endBlock && editor.isTitleBlock(endBlock) ? undefined : this.keepPlace(editor);
    }
    // Before the lines get other heights: an item of a list has less room while it can be edited.
    const goOn = !readonly && (this.goBack?.() || editor.enterView()) ? editor.keepPlace() : undefined;
    editor.setReadOnly(readonly);
    if (!readonly) this.goOnWriting(editor, goOn);
    else if (hadFocus) this.focus();
  }

  private keepPlace(editor: Editor): () => boolean {
    const goBack = editor.keepPlace();
    const isStillThere = watchReader(editor.rootElement, editor.isCaretOnShow);
    return () => goBack() && isStillThere();
  }

  private goOnWriting(editor: Editor, goOn: (() => boolean) | undefined): void {
    if (!goOn?.()) return beginWriting(editor);
    // What was selected to be copied isn't to be written over.
    getSelection()?.collapseToEnd();
    this.focus();
  }

  /** In a note that has just got its text, unless the user writes elsewhere by now. */
  beginWriting(): void {
    const editor = this.loadedEditor;
    if (editor && !editor.isReadOnly() && this.isActive && isFocusFree()) beginWriting(editor);
  }

  /** Somebody who comes back to a note goes on where they were, also in a comment. From there it leads into the text. */
  comeBack(): void {
    const { lastFocused, loadedEditor } = this;
    if (lastFocused?.matches(".comment-editor .root-container") && lastFocused.getClientRects().length > 0) {
      if (lastFocused !== document.activeElement) return window.Brindle.getEditor(lastFocused).focus(-1);
      // What was commented on isn't to be written over.
      if (loadedEditor) loadedEditor.isBackFromComment = true;
    }
    this.focus();
  }

  focus(): void {
    const editor = this.loadedEditor;
    if (!editor) return;
    const root = editor.rootContainer();
    // It also shows the caret, to somebody who is in the note already.
    if (root === document.activeElement || editor.getAgentSelector().isSelected()) editor.focus();
    else root.focus();
  }

  gotoBlock(blockId: string): void {
    const block = this.loadedEditor?.getBlockById(blockId);
    if (block) gotoAndHighlightBlock(block);
  }

  /** The confirmation of the last keys will find no editor to report it. */
  protected handleLastEdits(editor: Editor): void {
    const { store, props } = this;
    const kb = store.user && !this.isOutOfReach && editor.isDirty() ? store.kbs?.getKb(props.note.kbGuid) : undefined;
    if (kb) logFailure(uploadOfflineEdits(store, kb.kbServer, props.note), "syncOfflineDoc");
  }

  /** Who presses a link or a picture while reading, or selects words to copy them, chooses no place to write. */
  private handleClick({ target }: MouseEvent): void {
    const editor = this.loadedEditor;
    const pressed = target instanceof Element && target.closest(".text-element, a, [data-node-type=box]");
    if (editor?.isReadOnly() && pressed && pressed.matches(".text-element") && getSelection()?.isCollapsed)
      this.goBack = this.keepPlace(editor);
  }

  private handleDoubleClick({ target, clientX, clientY }: MouseEvent): void {
    const editor = this.loadedEditor;
    const { note, isExtra } = this.props;
    const kb = this.store.kbs?.getKb(note.kbGuid);
    if (!editor?.isReadOnly() || isExtra || note.deletedInfo || !kb || !this.store.display.doubleClickEditing) return;
    if (!this.mayEdit) return void toast.error(formatText(kb.canCreate ? "permission.author" : "permission.reader"));

    // Before the lines get other heights, or another one would be below the pointer.
    const block = target instanceof Element ? target.closest<HTMLElement>(".editor-block") : null;
    if (!moveRangeToPoint(clientX, clientY) && block) editor.selectBlock(block, 0);
    const goOn = editor.keepPlace();
    editor.setReadOnly(false);
    goOn();
    editor.focus(-1);
  }
}
