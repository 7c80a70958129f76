import { delay } from "../../base/index.ts";
import { KbScopedApi } from "../core/KbScopedApi.ts";
import type { DataEntity } from "../data/DataEntity.ts";
import type { AttachmentEntity } from "./AttachmentEntity.ts";
import type { AttachmentInfo } from "./AttachmentService.ts";

const LOG_CLASS = { class: "AttApi" };
/** How long somebody who wants to edit a file waits for a server that gives no answer. */
const REFRESH_PATIENCE_MS = 3000;

/** The attachments of one knowledge base, for pages. */
export class AttachmentApi extends KbScopedApi {
  private readonly attachments = this.container.get("attachment.service");
  private readonly logger = this.container.get("common.logger");

  getDocAttachments(docGuid: string): Promise<AttachmentEntity[]> {
    this.logger.debug(`get doc attachments: ${docGuid}`, LOG_CLASS);
    return this.attachments.getDocumentAttachments(this.kbGuid, docGuid);
  }

  /** Reads what others have made of them since the last sync. If the server can't say, what is stored here counts. */
  async refreshDocAttachments(docGuid: string): Promise<void> {
    const refreshing = this.attachments.getDocumentAttachments(this.kbGuid, docGuid, true).catch((err: unknown) => {
      this.logger.error("refresh attachments error", { ...LOG_CLASS, err });
    });
    await Promise.race([refreshing, delay(REFRESH_PATIENCE_MS)]);
  }

  getAttachment(docGuid: string, attGuid: string): Promise<AttachmentEntity> {
    this.logger.debug(`get doc: ${docGuid} attachment: ${attGuid}`, LOG_CLASS);
    return this.attachments.getAttachment(this.kbGuid, docGuid, attGuid);
  }

  /** The file's bytes are in `data`: a view, so its `buffer` holds more than the file. */
  getAttachmentData(docGuid: string, attGuid: string): Promise<DataEntity> {
    return this.attachments.getUnzippedAttachmentData(this.kbGuid, docGuid, attGuid);
  }

  /** Adds an attachment, or gives a stored one another name, other bytes or both. */
  async saveAttachment(info: AttachmentInfo, file?: File): Promise<AttachmentEntity> {
    this.logger.debug(`save doc: ${info.docGuid} attachment: ${info.name ?? file?.name}`, LOG_CLASS);
    const attachment = await this.attachments.saveAttachment(this.kbGuid, info, file);
    await this.requestSync({ delay: 0 });
    return attachment;
  }

  deleteAttachment({
    kbGuid,
    docGuid,
    attGuid,
  }: Pick<AttachmentEntity, "kbGuid" | "docGuid" | "attGuid">): Promise<void> {
    return this.attachments.deleteAttachment(kbGuid, docGuid, attGuid);
  }

  copyAttachments(kbGuid: string, sourceDocGuid: string, targetDocGuid: string): Promise<void> {
    return this.attachments.copyAttachments(kbGuid, sourceDocGuid, targetDocGuid);
  }
}
