import { constants } from "../core/constants.ts";
import { Code, OrvSdkError, ServerCode, ServerExtern } from "../core/OrvSdkError.ts";
import { contentHash } from "../data/contentHash.ts";
import type { DataRow } from "../data/DataEntity.ts";
import type { StoredData } from "../data/DataRepository.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
import { haveSameMarks } from "./changeState.ts";
import { DocComponent } from "./DocComponent.ts";
import { DocCovers } from "./DocCovers.ts";
import { DocEncryption, isReadable } from "./DocEncryption.ts";
import { type DocEntity, INFO_FIELDS } from "./DocEntity.ts";
import type { ResourceInfo } from "./DocServer.ts";
import { RefusedUploads } from "./RefusedUploads.ts";
import type { AnnounceNote, SendNotice, SyncEditorDoc } from "./syncCallbacks.ts";
import { uploadEach } from "./uploadEach.ts";

const CONCURRENT_UPLOADS = 8;
/** The first try, and two more after the server has asked for a body. */
const MAX_TRIES = 3;

/** A record and the body that belongs to it, read at one moment. */
interface Outgoing {
  doc: DocEntity;
  body?: StoredData;
  resources: StoredData[];
}

function externOf(error: unknown): string {
  return error instanceof OrvSdkError ? error.extern : "";
}

/** Sends the notes that were changed here. A note stays marked as changed until the server has all of it. */
export class DocUploader extends DocComponent {
  private readonly refusals = this.container.get(RefusedUploads);

  /** @returns Whether any note was waiting. */
  async uploadDocuments(
    kbGuid: string,
    send: SendNotice,
    announceNote: AnnounceNote,
    syncEditorDoc: SyncEditorDoc,
  ): Promise<boolean> {
    const docs = [
      ...(await this.docs.query({ kbGuid, status: "localInfoModified" })),
      ...(await this.docs.query({ kbGuid, status: "localDataModified" })),
    ];
    for (const doc of docs) if (!doc.isCollaboration) await announceNote(kbGuid, doc.docGuid, doc.title, doc.version);
    // A note that was saved between the two queries is in both.
    const unique = [...new Map(docs.map((doc) => [doc.docGuid, doc])).values()];
    await uploadEach(unique, CONCURRENT_UPLOADS, (doc) => this.uploadDocument(doc, send, syncEditorDoc));
    await this.container.get(DocCovers).uploadCovers(kbGuid, send);
    return docs.length > 0;
  }

  /** Sends what the server lacks of a note that was deleted here, so that the trash will hold it. */
  async uploadDeletedDocument(doc: DocEntity, send: SendNotice, syncEditorDoc: SyncEditorDoc): Promise<void> {
    if (doc.localModified) await this.uploadDocument(doc, send, syncEditorDoc, true);
    // The editor stores edits apart from the record, and a new note's document has gone up with it.
    if (doc.collaborationStatus === "localDataModified" && doc.version > 0)
      await syncEditorDoc(this.kb.kbServer, doc.kbGuid, doc.docGuid, true);
  }

  /** A refusal that concerns only this note is reported through `send`; other failures are thrown. */
  async uploadDocument(
    doc: DocEntity,
    send: SendNotice,
    syncEditorDoc: SyncEditorDoc,
    isDeleted = false,
  ): Promise<void> {
    let bodyWanted = false;
    let wasEncrypted = false;
    for (let tries = 1; ; tries++) {
      try {
        if (wasEncrypted) await this.protectUnsent(doc);
        return await this.uploadOnce(doc, bodyWanted, isDeleted);
      } catch (error) {
        const extern = externOf(error);
        const lacksBody = extern === ServerExtern.UploadNoteData || extern === ServerExtern.OssHasNoNoteData;
        const lacksEditorDoc = extern === ServerExtern.UploadEditorData;
        if (tries < MAX_TRIES) {
          bodyWanted ||= lacksBody;
          if (lacksBody) continue;
          wasEncrypted = extern === ServerExtern.NoteProtected;
          if (wasEncrypted) continue;
          const mayRelay = lacksEditorDoc && doc.isCollaboration;
          if (mayRelay && (await syncEditorDoc(this.kb.kbServer, doc.kbGuid, doc.docGuid, true))) continue;
        }
        const reason = lacksBody
          ? "server lacks the note data"
          : lacksEditorDoc
            ? "upload editor doc failed"
            : undefined;
        return this.refusals.skip(
          error,
          { kind: "document", note: doc, guid: doc.docGuid, title: doc.title, reason },
          send,
        );
      }
    }
  }

  private async uploadOnce(queued: DocEntity, bodyWanted: boolean, isDeleted: boolean): Promise<void> {
    const outgoing = await withNoteLock(queued.docGuid, () => this.readOutgoing(queued, bodyWanted, isDeleted));
    if (!outgoing) return;
    const { doc, body, resources } = outgoing;
    if (!body) await this.docServer.uploadDocInfo(doc.kbGuid, doc);
    else if (doc.protected) await this.sendPackage(doc, body);
    else await this.sendPage(doc, body, resources);
    await this.markUploaded(doc);
  }

  /** Reads the note anew: while it waited for its turn it may have been changed, encrypted or deleted. */
  private async readOutgoing(
    queued: DocEntity,
    bodyWanted: boolean,
    isDeleted: boolean,
  ): Promise<Outgoing | undefined> {
    const doc = isDeleted ? queued.clone() : await this.docs.get(queued.kbGuid, queued.docGuid);
    if (!doc?.localModified) return undefined;
    if (doc.isCollaboration) doc.status = "localInfoModified";
    else if (bodyWanted) doc.status = "localDataModified";
    if (doc.status === "localInfoModified") return { doc, resources: [] };
    const body = await this.data.ensure(doc, this.bodyId(doc));
    return { doc, body, resources: doc.protected ? [] : await this.listResources(doc) };
  }

  /**
   * Another device has encrypted the note since this page was written. Packing it needs no password, and leaves the note
   * locked.
   * @param queued Changed too: of a deleted note it is the only record.
   */
  private protectUnsent(queued: DocEntity): Promise<void> {
    return withNoteLock(queued.docGuid, async () => {
      const stored = await this.docs.get(queued.kbGuid, queued.docGuid);
      if (stored?.protected) return;
      const page = await this.data.ensure(queued, constants.IndexHtml);
      const resources: StoredData[] = [];
      for (const resource of await this.listResources(queued)) {
        const data = resource.status === "normal" ? resource.data : await this.fetchIfStillThere(resource);
        if (data) resources.push({ ...resource, data });
      }
      const sealed = await this.container.get(DocEncryption).seal(page, resources, undefined);
      const protect = (doc: DocEntity) => {
        doc.setProtected(1);
        doc.updateAbstract();
      };
      await this.data.change(
        ["docs"],
        async (drop) => {
          await drop((await this.dataRows(queued)).filter(isReadable));
          if (stored) await this.docs.modify(queued, protect);
        },
        [sealed],
      );
      protect(queued);
    });
  }

  private async sendPackage(doc: DocEntity, { data }: StoredData): Promise<void> {
    const { key = "" } = await this.docServer.uploadDocInfo(doc.kbGuid, doc);
    await this.dataServer.uploadFile(doc.kbGuid, doc.docGuid, doc.docGuid, "document", key, data, constants.IndexQmz);
  }

  private async sendPage(doc: DocEntity, page: StoredData, resources: StoredData[]): Promise<void> {
    const listed: ResourceInfo[] = [];
    for (const { dataId, data, status } of resources) {
      const hash = status === "normal" ? await contentHash(data) : undefined;
      listed.push({ name: dataId, time: Date.now(), size: data.size, hash });
    }
    const ticket = await this.docServer.uploadDocInfo(doc.kbGuid, doc, await page.data.text(), listed);
    const wanted = ticket.resources ?? [];
    for (const [index, name] of wanted.entries()) {
      const resource = resources.find(({ dataId }) => dataId === name);
      if (!resource) throw OrvSdkError.notFound(name);
      const data = resource.status === "normal" ? resource.data : await this.fetchIfStillThere(resource);
      // Another device has removed a picture that this one never fetched. The text must not wait for it for ever.
      if (!data)
        return this.sendPage(
          doc,
          page,
          resources.filter((other) => other !== resource),
        );
      const isLast = index === wanted.length - 1;
      await this.dataServer.uploadFile(doc.kbGuid, doc.docGuid, name, "resource", ticket.key ?? "", data, name, isLast);
    }
  }

  private async fetchIfStillThere({ kbGuid, docGuid, dataId }: StoredData): Promise<Blob | undefined> {
    try {
      return new Blob([(await this.dataServer.downloadFile(kbGuid, docGuid, dataId, "resource")).data]);
    } catch (error) {
      const codes: number[] = [ServerCode.NotExistError, Code.NotFound];
      if (error instanceof OrvSdkError && codes.includes(error.code)) return undefined;
      throw error;
    }
  }

  /** A resource whose bytes the browser has evicted is listed as a placeholder, or the server would drop it too. */
  private async listResources({ kbGuid, docGuid }: DocEntity): Promise<StoredData[]> {
    const open = async (row: DataRow): Promise<StoredData> =>
      (await this.data.open(row, row.dataId)) ?? { ...row, status: "serverDataModified", data: new Blob() };
    return Promise.all((await this.data.rows.query({ kbGuid, docGuid, dataType: "resource" })).map(open));
  }

  /** Writes the status alone, and only if the note is still what was sent. */
  private markUploaded(sent: DocEntity): Promise<void> {
    return this.data.change(["docs"], async () => {
      const stored = await this.docs.get(sent.kbGuid, sent.docGuid);
      if (!stored) return;
      if (!haveSameMarks(stored, sent)) {
        const changes: Partial<DocEntity> = {
          changedFields: [...INFO_FIELDS, "protected" as const].filter((name) => stored[name] !== sent[name]),
          tagsBefore: this.kb.personal && stored.tags !== sent.tags ? sent.tags : undefined,
        };
        // Renamed, moved or tagged meanwhile: the body has arrived, and sent again it would replace a newer one.
        const hasSentBody = sent.status === "localDataModified" && stored.dataMd5 === sent.dataMd5;
        if (hasSentBody) changes.status = "localInfoModified";
        return this.docs.update(sent.kbGuid, sent.docGuid, changes);
      }
      // A note that was renamed before its body was ever fetched is still one for the offline download. Of a renamed
      // co-edited note we can't tell whether its offline copy is current, so that is refreshed.
      const hasBody = stored.isCollaboration
        ? stored.status === "localDataModified"
        : await this.data.rows.get(sent.kbGuid, sent.docGuid, this.bodyId(stored));
      const status = hasBody ? "normal" : "serverDataModified";
      await this.docs.update(sent.kbGuid, sent.docGuid, { status, changedFields: undefined, tagsBefore: undefined });
    });
  }
}
