import { uniq, uniqBy } from "es-toolkit";
import { AttachmentEntity } from "../attachment/AttachmentEntity.ts";
import type { BaseEntity } from "../core/BaseEntity.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { DocEntity } from "../doc/DocEntity.ts";
import { hasUnsentBody } from "../doc/DocRemover.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import type { SendNotice, SyncEditorDoc } from "../doc/syncCallbacks.ts";
import type { TagEntity } from "../tag/TagEntity.ts";
import { DeletedEntity, type DeletedType } from "./DeletedEntity.ts";
import { DeletedRepository } from "./DeletedRepository.ts";
import { DeletedServer } from "./DeletedServer.ts";

/** Told of each note whose deletion was sent to the server or came from it. */
type OnDocDeleted = (kbGuid: string, docGuid: string) => unknown;

const readDoc = (plain: unknown) => DocEntity.fromPlain(plain);
const readAttachment = (plain: unknown) => AttachmentEntity.fromPlain(plain);

/** The deleted records of one type. */
function readContents<Deleted>(
  entries: (DeletedEntity | undefined)[],
  wanted: DeletedType,
  read: (plain: unknown) => Deleted,
): Deleted[] {
  return entries.flatMap((entry) => (entry?.type === wanted ? read(JSON.parse(entry.content)) : []));
}

/** The log that carries deletions to the server and applies those made elsewhere. Logging may join a transaction. */
export class DeletedService extends BaseInjectClass {
  private readonly log = this.container.get(DeletedRepository);
  private readonly server = this.container.get(DeletedServer);

  logDeleteDoc(docs: DocEntity[], folder?: string): Promise<void> {
    return this.logDeleted("document", docs, (doc) => doc.docGuid, folder);
  }

  logDeleteAtt(attachments: AttachmentEntity[], folder?: string): Promise<void> {
    return this.logDeleted("attachment", attachments, (attachment) => attachment.attGuid, folder);
  }

  logDeleteTag(tags: TagEntity[]): Promise<void> {
    return this.logDeleted("tag", tags, (tag) => tag.tagGuid);
  }

  /**
   * An entry leaves the log only when the server has accepted its batch. What was never sent goes up first.
   * @returns Whether it sent any note, or the deletion of one.
   */
  async uploadDeleted(
    kbGuid: string,
    batchSize: number,
    onDocDeleted: OnDocDeleted,
    send: SendNotice,
    editors: { syncEditorDoc: SyncEditorDoc; sendFiles(kbGuid: string, docGuid: string): Promise<void> },
  ): Promise<boolean> {
    const docs = this.container.get("doc.service");
    const attachments = this.container.get("attachment.service");
    let sentNote = false;
    let logged: DeletedEntity[];
    do {
      logged = await this.log.query(kbGuid, batchSize);
      const kept = new Set<string>();
      for (const note of readContents(logged, "document", readDoc)) {
        // The server would take neither the text nor the deletion. `StrandedNotes` sees to the text.
        if (!hasUnsentBody(note) || note.canEdit(this.kb, this.account)) continue;
        await docs.undoDeletion(note);
        kept.add(note.docGuid);
      }
      const batch = logged.filter(({ deletedGuid }) => !kept.has(deletedGuid));
      const notes = readContents(batch, "document", readDoc);
      const files = readContents(batch, "attachment", readAttachment).filter(({ localModified }) => localModified);
      // The server takes no file for a note that it has never seen. That may be in a later batch, or not deleted at all.
      const owners = uniq(files.map(({ docGuid }) => docGuid)).map((docGuid): [string, string] => [kbGuid, docGuid]);
      const withOwners = [...notes, ...readContents(await this.log.getMany(owners), "document", readDoc)];
      for (const note of uniqBy(withOwners, ({ docGuid }) => docGuid))
        await docs.uploadDeletedDocument(note, send, editors.syncEditorDoc);
      for (const note of await this.container.get(DocRepository).getMany(owners)) {
        if (note?.version !== 0 || !note.localModified) continue;
        await docs.uploadDocument(note, send, editors.syncEditorDoc);
        sentNote = true;
      }
      // Nobody adds a file to a note that is in the trash.
      for (const note of notes) if (note.isCollaboration) await editors.sendFiles(kbGuid, note.docGuid);
      for (const file of files) await attachments.uploadAttachment(file, send, true);
      if (batch.length > 0) await this.server.uploadDeleted(kbGuid, batch);
      for (const note of notes) if (hasUnsentBody(note)) await docs.forgetBody(note);
      for (const file of files) if (file.hasUnsentFile) await attachments.forgetFile(file);
      for (const { type, deletedGuid } of batch) {
        await this.log.delete(kbGuid, deletedGuid);
        if (type !== "document") continue;
        await onDocDeleted(kbGuid, deletedGuid);
        sentNote = true;
      }
    } while (logged.length === batchSize);
    return sentNote;
  }

  /** Applies one page of the server's deletions. */
  async downloadDeleted(
    kbGuid: string,
    version: number,
    count: number,
    onDocDeleted: OnDocDeleted,
  ): Promise<DeletedEntity[]> {
    const page = await this.server.getDeletedByVersion(kbGuid, version, count);
    const docGuids = page.flatMap(({ type, deletedGuid }) => (type === "document" ? deletedGuid : []));
    if (docGuids.length > 0) await this.container.get("attachment.service").uploadIntoTrash(kbGuid, docGuids);
    for (const { type, deletedGuid, docGuid } of page) {
      if (type === "document") {
        const gone = await this.container.get("doc.service").deleteDocWithoutSideEffect(kbGuid, deletedGuid);
        if (gone) await onDocDeleted(kbGuid, deletedGuid);
      } else if (type === "attachment" && docGuid) {
        await this.container.get("attachment.service").deleteAttachmentWithoutSideEffect(kbGuid, docGuid, deletedGuid);
      } else if (type === "tag") {
        await this.container.get("tag.service").deleteTagWithoutSideEffect(kbGuid, deletedGuid);
      }
    }
    return page;
  }

  /** The server's trash. */
  getDeleted(kbGuid: string, objType: DeletedType): Promise<DeletedEntity[]> {
    return this.server.getDeleted(kbGuid, objType);
  }

  /** What is restored comes back with the next sync. */
  recoverDeleted(kbGuid: string, ...guids: string[]): Promise<void> {
    return this.server.recoverDeleted(kbGuid, guids);
  }

  deleteDeleted(kbGuid: string, ...guids: string[]): Promise<void> {
    return this.server.deleteDeleted(kbGuid, guids);
  }

  clearDeleted(kbGuid: string): Promise<void> {
    return this.server.clearDeleted(kbGuid);
  }

  private logDeleted<Deleted extends BaseEntity & { kbGuid: string }>(
    type: DeletedType,
    records: Deleted[],
    guidOf: (record: Deleted) => string,
    folder?: string,
  ): Promise<void> {
    const entries = records.map((record) =>
      DeletedEntity.fromPlain({
        kbGuid: record.kbGuid,
        deletedGuid: guidOf(record),
        type,
        content: JSON.stringify(record.toPlain()),
        operatorGuid: this.userGuid,
        created: Date.now(),
        folder,
      }),
    );
    return this.log.putDirect(entries);
  }
}
