import { uniqBy } from "es-toolkit";
import { isLiteNote } from "../../base/index.ts";
import { constants } from "../core/constants.ts";
import { Extern, OrvSdkError } from "../core/OrvSdkError.ts";
import type { Bytes } from "../core/OrvTools.ts";
import { toDataEntity, type DataEntity } from "../data/DataEntity.ts";
import { DeletedRepository } from "../deleted/DeletedRepository.ts";
import { DocParamRepository } from "../param/DocParamRepository.ts";
import { DocComponent } from "./DocComponent.ts";
import { DocCovers } from "./DocCovers.ts";
import { DocDownloader, UnstorableError } from "./DocDownloader.ts";
import { DocEncryption } from "./DocEncryption.ts";
import { type CollaborationStatus, type DocEntity, type DocParam, FIRST_TITLE_PARAM, TOP_PARAM } from "./DocEntity.ts";
import { DocRemover } from "./DocRemover.ts";
import { DocUploader } from "./DocUploader.ts";
import { DocWriter, type DocChanges, type InfoChanges, type SaveHtmlOptions } from "./DocWriter.ts";
import { OfflineDownload } from "./OfflineDownload.ts";
import { shouldDownloadData } from "./offlineRange.ts";

const MAX_REMOTE_LIST_LENGTH = 200;

/** Where a note is looked for: "default" asks the server only when the note is not stored. */
export type DocSource = "local" | "remote" | "default";

/**
 * Notes of one knowledge base. A change is stored here first; the sync worker uploads it.
 * This class reads notes and makes the small changes; the larger jobs belong to the classes that it hands on.
 */
export class DocService extends DocComponent {
  private readonly deletions = this.container.get(DeletedRepository);
  private readonly writer = this.container.get(DocWriter);
  private readonly encryption = this.container.get(DocEncryption);
  private readonly covers = this.container.get(DocCovers);
  private readonly remover = this.container.get(DocRemover);
  private readonly uploader = this.container.get(DocUploader);
  private readonly downloader = this.container.get(DocDownloader);
  private readonly offline = this.container.get(OfflineDownload);

  readonly createDoc = this.writer.createDoc.bind(this.writer);
  readonly saveCoverImage = this.covers.saveCoverImage.bind(this.covers);
  readonly deleteCoverImage = this.covers.deleteCoverImage.bind(this.covers);
  readonly deleteDoc = this.remover.deleteDoc.bind(this.remover);
  readonly deleteAllowed = this.remover.deleteAllowed.bind(this.remover);
  readonly undoDeletion = this.remover.undoDeletion.bind(this.remover);
  readonly forgetBody = this.remover.forgetBody.bind(this.remover);
  readonly deleteDocWithoutSideEffect = this.remover.deleteDocWithoutSideEffect.bind(this.remover);
  readonly uploadDocuments = this.uploader.uploadDocuments.bind(this.uploader);
  readonly uploadDocument = this.uploader.uploadDocument.bind(this.uploader);
  readonly uploadDeletedDocument = this.uploader.uploadDeletedDocument.bind(this.uploader);
  readonly saveServerDocs = this.downloader.saveServerDocs.bind(this.downloader);
  readonly downloadDocuments = this.downloader.downloadDocuments.bind(this.downloader);
  readonly downloadDocumentData = this.downloader.downloadDocumentData.bind(this.downloader);
  readonly getResource = this.downloader.getResource.bind(this.downloader);
  readonly downloadDocumentsData = this.offline.run.bind(this.offline);
  readonly shouldDownloadData = shouldDownloadData;

  // Calls that the server alone answers; nothing is stored.
  readonly getEditorToken = this.docServer.getEditorToken.bind(this.docServer);
  readonly getOwnVersion = this.docServer.getOwnVersion.bind(this.docServer);
  readonly copyCoEditDoc = this.docServer.copyCoEditDoc.bind(this.docServer);
  readonly createTemplateDoc = this.docServer.createTemplateDoc.bind(this.docServer);
  readonly getCommentCount = this.docServer.getCommentCount.bind(this.docServer);
  readonly getComments = this.docServer.getComments.bind(this.docServer);
  readonly addComment = this.docServer.addComment.bind(this.docServer);
  readonly delComment = this.docServer.delComment.bind(this.docServer);
  readonly sendMessage = this.docServer.sendMessage.bind(this.docServer);

  getLocalDoc(kbGuid: string, docGuid: string): Promise<DocEntity | undefined> {
    return this.docs.get(kbGuid, docGuid);
  }

  ensureLocalDoc(kbGuid: string, docGuid: string): Promise<DocEntity> {
    return this.docs.ensure(kbGuid, docGuid);
  }

  /** Merges the server's record into the store, and gives it as the server sent it. */
  async getRemoteDoc(kbGuid: string, docGuid: string): Promise<DocEntity> {
    const doc = await this.docServer.getDoc(kbGuid, docGuid);
    await this.saveServerDocs([doc]);
    return doc;
  }

  async getDoc(kbGuid: string, docGuid: string, mode: DocSource = "default"): Promise<DocEntity> {
    const stored = mode === "remote" ? undefined : await this.docs.get(kbGuid, docGuid);
    if (!stored && mode === "local") throw OrvSdkError.notFound("no doc");
    return stored ?? this.getRemoteDoc(kbGuid, docGuid);
  }

  /** The stored record or the server's, but not that of a note whose deletion is still to be sent. */
  async getUndeletedDoc(kbGuid: string, docGuid: string): Promise<DocEntity> {
    if (await this.deletions.get(kbGuid, docGuid)) throw OrvSdkError.notFound("no doc");
    return this.getDoc(kbGuid, docGuid);
  }

  getDocs(kbGuid: string): Promise<DocEntity[]> {
    return this.docs.query({ kbGuid });
  }

  /** The pinned notes and the `count` that were modified last, in the order in which `getDocs` has them. */
  async getLatestDocs(kbGuid: string, count: number): Promise<DocEntity[]> {
    const [latest, flags] = await Promise.all([
      this.docs.queryLatest(kbGuid, count),
      this.container.get(DocParamRepository).query({ kbGuid, name: TOP_PARAM }),
    ]);
    const flagged = await this.docs.getMany(flags.map(({ docGuid }) => [kbGuid, docGuid]));
    const pinned = flagged.flatMap((doc) => (doc?.top ? doc : []));
    return uniqBy([...pinned, ...latest], (doc) => doc.docGuid).toSorted((a, b) => (a.docGuid < b.docGuid ? -1 : 1));
  }

  countDocs(kbGuid: string): Promise<number> {
    return this.docs.count(kbGuid);
  }

  getDocsByTitle(kbGuid: string, title: string): Promise<DocEntity[]> {
    return this.docs.query({ kbGuid, title });
  }

  /** The Markdown notes that had this title first, and have another now. */
  async getDocsByFirstTitle(kbGuid: string, title: string): Promise<DocEntity[]> {
    const names = await this.container.get(DocParamRepository).query({ kbGuid, name: FIRST_TITLE_PARAM });
    const named = names.filter(({ value }) => value === title);
    const docs = await this.docs.getMany(named.map(({ docGuid }) => [kbGuid, docGuid]));
    return docs.flatMap((doc) => (doc && doc.title !== title ? doc : []));
  }

  /**
   * An empty category gives all notes.
   * @param remote Also those that the server lists first: a first sync may take minutes. `start` and `count` apply to its list only.
   */
  async getCategoryDocs(
    kbGuid: string,
    category: string,
    start: number,
    count: number,
    remote: boolean,
  ): Promise<DocEntity[]> {
    const length = Math.min(count, MAX_REMOTE_LIST_LENGTH);
    if (remote) await this.saveServerDocs(await this.docServer.getCategoryDocs(kbGuid, category, start, length));
    return this.docs.query({ kbGuid, category });
  }

  async getTagDocs(kbGuid: string, tagGuid: string, remote = false): Promise<DocEntity[]> {
    if (remote) await this.saveServerDocs(await this.docServer.getTagDocs(kbGuid, tagGuid));
    return this.docs.queryTagDocs(kbGuid, tagGuid);
  }

  /** What the server finds, as far as it isn't deleted here. The hits are stored, since a user may write in them at once. */
  async search(kbGuid: string, keyword: string): Promise<DocEntity[]> {
    const hits = await this.docServer.search(kbGuid, keyword);
    const keys = hits.map(({ docGuid }): [string, string] => [kbGuid, docGuid]);
    const known = await this.docs.getMany(keys);
    const newer = hits.filter((hit, index) => (known[index]?.version ?? -1) < hit.version);
    await this.saveServerDocs(newer).catch((err: unknown) =>
      this.logger.warn("can't store what a search found", { err }),
    );
    const [stored, deletedHere] = await Promise.all([this.docs.getMany(keys), this.deletions.getMany(keys)]);
    return hits.flatMap((hit, index) => {
      if (deletedHere[index]) return [];
      return Object.assign(stored[index] ?? hit, { highlight: hit.highlight });
    });
  }

  /**
   * The note's current page, downloaded first when need be, and not stored when the disk is full. A protected note must
   * have been unlocked.
   */
  async getHtml(kbGuid: string, docGuid: string): Promise<DataEntity> {
    return this.getStoredHtml(kbGuid, docGuid).catch((error: unknown) => toDataEntity(UnstorableError.objectOf(error)));
  }

  private async getStoredHtml(kbGuid: string, docGuid: string): Promise<DataEntity> {
    const { status, title } = await this.getDoc(kbGuid, docGuid);
    if (status === "serverDataModified") await this.downloadDocumentData(kbGuid, docGuid, true);
    let page = await this.data.getData(kbGuid, docGuid, constants.IndexHtml);
    if (!page) {
      const doc = `doc: ${docGuid}, title: ${title}, status: ${status}`;
      this.logger.warn(`cache cleared ???.kb: ${kbGuid}, name: ${this.kb.name}.${doc}`);
      await this.downloadDocumentData(kbGuid, docGuid, true);
      page = await this.data.getData(kbGuid, docGuid, constants.IndexHtml);
    }
    OrvSdkError.assert(page, "no html, logic error");
    return page;
  }

  /** The stored resources; placeholders come with empty bytes. */
  async getDocResources(kbGuid: string, docGuid: string): Promise<DataEntity[]> {
    return Promise.all((await this.data.openResources({ kbGuid, docGuid })).map(toDataEntity));
  }

  /** The stored resources, after downloading those that are only placeholders. */
  async getCompleteResources(kbGuid: string, docGuid: string): Promise<DataEntity[]> {
    await this.downloader.completeResources({ kbGuid, docGuid });
    return this.getDocResources(kbGuid, docGuid);
  }

  async getResourceNames(kbGuid: string, docGuid: string): Promise<string[]> {
    const rows = await this.data.rows.query({ kbGuid, docGuid, dataType: "resource" });
    return rows.map((row) => row.dataId);
  }

  /** True for a placeholder too. */
  async hasResource(kbGuid: string, docGuid: string, name: string): Promise<boolean> {
    return (await this.data.rows.get(kbGuid, docGuid, name))?.dataType === "resource";
  }

  async getCoverImage(kbGuid: string, docGuid: string, remote = false): Promise<DataEntity> {
    await this.getDoc(kbGuid, docGuid);
    return this.covers.getCoverImage(kbGuid, docGuid, remote);
  }

  /** The server converts the file; the new note is filed here. */
  async createNoteByWord(
    kbGuid: string,
    fileType: string,
    title: string,
    bytes: Bytes | ArrayBuffer | Blob,
    category: string,
    tags: string,
  ): Promise<DocEntity> {
    const doc = await this.docServer.createNoteByWord(kbGuid, fileType, title, bytes);
    await this.saveServerDocs([doc]);
    return this.writer.updateDocInfo(doc, { category, tags });
  }

  async updateDocInfo(kbGuid: string, docGuid: string, changes: DocChanges): Promise<DocEntity> {
    if (changes.title !== undefined) await this.keepFirstTitle(kbGuid, docGuid, changes.title);
    return this.writer.updateDocInfo({ kbGuid, docGuid }, changes);
  }

  private async keepFirstTitle(kbGuid: string, docGuid: string, newTitle: string): Promise<void> {
    const { type, title, params } = await this.docs.ensure(kbGuid, docGuid);
    if (!isLiteNote(type) || title === newTitle || params[FIRST_TITLE_PARAM]) return;
    const param = { kbGuid, docGuid, name: FIRST_TITLE_PARAM, value: title };
    await this.container.get("doc.param.service").saveDocParams(param);
  }

  /** Changes fields of those notes that are stored, all in one step. */
  updateDocInfos(kbGuid: string, docGuids: string[], changesOf: (doc: DocEntity) => InfoChanges): Promise<DocEntity[]> {
    return this.writer.updateDocInfos(kbGuid, docGuids, changesOf);
  }

  saveHtml(
    kbGuid: string,
    docGuid: string,
    html: string,
    resourceNames: string[],
    options: SaveHtmlOptions = {},
  ): Promise<DocEntity> {
    return this.writer.saveHtml({ kbGuid, docGuid }, html, resourceNames, options);
  }

  saveResource(kbGuid: string, docGuid: string, name: string, file: Blob): Promise<void> {
    return this.writer.saveResource({ kbGuid, docGuid }, name, file);
  }

  /** The abstract is local, so the note's change state stays. */
  updateAbstract(kbGuid: string, docGuid: string, text?: string): Promise<DocEntity> {
    return this.docs.modify({ kbGuid, docGuid }, (doc) => doc.updateAbstract(text));
  }

  /**
   * The step from unconfirmed edits back to "normal" is what makes a co-edited note's record go up.
   * @param edited When the edits were made. A later date stays, as of others, but none that is still to come.
   */
  async updateCollaborationDocStatus(
    kbGuid: string,
    docGuid: string,
    status: CollaborationStatus,
    edited = Date.now(),
  ): Promise<{ coChanged: boolean; docChanged: boolean }> {
    let coChanged = false;
    await this.docs.modify({ kbGuid, docGuid }, (doc) => {
      if (!doc.isCollaboration) throw OrvSdkError.forbid("not collaboration");
      coChanged = doc.collaborationStatus !== status;
      doc.collaborationStatus = status;
      if (status === "localDataModified") doc.dataModified = Math.max(edited, Math.min(doc.dataModified, Date.now()));
      // The server would refuse the record of a note in which the user may no longer write.
      else if (coChanged && doc.canEdit(this.kb, this.account)) doc.dataChanged(true);
    });
    return { coChanged, docChanged: coChanged && status === "normal" };
  }

  /** Makes the offline download refresh every co-edited note. */
  setCollaborationServerModified(kbGuid: string): Promise<void> {
    return this.docs.transaction(async () => {
      const docs = (await this.docs.query({ kbGuid, status: "normal" })).filter((doc) => doc.isCollaboration);
      for (const doc of docs) doc.setStatus("serverDataModified");
      await this.docs.putDirect(docs);
    });
  }

  switchTop(kbGuid: string, docGuid: string): Promise<void> {
    return this.switchParam(kbGuid, docGuid, "top", (doc) => doc.switchTop());
  }

  switchAcceptApplication(kbGuid: string, docGuid: string): Promise<void> {
    return this.switchParam(kbGuid, docGuid, "accept application", (doc) => doc.switchAcceptApplication());
  }

  /** Goes to the server at once, and changes nothing here unless the server has accepted it. */
  async switchPublic(kbGuid: string, docGuid: string): Promise<void> {
    const doc = await this.docs.get(kbGuid, docGuid);
    OrvSdkError.assert(doc, "switch public: no local doc");
    if (!doc.public && !this.account.verified)
      throw OrvSdkError.forbid("mobile not verified", Extern.AccountNotVerified);
    await this.container.get("doc.param.service").saveDocParams({ kbGuid, docGuid, ...doc.switchPublic() }, true);
  }

  encryptDoc(kbGuid: string, docGuid: string, password: string): Promise<DocEntity> {
    return this.encryption.encryptDoc({ kbGuid, docGuid }, password);
  }

  /** @returns False when the note was unlocked already. */
  decryptDoc(kbGuid: string, docGuid: string, password: string): Promise<boolean> {
    return this.encryption.decryptDoc({ kbGuid, docGuid }, password);
  }

  clearEncryptedDocCache(kbGuid: string, docGuid: string): Promise<void> {
    return this.encryption.clearEncryptedDocCache({ kbGuid, docGuid });
  }

  /** How much of what belongs on the device is there, in whole percent. */
  async getDownloadDataProgress(kbGuid: string, syncSetting: string): Promise<number> {
    const { downloadedLength: done, shouldDownloadLength: all } = await this.getDownloadDataQuantity(
      kbGuid,
      syncSetting,
    );
    return done === all ? 100 : Math.floor((done * 100) / all);
  }

  async getDownloadDataQuantity(
    kbGuid: string,
    syncSetting: string,
  ): Promise<{ downloadedLength: number; shouldDownloadLength: number; kbGuid: string }> {
    const { downloadedDocs, shouldDownloadDocs } = await this.offline.select(kbGuid, syncSetting);
    return { downloadedLength: downloadedDocs.length, shouldDownloadLength: shouldDownloadDocs.length, kbGuid };
  }

  private switchParam(
    kbGuid: string,
    docGuid: string,
    what: string,
    flip: (doc: DocEntity) => DocParam,
  ): Promise<void> {
    const action = async () => {
      const doc = await this.docs.get(kbGuid, docGuid);
      OrvSdkError.assert(doc, `switch ${what}: no local doc`);
      await this.container.get("doc.param.service").saveDocParams({ kbGuid, docGuid, ...flip(doc) });
    };
    return this.container.get("common.repository").executeInTransaction("rw", action, "docs", "docParams");
  }
}
