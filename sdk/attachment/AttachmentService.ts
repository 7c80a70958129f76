import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { constants } from "../core/constants.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { newData, toDataEntity, type DataEntity, type NewData } from "../data/DataEntity.ts";
import type { DropData } from "../data/DataRepository.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
import { AttachmentEntity } from "./AttachmentEntity.ts";
import { packAttachment, unpackAttachment } from "./attachmentPackage.ts";
import { AttachmentRepository } from "./AttachmentRepository.ts";
import { AttachmentServer } from "./AttachmentServer.ts";
import { AttachmentTransfer } from "./AttachmentTransfer.ts";

/** With an `attGuid` it names a stored attachment to change, without one a new one. */
export interface AttachmentInfo {
  docGuid: string;
  attGuid?: string;
  name?: string;
}

/** The files attached to the notes of one knowledge base. A change is stored here first; the sync uploads it. */
export class AttachmentService extends BaseInjectClass {
  private readonly attachments = this.container.get(AttachmentRepository);
  private readonly server = this.container.get(AttachmentServer);
  private readonly transfer = this.container.get(AttachmentTransfer);
  private readonly data = this.container.get("data.service").dataRepository;

  readonly saveServerAttachments = this.transfer.saveServerAttachments.bind(this.transfer);
  readonly downloadAttachments = this.transfer.downloadAttachments.bind(this.transfer);
  readonly uploadAttachments = this.transfer.uploadAttachments.bind(this.transfer);
  readonly uploadIntoTrash = this.transfer.uploadIntoTrash.bind(this.transfer);
  readonly uploadAttachment = this.transfer.uploadAttachment.bind(this.transfer);

  async checkPermission(kbGuid: string, docGuid: string): Promise<void> {
    await this.container.get("doc.service").checkPermission(kbGuid, docGuid);
  }

  async getAttachment(kbGuid: string, docGuid: string, attGuid: string, remote = false): Promise<AttachmentEntity> {
    const stored = remote ? undefined : await this.attachments.get(kbGuid, docGuid, attGuid);
    if (stored) return stored;
    const attachment = await this.server.downloadAttachmentInfo(kbGuid, docGuid, attGuid);
    await this.saveServerAttachments([attachment]);
    return attachment;
  }

  async getDocumentAttachments(kbGuid: string, docGuid: string, remote = false): Promise<AttachmentEntity[]> {
    if (!remote) return this.attachments.query({ kbGuid, docGuid });
    const list = await this.server.getDocAttachments(kbGuid, docGuid);
    await this.saveServerAttachments(list);
    return list;
  }

  /** The package, downloaded first when it is outdated or missing. */
  async getAttachmentData(kbGuid: string, docGuid: string, attGuid: string, remote = false): Promise<NewData> {
    const attachment = await this.attachments.ensure(kbGuid, docGuid, attGuid);
    // The server has nothing, or something older, in place of bytes that were never sent.
    if (attachment.status === "localDataModified") return this.data.ensure(attachment, attGuid);
    const stored = remote || attachment.serverDataChanged ? undefined : await this.data.open(attachment, attGuid);
    return stored ?? this.transfer.downloadPackage(attachment);
  }

  /** The attachment's data object, with the file's own bytes as `data`. */
  async getUnzippedAttachmentData(kbGuid: string, docGuid: string, attGuid: string): Promise<DataEntity> {
    const object = await toDataEntity(await this.getAttachmentData(kbGuid, docGuid, attGuid));
    object.data = unpackAttachment(object.data);
    return object;
  }

  /** Fetches every package that is still on the server. */
  async downloadData(kbGuid: string): Promise<void> {
    for (const attachment of await this.attachments.query({ kbGuid, status: "serverDataModified" })) {
      await this.transfer.downloadPackage(attachment);
    }
  }

  /** Adds an attachment, or gives a stored one another name, other bytes or both. */
  async saveAttachment(kbGuid: string, info: AttachmentInfo, file?: File): Promise<AttachmentEntity> {
    const { docGuid, attGuid, name } = info;
    if (file && file.size > constants.SizeLimit) {
      throw OrvSdkError.tooLarge(`att: ${name ?? file.name}, size: ${file.size}`, constants.SizeLimit);
    }
    return withNoteLock(docGuid, async () => {
      await this.checkPermission(kbGuid, docGuid);
      if (!attGuid) {
        OrvSdkError.checkParam(file, "no file");
        const attachment = AttachmentEntity.create({ kbGuid, docGuid }, name || file.name, file.size);
        return this.add(attachment, await packAttachment(attachment.name, file));
      }

      const readStored = async () => {
        const stored = await this.attachments.get(kbGuid, docGuid, attGuid);
        if (!stored) throw OrvSdkError.notFound("no att");
        return stored;
      };
      const before = await readStored();
      const objects = file
        ? [newData(before, "attachment", attGuid, await packAttachment(name || before.name, file))]
        : [];
      const change = async () => {
        const stored = await readStored();
        if (name) stored.infoChanged(name);
        if (file) stored.dataChanged(file.size);
        await this.attachments.putDirect(stored);
        return stored;
      };
      return this.data.change(["attachments"], change, objects);
    });
  }

  async copyAttachments(kbGuid: string, sourceDocGuid: string, targetDocGuid: string): Promise<void> {
    const copy = async ({ attGuid, name, dataSize }: AttachmentEntity) => {
      const { data } = await this.getAttachmentData(kbGuid, sourceDocGuid, attGuid);
      await this.add(AttachmentEntity.create({ kbGuid, docGuid: targetDocGuid }, name, dataSize), data);
    };
    await Promise.all((await this.getDocumentAttachments(kbGuid, sourceDocGuid)).map(copy));
  }

  async deleteAttachment(kbGuid: string, docGuid: string, attGuid: string): Promise<void> {
    const attachment = await this.getAttachment(kbGuid, docGuid, attGuid);
    await this.checkPermission(kbGuid, docGuid);
    await this.data.change(["deleted", "attachments"], async (drop) => {
      await this.container.get("deleted.service").logDeleteAtt([attachment]);
      await this.attachments.delete(kbGuid, docGuid, attGuid);
      // A file that was never sent stays until the trash has it.
      if (!attachment.hasUnsentFile) await this.dropFile(attachment, drop);
    });
  }

  /** For when the server has taken the attachment's deletion. */
  forgetFile(attachment: AttachmentEntity): Promise<void> {
    return this.data.change([], (drop) => this.dropFile(attachment, drop));
  }

  /** For a deletion that the server reports: nothing is checked or logged. A file that only this device has stays. */
  deleteAttachmentWithoutSideEffect(kbGuid: string, docGuid: string, attGuid: string): Promise<void> {
    return this.data.change(["attachments"], async (drop) => {
      const attachment = await this.attachments.get(kbGuid, docGuid, attGuid);
      if (!attachment || attachment.hasUnsentFile) return;
      await this.attachments.delete(kbGuid, docGuid, attGuid);
      await this.dropFile(attachment, drop);
    });
  }

  private async add(attachment: AttachmentEntity, packed: NewData["data"]): Promise<AttachmentEntity> {
    const object = newData(attachment, "attachment", attachment.attGuid, packed);
    await this.data.change(["attachments"], () => this.attachments.putDirect(attachment), [object]);
    return attachment;
  }

  private async dropFile({ kbGuid, docGuid, attGuid }: AttachmentEntity, drop: DropData): Promise<void> {
    const row = await this.data.rows.get(kbGuid, docGuid, attGuid);
    if (row) await drop([row]);
  }
}
