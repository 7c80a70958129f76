import { debounce } from "es-toolkit";
import { action, makeObservable, observable, observableRef, reaction } from "mobx";
import { type Disposer, Logger, Owner, toErrorMessage } from "../../../base/index.ts";
import { HtmlTools } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { getAvatarBase64, parseIncludeResourcesForHtml } from "../../store/notes/legacyNotes.ts";
import { extractNoteTitle, getNoteType, NoteType } from "../../store/notes/noteKinds.ts";
import { EarlyKeys } from "../../store/notes/EarlyKeys.ts";
import { clearInitEdit, isInitEdit } from "../../store/notes/openFlags.ts";
import type { NoteViewState } from "../../store/slices/NoteViewsSlice.ts";
import { addNoteCommandListener, type NoteCommand } from "../../store/tabs/noteCommands.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { BodyKeeper } from "../body/BodyKeeper.ts";
import type { NoteBody } from "../body/saveBody.ts";
import { TitleWriter } from "../editor/TitleWriter.ts";
import { isFocusFree } from "../../viewkit/isFocusFree.ts";
import { isFocusLost } from "../../viewkit/isFocusLost.ts";
import { canEditOwnNote } from "../../viewkit/noteKb.ts";
import type { NoteViewProps } from "../../viewkit/NoteViewProps.ts";
import type { OrvIFrameHandle } from "../../uikit/controls/OrvIFrame.tsx";
import type { FromPage, PageAnswers, PageContent, PageWindow, ToPage } from "./page/protocol.ts";

const AUTOSAVE_DELAY_MS = 2000;
const WORD_COUNT_DELAY_MS = 300;
const AVATAR_PX = 50;
const HOTKEYS_WITH_MODIFIER = ["w", "a", "shift+f", "f", "h", "e", "p"];
const OTHER_HOTKEYS = ["ctrl+shift+1", "ctrl+shift+2", "ctrl+shift+3", "esc"];

function toBody({ html, text }: PageContent): NoteBody {
  return { html, text, resourceNames: parseIncludeResourcesForHtml(html) };
}

/** Ties the page of one legacy note, and the title above it, to the application. It lives as long as the view. */
export class LegacyView {
  isReadOnly: boolean;
  /** Counts the frames: a body that arrives before the page of the one before is there gets a new one. */
  pageNumber = 0;
  contextMenu: FromPage["ContextMenuEditor"] | undefined = undefined;
  frame: OrvIFrameHandle | null = null;
  titleField: HTMLTextAreaElement | null = null;
  /** As the note opened: the page can't change its kind, though a new title may give the note another. */
  readonly noteType: NoteType;
  readonly body: BodyKeeper;
  private readonly titleWriter: TitleWriter;
  private isInitialized = false;
  private isDark = false;

  readonly autosave = debounce(() => void this.save(), AUTOSAVE_DELAY_MS);
  readonly reportText = debounce(() => {
    const reading = this.ask("getContentText").then(({ text }) => this.props.updateWordCounter?.(text));
    logFailure(reading, "getContentText");
  }, WORD_COUNT_DELAY_MS);

  constructor(
    readonly store: AppStore,
    public props: NoteViewProps,
  ) {
    const { note } = props;
    this.isReadOnly = !(isInitEdit(note) && this.mayEdit);
    this.noteType = getNoteType(note);
    this.body = new BodyKeeper(store, note, this);
    const refreshTabs = () => logFailure(store.tabs.updateOpenedNotes(), "Failed to reload tab notes");
    this.titleWriter = new TitleWriter(this.body.docApi, note, refreshTabs);
    makeObservable<this, "showNewPage">(this, {
      isReadOnly: observable,
      pageNumber: observable,
      contextMenu: observableRef,
      switchMode: action,
      setContextMenu: action,
      showNewPage: action,
    });
  }

  get mayEdit(): boolean {
    return !this.props.isExtra && canEditOwnNote(this.store, this.props.note);
  }

  private get page(): PageWindow["notePage"] {
    const shown: PageWindow | null | undefined = this.isInitialized ? this.frame?.iframe?.contentWindow : undefined;
    return shown?.notePage;
  }

  get openWord(): Promise<void> | undefined {
    return this.page?.openWord;
  }

  get title(): string {
    return this.titleField?.value ?? "";
  }

  /** Lets the view follow the store and answer the note commands. The answer saves, so call it while the page lives. */
  connect(): Disposer {
    const { display, noteViews } = this.store;
    const { note, isExtra } = this.props;
    clearInitEdit(note);
    const owner = new Owner();
    owner.own(this.body.watch());
    owner.own(() => EarlyKeys.of(note.docGuid)?.drop());
    owner.own(this.autosave.cancel);
    owner.own(this.reportText.cancel);
    owner.own(
      reaction(
        () => [display.editorStyle.paragraphSpacing, display.theme, display.doubleClickEditing, this.mayEdit],
        () => this.sendSettings(),
      ),
    );
    owner.own(
      reaction(
        () => this.mayEdit,
        (mayEdit) => mayEdit || this.switchMode(true),
      ),
    );
    if (!isExtra) {
      owner.own(
        addNoteCommandListener((docGuid, command) => (docGuid === note.docGuid ? this.answer(command) : undefined)),
      );
      owner.own(() => noteViews.forgetView(note.docGuid));
    }
    return () => owner.dispose();
  }

  update(props: NoteViewProps, isDark: boolean): void {
    const { title } = props.note;
    const field = this.titleField;
    // What is being typed is ahead of the record, also for a moment after Enter.
    const isAhead = this.titleWriter.isAheadOf(title) || (!this.isReadOnly && field === document.activeElement);
    if (field && title !== this.props.note.title && !isAhead) field.value = extractNoteTitle(props.note);
    this.props = props;
    if (isDark === this.isDark) return;
    this.isDark = isDark;
    this.sendSettings();
  }

  /** A frame can't tell why its page failed, so the body is fetched first. */
  async load(): Promise<boolean> {
    await this.body.loadIfChanged(async ({ html, isStored }) => {
      const { page, frame } = this;
      if (!page || !frame?.iframe) return this.showNewPage();
      page.show(await HtmlTools.html2result(html, new URL(frame.iframe.src).searchParams), isStored);
      this.reportMode();
      this.reportText();
    });
    return this.pageNumber > 0;
  }

  send<Type extends keyof ToPage>(type: Type, data: ToPage[Type]): void {
    if (this.frame) logFailure(this.frame.postMessage({ type, data }), type);
  }

  /** At once, since the next keys may be meant for what this leads to. */
  sendNow<Type extends keyof ToPage>(type: Type, data: ToPage[Type]): void {
    // In place of a page that failed to load, the browser shows one of its own, which can't be reached.
    if (!this.isInitialized) return;
    const message = { data: { type, data }, origin: location.origin, source: window };
    this.frame?.iframe?.contentWindow?.dispatchEvent(new MessageEvent("message", message));
  }

  async ask<Type extends keyof PageAnswers>(type: Type, data = ""): Promise<PageAnswers[Type]> {
    if (!this.frame) throw new Error("no iframe window");
    return (await this.frame.postMessageWithResult({ type, data })) as PageAnswers[Type];
  }

  handleInitialized(): void {
    const { note, isExtra, onLoadingChanged } = this.props;
    this.isInitialized = true;
    // The window itself hears nothing when the focus leaves it from the frame.
    this.frame?.iframe?.contentWindow?.addEventListener("blur", this.body.saveNow);
    onLoadingChanged?.(false);
    this.reportText();
    void this.sendAvatar();
    const modifier = window.orvApp.platform.isMac ? "command" : "ctrl";
    // At once, or a key that comes right after the focus would be lost.
    if (this.page) this.page.hotkeys = [...HOTKEYS_WITH_MODIFIER.map((key) => `${modifier}+${key}`), ...OTHER_HOTKEYS];
    this.page?.switchMode(this.isReadOnly, false);
    this.sendSettings();
    this.reportMode();
    const keys = EarlyKeys.of(note.docGuid);
    if (keys) return void this.begin(keys);
    if (isExtra || !this.store.tabs.isActiveNote(note.docGuid)) return;
    if (this.isReadOnly || this.pageNumber > 1) {
      if (isFocusLost()) this.focus();
    } else if (!this.title || this.titleField === document.activeElement) this.titleField?.focus();
    else this.focus();
  }

  /** A new note without a title begins with that, as others do. */
  private async begin(keys: EarlyKeys): Promise<void> {
    const typing = await keys.end();
    const takesFocus = this.store.tabs.isActiveNote(this.props.note.docGuid) && isFocusFree();
    const [first = "", ...others] = typing;
    if (!this.titleField || this.title || typeof first !== "string") return this.page?.begin(typing, takesFocus);
    const [title = "", ...lines] = first.split("\n");
    this.titleField.value = title;
    if (title) this.writeTitle();
    const isPastTitle = lines.length > 0 || others.length > 0;
    this.page?.begin([lines.join("\n"), ...others], takesFocus && isPastTitle);
    if (takesFocus && !isPastTitle) this.focusTitle();
  }

  /** @param focusesPage Otherwise the caret goes into the title. */
  switchMode(readOnly: boolean, focusesPage = true): void {
    if (!readOnly && !this.mayEdit) return;
    this.isReadOnly = readOnly;
    // At once, or the next keys would still find a page that is only read. One that isn't there yet gets it when it is.
    this.page?.switchMode(readOnly, focusesPage);
    if (!focusesPage) this.focusTitle(this.titleField?.selectionEnd);
    this.reportMode();
    if (readOnly) void this.save();
  }

  /** For a double click while reading. */
  askToEdit(focusesPage: boolean): void {
    const { note, isExtra } = this.props;
    if (!this.isReadOnly || isExtra || !this.store.display.doubleClickEditing) return;
    if (this.mayEdit) return this.switchMode(false, focusesPage);
    const mayCreate = this.store.kbs?.getKb(note.kbGuid)?.canCreate;
    void toast.error(formatText(mayCreate ? "permission.author" : "permission.reader"));
  }

  /** @returns False when storing fails. */
  async save(): Promise<boolean> {
    this.autosave.cancel();
    if (!this.isInitialized || this.props.isExtra) return true;
    const { frame } = this;
    try {
      const saveHtmlId = await this.ask("getSaveHtmlId");
      const { html, text = "" } = await this.ask("getContentHtml");
      const isSaved = await this.body.save(html === undefined ? undefined : toBody({ html, text }));
      if (isSaved && frame === this.frame) this.send("setUnModified", { saveHtmlId });
      return isSaved;
    } catch (err) {
      Logger.error("getContentHtml", { err });
      // A long note on a busy machine may answer too late.
      return this.frame ? this.body.save(this.readUnsaved()) : true;
    }
  }

  writeTitle(): void {
    this.titleWriter.write(this.noteType === NoteType.NormalMarkdown ? `${this.title}.md` : this.title);
  }

  focus(): void {
    // A page that still loads would lose the hotkeys, which the window hears. It takes the focus when it is there.
    if (!this.isInitialized && document.activeElement === document.body) return;
    this.frame?.focus();
    this.send("focus", { isSelectStart: false, restoreScrollbar: true });
  }

  /** From the title. At once, or the next keys would still land there. */
  enterPage(): void {
    this.page?.focus(true);
  }

  focusTitle(offset = this.title.length): void {
    this.titleField?.focus();
    this.titleField?.setSelectionRange(offset, offset);
  }

  setContextMenu(menu: LegacyView["contextMenu"]): void {
    this.contextMenu = menu;
  }

  setViewState(changes: NoteViewState): void {
    if (!this.props.isExtra) this.store.noteViews.setNoteViewState(this.props.note.docGuid, changes);
  }

  private answer(command: NoteCommand): Promise<boolean> | undefined {
    if (command === "close") return this.save();
    if (command === "edit") this.switchMode(!this.isReadOnly);
    else if (command === "focus") this.focus();
    else if (command === "undo" || command === "redo") this.page?.takeBack(command);
    else return undefined;
    return Promise.resolve(true);
  }

  private showNewPage(): void {
    this.isInitialized = false;
    this.pageNumber++;
  }

  readUnsaved(): NoteBody | undefined {
    const content = this.page?.readUnsaved();
    return content && toBody(content);
  }

  /** The page leaves its mind map whenever it is told a mode. */
  private reportMode(): void {
    this.setViewState({ operationMode: this.isReadOnly ? "readonly" : "readOrWrite", isMindMapMode: false });
  }

  private sendSettings(): void {
    if (!this.isInitialized) return;
    const { editorStyle, theme, doubleClickEditing } = this.store.display;
    this.send("setParagraphSpacing", editorStyle.paragraphSpacing);
    this.send("setThemeMode", theme);
    this.send(this.isDark ? "setDarkMode" : "closeDarkMode", {});
    this.send("changeAutoEditByDblclick", { autoEditByDblclick: doubleClickEditing && this.mayEdit });
  }

  private async sendAvatar(): Promise<void> {
    try {
      const dataUrl = await getAvatarBase64(this.store.user, AVATAR_PX, AVATAR_PX);
      if (dataUrl) this.send("setUserAvatar", dataUrl);
    } catch (err) {
      Logger.info(`failed to download avatar: ${toErrorMessage(err)}`);
    }
  }
}
