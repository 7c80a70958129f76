import { constants } from "../core/constants.ts";
import { Action } from "../core/EventMessageEntity.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { OrvTools, type Bytes } from "../core/OrvTools.ts";
import { RendererMessageClient } from "../core/RendererMessageClient.ts";
import { MessageType } from "../message/MessageType.ts";
import type { TemplateEntity } from "../template/TemplateEntity.ts";
import type { CollaborationStatus, DocEntity, NewDocFields } from "./DocEntity.ts";
import type { EditorToken, NoteComment } from "./DocServer.ts";
import type { DocSource } from "./DocService.ts";
import { TEXT_IS_LOCKED } from "./DocUploader.ts";
import type { CreateDocParams, DocChanges, InfoChanges, SaveHtmlOptions } from "./DocWriter.ts";
import { type StrandedNote, StrandedNotes } from "./StrandedNotes.ts";
import { KbScopedApi } from "../core/KbScopedApi.ts";

const LOG_CLASS = { class: "DocApi" };

/** The notes of one knowledge base, for pages. After a change it tells the page's lists and asks for a sync. */
export class DocApi extends KbScopedApi {
  readonly validMessageTypes: number[] = [MessageType.AT, MessageType.AT_IN_COMMENT];

  private readonly docs = this.container.get("doc.service");
  private readonly stranded = this.container.get(StrandedNotes);
  private readonly logger = this.container.get("common.logger");

  /** Tells this page's listeners to read the note list again. */
  refreshDocList(docGuid?: string, delay?: number, kbGuid = this.kbGuid): Promise<void> {
    return this.messageClient.send2renderer(Action.Kb.RefreshDocList, kbGuid, { kbGuid, docGuid, delay });
  }

  /** Returns at once. A request that gets lost is made up for by the periodic sync. */
  startSyncKb(docGuid?: string, delay?: number): void {
    this.messageClient.request(Action.Worker.StartSyncKb, { kbGuid: this.kbGuid, docGuid, delay });
  }

  getDoc(docGuid: string, mode?: DocSource): Promise<DocEntity> {
    return this.docs.getDoc(this.kbGuid, docGuid, mode);
  }

  /**
   * For a note on show. That it isn't stored here needn't mean that it is gone.
   * @throws OrvSdkError NotFound when it was deleted here, and the server's NotExistError when it was elsewhere.
   */
  getUndeletedDoc(docGuid: string): Promise<DocEntity> {
    return this.docs.getUndeletedDoc(this.kbGuid, docGuid);
  }

  /** "/" gives all notes. Before the first sync has ended these are the notes that have arrived, and the 200 that the server lists first. */
  async getCategoryDocs(location = "", start = 0, count = 10_000): Promise<DocEntity[]> {
    const category = location === constants.rootFolderLocation ? "" : location;
    return this.docs.getCategoryDocs(this.kbGuid, category, start, count, this.neverSynced);
  }

  /** The pinned notes and the `count` that were modified last, without reading the others. None before the first sync. */
  async getLatestDocs(count: number): Promise<DocEntity[]> {
    return this.neverSynced ? [] : this.docs.getLatestDocs(this.kbGuid, count);
  }

  async getTagDocs(tagGuid: string): Promise<DocEntity[]> {
    return this.docs.getTagDocs(this.kbGuid, tagGuid, this.neverSynced);
  }

  async getDocTitles(): Promise<Set<string>> {
    return new Set((await this.docs.getDocs(this.kbGuid)).map((doc) => doc.title));
  }

  /** How many note bodies the offline setting asks for, and how many of them are here. */
  getDownloadDataQuantity(syncSetting: string): Promise<{ downloadedLength: number; shouldDownloadLength: number }> {
    return this.docs.getDownloadDataQuantity(this.kbGuid, syncSetting);
  }

  getDocByTitle(title: string): Promise<DocEntity[]> {
    return this.docs.getDocsByTitle(this.kbGuid, title);
  }

  getDocByFirstTitle(title: string): Promise<DocEntity[]> {
    return this.docs.getDocsByFirstTitle(this.kbGuid, title);
  }

  async search(keyword: string): Promise<DocEntity[]> {
    this.debug(`search docs: ${keyword}`);
    OrvSdkError.checkParam(keyword, "no keyword");
    return this.docs.search(this.kbGuid, keyword);
  }

  async getHtml(docGuid: string): Promise<string> {
    return OrvTools.arrayBufferToString((await this.docs.getHtml(this.kbGuid, docGuid)).data);
  }

  /** The names of the note's resources. */
  getResources(docGuid: string): Promise<string[]> {
    this.debug(`get doc resource: ${docGuid}`);
    return this.docs.getResourceNames(this.kbGuid, docGuid);
  }

  /** The resources with their bytes, which are downloaded first where they are missing. */
  async getAllResources(docGuid: string): Promise<{ name: string; buffer: Bytes }[]> {
    const resources = await this.docs.getCompleteResources(this.kbGuid, docGuid);
    return resources.map(({ dataId, data }) => ({ name: dataId, buffer: data }));
  }

  /** One of them, downloaded first if it is missing. */
  async getResource(docGuid: string, name: string): Promise<{ name: string; buffer: Bytes }> {
    const { data } = await this.docs.getResource(this.kbGuid, docGuid, name);
    return { name, buffer: data };
  }

  /** @param kbGuid That of a common template, which this knowledge base's server holds too. */
  getEditorToken(docGuid: string, kbGuid = this.kbGuid): Promise<EditorToken> {
    this.debug(`get editor token: ${docGuid}`);
    return this.docs.getEditorToken(kbGuid, docGuid);
  }

  /** Up to which version of the document nobody but the user has written in it; 0 when somebody else has, or may. */
  getOwnVersion(docGuid: string): Promise<number> {
    return this.docs.getOwnVersion(this.kbGuid, docGuid);
  }

  async createDoc(params: CreateDocParams): Promise<DocEntity> {
    return this.created("create doc", await this.docs.createDoc(params));
  }

  /** The note is encrypted before it is first stored, so its text is never uploaded in the clear. */
  async createProtectedDoc(params: CreateDocParams, password: string): Promise<DocEntity> {
    await this.container.get("cert.service").getAndCheck(password, this.kb.bizGuid);
    return this.created("create doc", await this.docs.createDoc(params, password));
  }

  async createNoteByWord(
    kbGuid: string,
    fileType: string,
    title: string,
    bytes: Bytes | ArrayBuffer | Blob,
    category: string,
    tags: string,
  ): Promise<DocEntity> {
    return this.created(
      "create word doc",
      await this.docs.createNoteByWord(kbGuid, fileType, title, bytes, category, tags),
    );
  }

  /** Has the server fill a new note from a template. Without a title the note takes the template's. */
  async createTemplateDoc(kbGuid: string, template: TemplateEntity, doc: DocEntity, title?: string): Promise<void> {
    await this.docs.createTemplateDoc(kbGuid, template, doc, title);
    await this.updateDocInfo(doc.docGuid, { title: title ?? template.title });
  }

  async copyCoEditDoc(
    kbGuid: string,
    sourceDocGuid: string,
    title: string,
    category: string,
    tags: string,
    markers: string,
  ): Promise<DocEntity> {
    const docGuid = await this.docs.copyCoEditDoc(kbGuid, sourceDocGuid, title, category, tags, markers);
    const doc = await this.docs.getDoc(kbGuid, docGuid);
    await this.changed(docGuid);
    return doc;
  }

  /** @param notify False only stores the change; the caller refreshes and asks for the sync later. */
  async updateDocInfo(docGuid: string, changes: DocChanges, notify = true): Promise<DocEntity> {
    this.debug(`update doc: ${docGuid}`);
    const doc = await this.docs.updateDocInfo(this.kbGuid, docGuid, changes);
    if (notify) await this.changed(docGuid);
    return doc;
  }

  /**
   * The same for any number of notes: all changes are stored in one step, with one notice and one sync request.
   * @returns The changed notes. One that is gone by now doesn't hold up the others.
   */
  async updateDocInfos(docGuids: string[], changesOf: (doc: DocEntity) => InfoChanges): Promise<DocEntity[]> {
    this.debug(`update ${docGuids.length} docs`);
    const docs = await this.docs.updateDocInfos(this.kbGuid, docGuids, changesOf);
    await this.changedAll(docs);
    return docs;
  }

  /**
   * @param resourceNames The resources that the page uses. All others are deleted.
   * @throws OrvSdkError Conflict when another body is stored than the one that `basedOn` names.
   */
  async saveHtml(
    docGuid: string,
    html: string,
    abstractText: string,
    resourceNames: string[],
    options: Omit<SaveHtmlOptions, "plainText"> = {},
  ): Promise<DocEntity> {
    this.debug(`update doc data: ${docGuid}`);
    const all = { ...options, plainText: abstractText };
    const doc = await this.docs.saveHtml(this.kbGuid, docGuid, html, resourceNames, all);
    await this.changed(docGuid);
    return doc;
  }

  saveResource(docGuid: string, name: string, file: Blob): Promise<void> {
    this.debug(`save doc: ${docGuid} resource: ${name}`);
    return this.docs.saveResource(this.kbGuid, docGuid, name, file);
  }

  async updateAbstract(docGuid: string, text: string): Promise<DocEntity> {
    const doc = await this.docs.updateAbstract(this.kbGuid, docGuid, text);
    await this.refreshDocList(docGuid);
    return doc;
  }

  async updateCollaborationDocStatus(docGuid: string, status: CollaborationStatus, edited?: number): Promise<void> {
    const { coChanged, docChanged } = await this.docs.updateCollaborationDocStatus(
      this.kbGuid,
      docGuid,
      status,
      edited,
    );
    if (coChanged) await this.refreshDocList(docGuid);
    if (docChanged) this.startSyncKb(docGuid);
  }

  /**
   * Deletes all in one step. One that can't be deleted doesn't hold up the others, and the lists learn of these before its
   * failure is thrown.
   */
  async deleteDoc(...docs: Pick<DocEntity, "kbGuid" | "docGuid">[]): Promise<void> {
    const { deleted, refusal } = await this.docs.deleteAllowed(docs);
    const notices = await Promise.allSettled(
      deleted.map(({ kbGuid, docGuid }) =>
        this.messageClient.send2worker(Action.Worker.DeleteDoc, this.userGuid, { kbGuid, docGuid }),
      ),
    );
    if (deleted.length > 0) await this.changed();
    if (refusal) throw refusal;
    const failure = notices.find((notice) => notice.status === "rejected");
    if (failure) throw failure.reason;
  }

  async uploadCoverImage(docGuid: string, file: Blob): Promise<void> {
    await this.docs.saveCoverImage(this.kbGuid, docGuid, file);
    await this.changed(docGuid);
  }

  /** @returns The notes without their covers. */
  async deleteCoverImage(...docGuids: string[]): Promise<DocEntity[]> {
    const docs = await this.docs.deleteCoverImage(this.kbGuid, ...docGuids);
    await this.changedAll(docs);
    return docs;
  }

  async switchTop(docGuid: string): Promise<void> {
    await this.docs.switchTop(this.kbGuid, docGuid);
    await this.changed(docGuid);
  }

  async switchPublic(docGuid: string): Promise<void> {
    await this.docs.switchPublic(this.kbGuid, docGuid);
    await this.refreshDocList(docGuid);
  }

  async switchAcceptApplication(docGuid: string): Promise<void> {
    await this.docs.switchAcceptApplication(this.kbGuid, docGuid);
    await this.changed(docGuid);
  }

  /** Unlocks a protected note. @returns False when it was unlocked already. */
  async decryptDoc(docGuid: string, password: string): Promise<boolean> {
    const before = await this.docs.getLocalDoc(this.kbGuid, docGuid);
    const wasLocked = await this.docs.decryptDoc(this.kbGuid, docGuid, password);
    const doc = await this.docs.getLocalDoc(this.kbGuid, docGuid);
    // A text that has waited for the password can go up now.
    if (doc?.dataMd5 !== before?.dataMd5) await this.changed(docGuid);
    return wasLocked;
  }

  /** Locks a protected note again: only its encrypted package stays on the device. That takes no password. */
  encryptDoc(docGuid: string, _password?: string): Promise<void> {
    return this.docs.clearEncryptedDocCache(this.kbGuid, docGuid);
  }

  /** Of words that a closed window has left. Tells this page's listeners what a sync tells them of other locked texts. */
  async reportLockedText(docGuid: string): Promise<void> {
    const { title } = await this.getDoc(docGuid, "local");
    const message = { err: TEXT_IS_LOCKED.result(), kbGuid: this.kbGuid, docGuid, title };
    const user = this.userContainer.get(RendererMessageClient);
    await user.send2renderer(Action.User.SyncError, this.userGuid, message);
  }

  /** Of all knowledge bases, not only this one. */
  findStrandedNotes(): Promise<StrandedNote[]> {
    return this.stranded.find();
  }

  async adoptStrandedNote(
    from: StrandedNote,
    fields: NewDocFields,
    emptyPage: string,
    password?: string,
  ): Promise<DocEntity> {
    const heir = await this.stranded.adopt(from, fields, emptyPage, password);
    await this.refreshDocList(undefined, undefined, from.kbGuid);
    return this.created("adopt stranded note", heir);
  }

  async releaseStrandedNote(from: StrandedNote, heir?: DocEntity): Promise<void> {
    await this.stranded.release(from, heir);
    await this.refreshDocList(undefined, undefined, from.kbGuid);
  }

  getCommentCount(docGuid: string): Promise<number> {
    return this.docs.getCommentCount(this.kbGuid, docGuid);
  }

  getComments(docGuid: string): Promise<NoteComment[]> {
    return this.docs.getComments(this.kbGuid, docGuid);
  }

  addComment(kbGuid: string, docGuid: string, body: string, parentSN?: number | null): Promise<void> {
    return this.docs.addComment(kbGuid, docGuid, body, parentSN);
  }

  delComment(kbGuid: string, docGuid: string, sn: number): Promise<void> {
    return this.docs.delComment(kbGuid, docGuid, sn);
  }

  /** Tells users that they were mentioned in the note or in one of its comments. */
  async sendMessage(docGuid: string, messageType: number, receiverIds: string[]): Promise<unknown> {
    const valid = this.validMessageTypes;
    OrvSdkError.checkParam(valid.includes(messageType), `invalid message type, support ${valid.join(",")}`);
    return this.docs.sendMessage(this.kbGuid, docGuid, messageType, receiverIds);
  }

  getDocShareUrl(docGuid: string): string {
    const { endpoint, serverUrl } = this.account;
    return `${typeof endpoint["www"] === "string" ? endpoint["www"] : serverUrl}/share-plus/note/${this.kbGuid}/${docGuid}`;
  }

  private async created(what: string, doc: DocEntity): Promise<DocEntity> {
    this.debug(`${what}: ${doc.docGuid} ${doc.title}`);
    await this.changed();
    return doc;
  }

  /** With one notice and one sync, whatever their number. */
  private async changedAll([first, ...others]: DocEntity[]): Promise<void> {
    if (first) await this.changed(others.length > 0 ? undefined : first.docGuid);
  }

  private async changed(docGuid?: string): Promise<void> {
    await this.refreshDocList(docGuid);
    this.startSyncKb(docGuid);
  }

  private debug(message: string): void {
    this.logger.debug(message, LOG_CLASS);
  }
}
