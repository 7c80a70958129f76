import { type Disposer, extractFileExtWithoutDot, Logger, toErrorMessage } from "../../../base/index.ts";
import { type DocApi, type DocEntity, GuidTools } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { formatText } from "../../texts/intl.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { showSnackbar } from "../../uikit/notices/bus.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { isFinalRefusal, keepUnsentBody } from "../unsent/keepUnsentBody.ts";
import { findUsedResources } from "./findUsedResources.ts";
import { unlockAgain } from "./unlockedNotes.ts";
import {
  type BodyKey,
  deriveBodyKey,
  forgetUnwrittenBody,
  leaveUnwrittenBody,
  type NoteBody,
  storeUnwrittenBody,
} from "./unwrittenBodies.ts";

export const RESOURCE_FOLDER = "index_files/";

/** The latest save of each note, which the next view of that note waits for. */
const runningSaves = new Map<string, Promise<unknown>>();

/**
 * Loads and saves the body of a note that is not collaborative, for the life of one view. Such a body is stored whole
 * and the last save wins, so this class sees to it that the last keys are saved and that an old text never is.
 */
export class BodyKeeper {
  readonly docApi: DocApi;
  /** The page as it was last loaded or saved. */
  private html: string | undefined;
  /** Handed to `save` and not known to be stored. */
  private unconfirmed: NoteBody | undefined;
  /** A save deletes the resources that it doesn't name, but undo may bring back any picture of this view. */
  private readonly resourceNames = new Set<string>();
  private readonly password: string | undefined;
  /** Has taken what was typed since the note itself refused it. */
  private heir: Promise<DocEntity> | undefined;
  private key: BodyKey | undefined;

  /** @param readUnsaved The view's content, if it has changes that it has not handed to `save`. */
  constructor(
    private readonly store: AppStore,
    private readonly note: DocEntity,
    private readonly readUnsaved: () => NoteBody | undefined,
  ) {
    this.docApi = getNoteKbServices(store, note).docApi;
    this.password = store.getCertPassword(note.kbGuid);
  }

  /** The stored page; nothing when the view shows that already, or has changes that are going to replace it. */
  async loadIfChanged(): Promise<string | undefined> {
    const { docApi, note, password } = this;
    await runningSaves.get(note.docGuid);
    const shown = this.html;
    // A sync that brings a newer body leaves only its package.
    if (note.protected && password) await unlockAgain(docApi, note, password);
    if (shown === undefined) {
      await storeUnwrittenBody(this.store, note, password).catch((err: unknown) => Logger.error("saveHtml", { err }));
    }
    const html = await docApi.getHtml(note.docGuid).catch(async (err: unknown) => {
      if (!note.protected || !password) throw err;
      // Such a sync may have ended just now.
      await unlockAgain(docApi, note, password);
      return docApi.getHtml(note.docGuid);
    });
    if (html === shown) return undefined;
    const names = await docApi.getResources(note.docGuid);
    if (this.html !== shown || this.unconfirmed || this.readUnsaved()) return undefined;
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
    const { note, password } = this;
    if (note.protected && password) {
      logFailure(
        deriveBodyKey(password).then((key) => (this.key = key)),
        "Failed to prepare the key for unsaved changes",
      );
    }
    const leave = () => this.leave(this.readUnsaved() ?? this.unconfirmed);
    window.addEventListener("pagehide", leave);
    return () => {
      void this.save(this.readUnsaved()).then((isSaved) => {
        window.removeEventListener("pagehide", leave);
        if (!isSaved) this.leave(this.unconfirmed);
      });
    };
  }

  private async write(body: NoteBody): Promise<boolean> {
    this.unconfirmed = body;
    this.html = body.html;
    try {
      await this.storeBody(this.withKeptResources(body));
    } catch (err) {
      Logger.error("saveHtml", { err });
      void toast.error(formatText("error.failedToSaveNote", { message: toErrorMessage(err) }));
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
    const password = store.getCertPassword(kbGuid) ?? this.password;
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
    if (body && (this.key || !this.note.protected))
      leaveUnwrittenBody(this.note, this.withKeptResources(body), this.key);
  }
}
