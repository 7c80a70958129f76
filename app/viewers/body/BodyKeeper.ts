import { type Disposer, extractFileExtWithoutDot, Logger } from "../../../base/index.ts";
import {
  Code,
  type DocApi,
  type DocEntity,
  Extern,
  GuidTools,
  type KbServices,
  OrvSdkError,
  type WrappedKey,
} from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { showSnackbar } from "../../uikit/notices/bus.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { isFinalRefusal, keepUnsentBody } from "../unsent/keepUnsentBody.ts";
import { findUsedResources } from "./findUsedResources.ts";
import { unlockAgain } from "./unlockedNotes.ts";
import { forgetUnwrittenBody, leaveUnwrittenBody, type NoteBody, storeUnwrittenBody } from "./unwrittenBodies.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";

export const RESOURCE_FOLDER = "index_files/";

/** The latest save of each note, which the next view of that note waits for. */
const runningSaves = new Map<string, Promise<unknown>>();

/**
 * Loads and saves the body of a note that is not collaborative, for the life of one view. Such a body is stored whole
 * and the last save wins, so this class sees to it that the last keys are saved and that an old text never is.
 */
export class BodyKeeper {
  private readonly kb: KbServices;
  /** The page as it was last loaded or saved. */
  private html: string | undefined;
  /** The last try to read the stored page has failed, so that it may be newer than the view's. */
  private isBehind = false;
  /** Handed to `save` and not known to be stored. */
  private unconfirmed: NoteBody | undefined;
  /** A save deletes the resources that it doesn't name, but undo may bring back any picture of this view. */
  private readonly resourceNames = new Set<string>();
  /** Has taken what was typed since the note itself refused it. */
  private heir: Promise<DocEntity> | undefined;
  /** For what a closing window leaves of a protected note. */
  private key: WrappedKey | undefined;

  /** @param readUnsaved The view's content, if it has changes that it has not handed to `save`. */
  constructor(
    private readonly store: AppStore,
    /** As it was last read. */
    private note: DocEntity,
    private readonly readUnsaved: () => NoteBody | undefined,
  ) {
    this.kb = getNoteKbServices(store, note);
  }

  get docApi(): DocApi {
    return this.kb.docApi;
  }

  /** The stored page; nothing when the view shows that already, or has changes that are going to replace it. */
  async loadIfChanged(): Promise<string | undefined> {
    await runningSaves.get(this.note.docGuid);
    const shown = this.html;
    const { html, names } = await this.read();
    if (html === shown || this.html !== shown || this.unconfirmed || this.readUnsaved()) return undefined;
    this.html = html;
    for (const name of findUsedResources(html, names)) this.resourceNames.add(name);
    return html;
  }

  /** Without a body it repeats a save that has failed. @returns False when storing fails; the user has been told. */
  save(body = this.unconfirmed): Promise<boolean> {
    if (!body) return Promise.resolve(true);
    const { docGuid } = this.note;
    const saving = this.write(body).finally(() => runningSaves.get(docGuid) === saving && runningSaves.delete(docGuid));
    runningSaves.set(docGuid, saving);
    return saving;
  }

  /** @returns The path by which the page refers to the file. */
  async saveResource(file: File): Promise<string> {
    // The name goes into addresses and Markdown as it is.
    const name = `${GuidTools.gen()}.${extractFileExtWithoutDot(file.name).replace(/\W/g, "")}`;
    this.resourceNames.add(name);
    try {
      await this.docApi.saveResource(this.note.docGuid, name, file);
    } catch (err) {
      this.resourceNames.delete(name);
      void showSnackbar(`image[ ${file.name} ] upload error.`);
      throw err;
    }
    return RESOURCE_FOLDER + name;
  }

  /** Guards the view's changes against a closing window. The answer saves them, so call it while they can be read. */
  watch(): Disposer {
    const leave = () => this.leave(this.readUnsaved() ?? this.unconfirmed);
    window.addEventListener("pagehide", leave);
    return () => {
      void this.save(this.readUnsaved()).then((isSaved) => {
        window.removeEventListener("pagehide", leave);
        if (!isSaved) this.leave(this.unconfirmed);
      });
    };
  }

  private async read(): Promise<{ html: string; names: string[] }> {
    const { docApi, store } = this;
    const { kbGuid, docGuid } = this.note;
    // Any device may have protected it since this view was opened.
    const note = await docApi.getDoc(docGuid, "local");
    this.note = note;
    try {
      const password = note.protected ? store.getCertPassword(kbGuid) : undefined;
      this.key = note.protected ? (this.key ?? (await this.kb.certApi.createKey())) : undefined;
      // A sync that brings a newer body leaves only its package.
      if (password) await unlockAgain(docApi, note, password);
      if (this.html === undefined) {
        await storeUnwrittenBody(store, note, password).catch((err: unknown) => Logger.error("saveHtml", { err }));
      }
      const html = await docApi.getHtml(docGuid).catch(async (err: unknown) => {
        if (!password) throw err;
        // Such a sync may have ended just now.
        await unlockAgain(docApi, note, password);
        return docApi.getHtml(docGuid);
      });
      const names = await docApi.getResources(docGuid);
      this.isBehind = false;
      return { html, names };
    } catch (err) {
      this.isBehind = true;
      const { code, extern } = OrvSdkError.from(err);
      // It was changed elsewhere, and the page asks for the new one.
      if (code === Code.AuthError && extern === Extern.Encrypt) store.setCertPassword(kbGuid, null);
      throw err;
    }
  }

  private async write(body: NoteBody): Promise<boolean> {
    this.unconfirmed = body;
    try {
      if (this.isBehind) await this.read();
      this.html = body.html;
      await this.storeBody(this.withKeptResources(body));
    } catch (err) {
      Logger.error("saveHtml", { err });
      void toast.error(formatText("error.failedToSaveNote", { message: describeFailure(err) }));
      return false;
    }
    if (this.unconfirmed === body) {
      this.unconfirmed = undefined;
      forgetUnwrittenBody(this.note);
    }
    return true;
  }

  private async storeBody(body: NoteBody): Promise<void> {
    const { store, note } = this;
    const heir = await this.heir;
    const { kbGuid, docGuid } = heir ?? note;
    const { html, text, resourceNames } = body;
    const password = store.getCertPassword(kbGuid);
    try {
      const { docApi } = heir ? getNoteKbServices(store, heir) : this;
      await docApi.saveHtml(docGuid, html, text, resourceNames, { password });
    } catch (err) {
      if (heir || !isFinalRefusal(err)) throw err;
      // Another save may have found it out meanwhile.
      if (this.heir) return this.storeBody(body);
      this.heir = keepUnsentBody(store, note, body, password);
      await this.heir.catch((failure: unknown) => {
        this.heir = undefined;
        throw failure;
      });
    }
  }

  private withKeptResources(body: NoteBody): NoteBody {
    for (const name of body.resourceNames) this.resourceNames.add(name);
    return { ...body, resourceNames: [...this.resourceNames] };
  }

  private leave(body: NoteBody | undefined): void {
    if (body) leaveUnwrittenBody(this.note, this.withKeptResources(body), this.key);
  }
}
