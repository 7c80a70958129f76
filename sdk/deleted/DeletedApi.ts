import { AttachmentEntity } from "../attachment/AttachmentEntity.ts";
import { KbScopedApi } from "../core/KbScopedApi.ts";
import { DocEntity } from "../doc/DocEntity.ts";
import type { DeletedEntity, DeletedType } from "./DeletedEntity.ts";

/** The trash of one knowledge base, for pages. It lives on the server only. */
export class DeletedApi extends KbScopedApi {
  private readonly deleted = this.container.get("deleted.service");

  getDeletedDocs(): Promise<DocEntity[]> {
    return this.readTrash("document", (plain) => DocEntity.fromPlain(plain));
  }

  getDeletedAttachments(): Promise<AttachmentEntity[]> {
    return this.readTrash("attachment", (plain) => AttachmentEntity.fromPlain(plain));
  }

  async recoverDeleted(...guids: string[]): Promise<void> {
    await this.deleted.recoverDeleted(this.kbGuid, ...guids);
    await this.requestSync();
  }

  /** Deletes for good. */
  deleteDeleted(...guids: string[]): Promise<void> {
    return this.deleted.deleteDeleted(this.kbGuid, ...guids);
  }

  clearDeleted(): Promise<void> {
    return this.deleted.clearDeleted(this.kbGuid);
  }

  private async readTrash<Item extends { deletedInfo?: DeletedEntity }>(
    type: DeletedType,
    read: (plain: unknown) => Item,
  ): Promise<Item[]> {
    const entries = await this.deleted.getDeleted(this.kbGuid, type);
    return entries.map((entry) => Object.assign(read(JSON.parse(entry.content)), { deletedInfo: entry }));
  }
}
