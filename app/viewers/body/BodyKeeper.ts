import {
  type Disposer,
  extractFileExtWithoutDot,
  isLiteNote,
  LockManager,
  Logger,
  Owner,
} from "../../../base/index.ts";
import {
  Code,
  type DocApi,
  type DocEntity,
  Extern,
  GuidTools,
  type KbServices,
  mergePages,
  OrvSdkError,
  type WrappedKey,
} from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { showSnackbar } from "../../uikit/notices/bus.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { isFinalRefusal, keepUnsentBody } from "../unsent/keepUnsentBody.ts";
import { findUsedResources } from "./findUsedResources.ts";
import { type NoteBody, readStoredPage, saveBody, type StoredPage } from "./saveBody.ts";
import { forgetUnwrittenBody, holdUnwrittenBody, leaveUnwrittenBody, storeUnwrittenBody } from "./unwrittenBodies.ts";

export const RESOURCE_FOLDER = "index_files/";

/** What a crash may cost of even typing, less the time that the writing takes. */
const LONGEST_UNSAVED_MS = 2500;
/** Each save of a protected note seals and writes all its pictures anew. */
const RESTS_PER_SEALING = 5;

/** The view of such a note, as its keeper needs it. */
export interface BodyView {
  /** The view's content, if it has changes that it has not handed to the keeper's `save`. */
  readUnsaved(): NoteBody | undefined;
  /** Hands them over. */
  save(): Promise<unknown>;
  /** Ends with the word that an input method is composing. In a new page its letters would stay beside the whole word. */
  readonly openWord?: Promise<void> | undefined;
}

export interface PageToShow {
  html: string;
  /** False when it holds words of this view that are still to be saved. */
  isStored: boolean;
}

function tellOfFailure(err: unknown): void {
  void toast.error(formatText("error.failedToSaveNote", { message: describeFailure(err) }));
}

/**
 * Loads and saves the body of a note that is not collaborative, for the life of one view. Such a body is stored whole,
 * and any window or device may replace it. So the keeper remembers from which stored page the view's text was made; when
 * there is another by now, what both have written is put together, in the store and in the view.
 */
export class BodyKeeper {
  private readonly kb: KbServices;
  /** From which the view's text was made. */
  private base: StoredPage | undefined;
  /** Handed to `save` and not known to be stored. */
  private unconfirmed: NoteBody | undefined;
  /** A save deletes the resources that it doesn't name, but undo may bring back any picture of this view. */
  private readonly resourceNames = new Set<string>();
  /** This view's, which no stored page names yet: what others store meanwhile leaves them out. */
  private readonly newFiles = new Map<string, File>();
  /** Has taken what was typed since the note itself refused it. */
  private heir: DocEntity | undefined;
  /** For what a closing window leaves of a protected note. */
  private key: WrappedKey | undefined;
  private readonly id = GuidTools.gen();
  /** Runs from the first change that isn't saved. */
  private deadline: ReturnType<typeof setTimeout> | undefined;
  /** How long the next save may wait at least. */
  private restMs = 0;

  constructor(
    private readonly store: AppStore,
    /** As it was last read. */
    private note: DocEntity,
    private readonly view: BodyView,
  ) {
    this.kb = getNoteKbServices(store, note);
  }

  get docApi(): DocApi {
    return this.kb.docApi;
  }

  /** @param show Called when the view has to show another page. It must do so before anything else is typed. */
  async loadIfChanged(show: (next: PageToShow) => unknown): Promise<void> {
    let isPutOff = false;
    await this.inTurn(async () => {
      const { base, note } = this;
      // Mostly it is this view's own save that the record tells of.
      if (base && (await this.docApi.getDoc(note.docGuid, "local")).dataMd5 === base.dataMd5) return;
      const { names, type, ...stored } = await this.read();
      for (const [name, file] of this.newFiles)
        if (!names.includes(name)) await this.docApi.saveResource(note.docGuid, name, file);
      // Another view is going to show it.
      if (base && isLiteNote(type) !== isLiteNote(note.type)) return;
      isPutOff = Boolean(base && this.view.openWord);
      if (isPutOff) return;
      this.base = stored;
      for (const name of findUsedResources(stored.html, names)) this.resourceNames.add(name);
      const { unconfirmed } = this;
      if (stored.html === base?.html) {
        // A save may have failed for the same reason for which this page comes late.
        if (unconfirmed) this.noteChange();
        return;
      }
      try {
        const typed = this.view.readUnsaved() ?? unconfirmed;
        const html = base && typed ? mergePages(note.type, base.html, stored.html, typed.html) : stored.html;
        const isStored = html === stored.html;
        // The save that waits for its turn may be the last one of a view that closes.
        this.unconfirmed = unconfirmed && typed && !isStored ? { ...typed, html } : undefined;
        await show({ html, isStored });
        // What a failed save has left may hold words that were taken back since.
        if (isStored) forgetUnwrittenBody(this.note, this.id);
      } catch (err) {
        // The next save must not take what the view lacks for deleted.
        Object.assign(this, { base, unconfirmed });
        throw err;
      }
    });
    if (!isPutOff) return;
    // Not in turn: the view may save meanwhile.
    await this.view.openWord;
    await this.loadIfChanged(show);
  }

  /** Without a body it repeats a save that has failed. @returns False when storing fails; the user has been told. */
  save(body = this.unconfirmed): Promise<boolean> {
    clearTimeout(this.deadline);
    this.deadline = undefined;
    this.unconfirmed = body;
    return body ? this.inTurn(() => this.write()) : Promise.resolve(true);
  }

  /** Call for each change. However evenly somebody types, it isn't unsaved for long. */
  noteChange(): void {
    this.deadline ??= setTimeout(this.saveNow, Math.max(LONGEST_UNSAVED_MS, this.restMs));
  }

  /** For when the person turns to another window, which may show the same note. */
  readonly saveNow = (): void => {
    if (this.deadline === undefined) return;
    clearTimeout(this.deadline);
    this.deadline = undefined;
    void this.view.save();
  };

  /** @returns The path by which the page refers to the file. */
  async saveResource(file: File): Promise<string> {
    // The name goes into addresses and Markdown as it is.
    const name = `${GuidTools.gen()}.${extractFileExtWithoutDot(file.name).replace(/\W/g, "")}`;
    this.resourceNames.add(name);
    try {
      await this.docApi.saveResource(this.note.docGuid, name, file);
      // Not before: a save that is under way would store what is refused.
      this.newFiles.set(name, file);
    } catch (err) {
      this.resourceNames.delete(name);
      void showSnackbar(`image[ ${file.name} ] upload error.`);
      if (OrvSdkError.from(err).extern === Extern.TooLarge) tellOfFailure(err);
      throw err;
    }
    return RESOURCE_FOLDER + name;
  }

  /** Guards the view's changes against a closing window. The answer saves them, so call it while they can be read. */
  watch(): Disposer {
    const owner = new Owner();
    owner.own(holdUnwrittenBody(this.id));
    const listen = (type: string, listener: () => void) => {
      window.addEventListener(type, listener);
      owner.own(() => window.removeEventListener(type, listener));
    };
    listen("blur", this.saveNow);
    listen("pagehide", () => this.leave(this.view.readUnsaved()));
    return () => {
      void this.save(this.view.readUnsaved()).then((isSaved) => {
        owner.dispose();
        if (!isSaved) this.leave();
      });
    };
  }

  /** The page's views of one note take turns, so that each meets what the one before it has saved. */
  private inTurn<T>(action: () => Promise<T>): Promise<T> {
    return LockManager.run(`body-${this.note.docGuid}`, action);
  }

  private async read(): ReturnType<typeof readStoredPage> {
    const { docApi, store } = this;
    const { kbGuid, docGuid } = this.note;
    // Any device may have protected it since this view was opened.
    const note = await docApi.getDoc(docGuid, "local");
    // The view's text stays of the kind with which it was opened.
    this.note = Object.assign(note.clone(), { type: this.note.type });
    try {
      const password = note.protected ? store.getCertPassword(kbGuid) : undefined;
      this.key = note.protected ? (this.key ?? (await this.kb.certApi.createKey())) : undefined;
      if (!this.base) {
        await storeUnwrittenBody(store, note, password).catch((err: unknown) => Logger.error("saveHtml", { err }));
      }
      return await readStoredPage(this.kb, docGuid, password);
    } catch (err) {
      const { code, extern } = OrvSdkError.from(err);
      // It was changed elsewhere, and the page asks for the new one.
      if (code === Code.AuthError && extern === Extern.Encrypt) store.setCertPassword(kbGuid, null);
      throw err;
    }
  }

  /** A later call of `save`, or a loaded page, may have taken over what this one was asked for. */
  private async write(): Promise<boolean> {
    const body = this.unconfirmed;
    if (!body) return true;
    const start = Date.now();
    try {
      await this.storeBody({ ...this.withKeptResources(body), files: new Map(this.newFiles) });
      for (const name of body.resourceNames) this.newFiles.delete(name);
      this.restMs = this.note.protected ? RESTS_PER_SEALING * (Date.now() - start) : 0;
    } catch (err) {
      Logger.error("saveHtml", { err });
      // A newer body is announced that can't be read now. This one waits where a crash can't take it, and joins it later.
      if (OrvSdkError.isNetworkError(err) && this.leave(body)) return true;
      tellOfFailure(err);
      return false;
    }
    if (this.unconfirmed === body) {
      this.unconfirmed = undefined;
      forgetUnwrittenBody(this.note, this.id);
    }
    return true;
  }

  private async storeBody(body: NoteBody): Promise<void> {
    const { store, note, heir, base } = this;
    const password = store.getCertPassword((heir ?? note).kbGuid);
    try {
      const stored = await saveBody(store, heir ?? note, body, base && !heir ? [base] : [], password);
      // The view lacks what others have written, and the record's news has it loaded.
      this.base = base && stored.html !== body.html ? { ...base, html: body.html } : stored;
    } catch (err) {
      if (heir || !isFinalRefusal(err)) throw err;
      this.heir = await keepUnsentBody(store, note, body, password);
    }
  }

  private withKeptResources(body: NoteBody): NoteBody {
    for (const name of body.resourceNames) this.resourceNames.add(name);
    return { ...body, resourceNames: [...this.resourceNames] };
  }

  /** @returns Whether the body is kept. */
  private leave(body = this.unconfirmed): boolean {
    const { base, unconfirmed } = this;
    if (!body) return false;
    // A save that is under way may still succeed.
    const bases = [base, base && unconfirmed && { ...base, html: unconfirmed.html }].filter(
      (page) => page !== undefined,
    );
    return leaveUnwrittenBody(this.note, this.id, this.withKeptResources(body), bases, this.key);
  }
}
