import { constants, isBaseId } from "../core/constants.ts";
import { Code, Extern, OrvSdkError, ServerExtern } from "../core/OrvSdkError.ts";
import { contentHash } from "../data/contentHash.ts";
import { type DataRow, newData, type NewData } from "../data/DataEntity.ts";
import type { StoredData } from "../data/DataRepository.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
import { haveSameMarks } from "./changeState.ts";
import { DocComponent } from "./DocComponent.ts";
import { DocCovers } from "./DocCovers.ts";
import { DocEncryption } from "./DocEncryption.ts";
import { type DocEntity, INFO_FIELDS } from "./DocEntity.ts";
import type { ResourceInfo } from "./DocServer.ts";
import { OutgoingBodies } from "./OutgoingBodies.ts";
import { RefusedUploads } from "./RefusedUploads.ts";
import type { AnnounceNote, SendNotice, SyncEditorDoc } from "./syncCallbacks.ts";
import { uploadEach } from "./uploadEach.ts";

const CONCURRENT_UPLOADS = 8;
/** The first try, and two more after the server has asked for a body. */
const MAX_TRIES = 3;

/** What was written here waits for the note's password. */
export const TEXT_IS_LOCKED = OrvSdkError.error(Code.Conflict, "the note is locked", Extern.Encrypt);

function externOf(error: unknown): string {
  return error instanceof OrvSdkError ? error.extern : "";
}

/** Sends the notes that were changed here. A note stays marked as changed until the server has all of it. */
export class DocUploader extends DocComponent {
  private readonly refusals = this.container.get(RefusedUploads);
  private readonly bodies = this.container.get(OutgoingBodies);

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

  /** Tells of a failure through `send`, and throws it if a later try may succeed. */
  async uploadDocument(
    doc: DocEntity,
    send: SendNotice,
    syncEditorDoc: SyncEditorDoc,
    isDeleted = false,
  ): Promise<void> {
    let bodyWanted = false;
    /** What the server's last refusal asks for. */
    let prepare: ((doc: DocEntity) => Promise<void>) | undefined;
    for (let tries = 1; ; tries++) {
      try {
        await prepare?.(doc);
        prepare = undefined;
        return await this.uploadOnce(doc, bodyWanted, isDeleted);
      } catch (error) {
        const extern = externOf(error);
        const lacksBody = extern === ServerExtern.UploadNoteData || extern === ServerExtern.OssHasNoNoteData;
        const lacksEditorDoc = extern === ServerExtern.UploadEditorData;
        const isOvertaken = extern === ServerExtern.NewerNoteData;
        if (tries < MAX_TRIES) {
          bodyWanted ||= lacksBody;
          if (lacksBody) continue;
          if (extern === ServerExtern.NoteProtected) prepare = (note) => this.bodies.protect(note);
          if (isOvertaken) prepare = (note) => this.bodies.takeInNewer(note);
          if (prepare) continue;
          const mayRelay = lacksEditorDoc && doc.isCollaboration;
          if (mayRelay && (await syncEditorDoc(this.kb.kbServer, doc.kbGuid, doc.docGuid, true))) continue;
        }
        // Somebody else goes on writing. The next sync tries again.
        if (isOvertaken) return;
        const isLocked = error === TEXT_IS_LOCKED;
        // A window that shows the note is about to put the texts together.
        if (isLocked && tries > 1) return;
        const reason = lacksBody
          ? "server lacks the note data"
          : lacksEditorDoc
            ? "upload editor doc failed"
            : isLocked
              ? "waits to be unlocked"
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
    const outgoing = await this.bodies.read(queued, bodyWanted, isDeleted);
    if (!outgoing) return;
    const { doc, body, resources, isLocked } = outgoing;
    if (isLocked && doc.changedFields?.every((name) => name === "protected")) throw TEXT_IS_LOCKED;
    if (!body) await this.docServer.uploadDocInfo(doc.kbGuid, doc);
    else if (doc.protected) await this.bodies.sendPackage(doc, body);
    else await this.sendPage(doc, body, resources);
    await this.markUploaded(doc, body);
    if (isLocked) throw TEXT_IS_LOCKED;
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
      const data = resource.status === "normal" ? resource.data : await this.bodies.fetchIfStillThere(resource);
      // Another device has removed a picture that this one never fetched. The text must not wait for it for ever. Nor does it
      // count as all that a server has lost to a backup: whoever has the picture may then bring it back.
      if (!data)
        return this.sendPage(
          Object.assign(doc.clone(), { restoredVersion: undefined }),
          page,
          resources.filter((other) => other !== resource),
        );
      const isLast = index === wanted.length - 1;
      await this.dataServer.uploadFile(doc.kbGuid, doc.docGuid, name, "resource", ticket.key ?? "", data, name, isLast);
    }
  }

  /** Writes what the upload has settled, and the status only if the note is still what was sent. */
  private markUploaded(sent: DocEntity, body: StoredData | undefined): Promise<void> {
    return withNoteLock(sent.docGuid, async () => {
      const current = await this.docs.get(sent.kbGuid, sent.docGuid);
      if (!current) return;
      const isWrittenOn = body && current.dataMd5 !== sent.dataMd5;
      const base = isWrittenOn ? await this.makeBase(sent, body, current) : [];
      await this.data.change(
        ["docs"],
        async (drop) => {
          const stored = await this.docs.get(sent.kbGuid, sent.docGuid);
          if (!stored) return;
          const isSettled = ({ dataId }: DataRow) => isBaseId(dataId) && dataId !== base[0]?.dataId;
          if (body) await drop((await this.dataRows(sent)).filter(isSettled));
          await this.docs.update(sent.kbGuid, sent.docGuid, await this.settle(stored, sent, body !== undefined));
        },
        base,
      );
    });
  }

  /** From what has arrived, the text was made that is stored by now. */
  private async makeBase(sent: DocEntity, body: StoredData, current: DocEntity): Promise<NewData[]> {
    if (current.protected && !(await this.data.open(sent, constants.IndexHtml))) {
      const sealed = sent.protected ? body : await this.container.get(DocEncryption).seal(body, [], undefined);
      return [newData(sent, "document", constants.BaseQmz, sealed.data)];
    }
    const page = sent.protected ? await this.data.open(sent, constants.SentHtml) : body;
    return page ? [newData(sent, "html", constants.BaseHtml, page.data)] : [];
  }

  private async settle(stored: DocEntity, sent: DocEntity, hasSentBody: boolean): Promise<Partial<DocEntity>> {
    if (!haveSameMarks(stored, sent)) {
      const isSameBody = stored.dataMd5 === sent.dataMd5;
      const changes: Partial<DocEntity> = {
        basedOn: !hasSentBody ? stored.basedOn : isSameBody ? undefined : [sent.dataMd5],
        changedFields: [...INFO_FIELDS, "protected" as const].filter((name) => stored[name] !== sent[name]),
        tagsBefore: this.kb.personal && stored.tags !== sent.tags ? sent.tags : undefined,
      };
      // Renamed, moved or tagged meanwhile: the body has arrived, and sent again it would replace a newer one.
      if (sent.status === "localDataModified" && isSameBody) changes.status = "localInfoModified";
      return changes;
    }
    // Its text waits to be unlocked.
    if (stored.status === "localDataModified" && !hasSentBody && !stored.isCollaboration)
      return { changedFields: [], tagsBefore: undefined };
    // A note that was renamed before its body was ever fetched is still one for the offline download. Of a renamed
    // co-edited note we can't tell whether its offline copy is current, so that is refreshed.
    const hasBody = stored.isCollaboration
      ? stored.status === "localDataModified"
      : await this.data.rows.get(sent.kbGuid, sent.docGuid, this.bodyId(stored));
    const status = hasBody ? "normal" : "serverDataModified";
    return { status, basedOn: undefined, hasServerText: undefined, changedFields: undefined, tagsBefore: undefined };
  }
}
