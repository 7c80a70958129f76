import type { Container } from "../core/Container.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import type { NoteKey } from "../data/DataEntity.ts";
import { NotePartRepository } from "../data/NotePartRepository.ts";
import { AttachmentEntity } from "./AttachmentEntity.ts";

/** The table "attachments". */
export class AttachmentRepository extends NotePartRepository<AttachmentEntity> {
  constructor(container: Container) {
    super(container, "attachments", AttachmentEntity);
  }

  /** @throws OrvSdkError NotFound when the attachment is not stored. */
  async ensure(kbGuid: string, docGuid: string, attGuid: string): Promise<AttachmentEntity> {
    const attachment = await this.get(kbGuid, docGuid, attGuid);
    if (!attachment) throw OrvSdkError.notFound("no local att");
    return attachment;
  }

  query(filter: NoteKey | Pick<AttachmentEntity, "kbGuid" | "status">): Promise<AttachmentEntity[]> {
    return this.table.where(filter).toArray();
  }

  async bulkDelete(attachments: AttachmentEntity[]): Promise<void> {
    await this.table.bulkDelete(attachments.map(({ kbGuid, docGuid, attGuid }) => [kbGuid, docGuid, attGuid]));
  }
}
