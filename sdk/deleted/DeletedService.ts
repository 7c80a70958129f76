import type { AttachmentEntity } from "../attachment/AttachmentEntity.ts";
import type { BaseEntity } from "../core/BaseEntity.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { DocEntity } from "../doc/DocEntity.ts";
import type { TagEntity } from "../tag/TagEntity.ts";
import { DeletedEntity, type DeletedType } from "./DeletedEntity.ts";
import { DeletedRepository } from "./DeletedRepository.ts";
import { DeletedServer } from "./DeletedServer.ts";
import { DeletedUpload, type DeletionRelays, type OnDocDeleted } from "./DeletedUpload.ts";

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

  /** An entry leaves the log only when the server has accepted it. @returns Whether a note went up, or its deletion. */
  uploadDeleted(batchSize: number, relays: DeletionRelays): Promise<boolean> {
    return new DeletedUpload(this.container, relays).run(batchSize);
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
    for (const { type, deletedGuid, docGuid, folder } of page) {
      if (type === "document") {
        const gone = await this.container.get("doc.service").deleteDocWithoutSideEffect(kbGuid, deletedGuid, folder);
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
