import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { numberFileName } from "../../base/index.ts";
import { GuidTools } from "../core/GuidTools.ts";
import { OrvSdkError, ServerExtern } from "../core/OrvSdkError.ts";
import { contentHash } from "../data/contentHash.ts";
import { newData, type NewData, toBytes } from "../data/DataEntity.ts";
import type { StoredData } from "../data/DataRepository.ts";
import { withNoteLock } from "../data/withNoteLock.ts";
import { DeletedRepository } from "../deleted/DeletedRepository.ts";
import { haveSameMarks } from "../doc/changeState.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import { RefusedUploads } from "../doc/RefusedUploads.ts";
import type { SendNotice } from "../doc/syncCallbacks.ts";
import { uploadEach } from "../doc/uploadEach.ts";
import type { AttachmentEntity } from "./AttachmentEntity.ts";
import { unpackAttachment } from "./attachmentPackage.ts";
import { AttachmentRepository } from "./AttachmentRepository.ts";
import { AttachmentServer } from "./AttachmentServer.ts";
import { mergeServerAttachment } from "./mergeServerAttachment.ts";

const keyOf = (attachment: AttachmentEntity): [string, string, string] => [
  attachment.kbGuid,
  attachment.docGuid,
  attachment.attGuid,
];

/** Moves attachments between the local store and the server, without ever replacing a change made here. */
export class AttachmentTransfer extends BaseInjectClass {
  private readonly attachments = this.container.get(AttachmentRepository);
  private readonly server = this.container.get(AttachmentServer);
  private readonly deletions = this.container.get(DeletedRepository);
  private readonly data = this.container.get("data.service").dataRepository;
  private readonly dataServer = this.container.get("data.service").dataServer;

  /** Merges records of the server in one transaction. */
  saveServerAttachments(list: AttachmentEntity[]): Promise<void> {
    return this.data.change(["attachments", "deleted"], async (drop) => {
      const stored = await this.attachments.getMany(list.map(keyOf));
      const deletedHere = await this.deletions.getMany(list.map(({ kbGuid, attGuid }) => [kbGuid, attGuid]));
      const records: AttachmentEntity[] = [];
      const outdated: AttachmentEntity[] = [];
      for (const [index, server] of list.entries()) {
        if (deletedHere[index]) continue;
        const { record, packageOutdated } = mergeServerAttachment(stored[index], server);
        if (record) records.push(record);
        if (packageOutdated) outdated.push(server);
      }
      await drop((await this.data.rows.getMany(outdated.map(keyOf))).filter((row) => row !== undefined));
      await this.attachments.putDirect(records);
    });
  }

  /** Merges one page of the server's records. Their packages are fetched when they are first needed. */
  async downloadAttachments(kbGuid: string, version: number, count: number): Promise<AttachmentEntity[]> {
    const start = Date.now();
    const page = await this.server.getAttachmentsByVersion(kbGuid, version, count);
    const answered = Date.now();
    await this.saveServerAttachments(page);
    const times = `server: ${answered - start}, local: ${Date.now() - answered}`;
    const logger = this.container.get("common.logger");
    logger.debug(`download attachments, ${times}, count: ${page.length},`, { tag: "performance" });
    return page;
  }

  /** Fetches the package, and stores it if the attachment still has the bytes that it had when `wanted` was read. */
  async downloadPackage(wanted: AttachmentEntity): Promise<NewData> {
    const downloaded = await this.dataServer.downloadFile(wanted.kbGuid, wanted.docGuid, wanted.attGuid, "attachment");
    return withNoteLock(wanted.docGuid, async () => {
      const current = await this.attachments.get(...keyOf(wanted));
      const unsent = current?.status === "localDataModified" && (await this.data.open(wanted, wanted.attGuid));
      if (unsent) return unsent;
      if (current?.dataMd5 !== wanted.dataMd5) return downloaded;

      await this.data.change(
        ["attachments"],
        async (drop) => {
          // Merges take no lock, so the record is read once more inside the transaction.
          const stored = await this.attachments.get(...keyOf(wanted));
          if (stored?.dataMd5 !== wanted.dataMd5) await drop([downloaded]);
          else if (stored.serverDataChanged) await this.attachments.update(...keyOf(wanted), { status: "normal" });
        },
        [downloaded],
      );
      return downloaded;
    });
  }

  /** @returns Whether any attachment was waiting. */
  async uploadAttachments(kbGuid: string, send: SendNotice): Promise<boolean> {
    const changed = [
      ...(await this.attachments.query({ kbGuid, status: "localInfoModified" })),
      ...(await this.attachments.query({ kbGuid, status: "localDataModified" })),
    ];
    // The server takes no file for a note that it has never seen. That note may be one that can't be sent.
    const notes = await this.container.get(DocRepository).getMany(changed.map((each) => [kbGuid, each.docGuid]));
    const ready = changed.filter((_, index) => !notes[index]?.isNew);
    await uploadEach(ready, 1, (attachment) => this.uploadAttachment(attachment, send));
    return ready.length > 0;
  }

  /**
   * For notes that were deleted elsewhere and are about to go here too: files that exist only on this device follow them
   * into the trash, and come back with them. The server refuses those of a note that is gone for good.
   */
  async uploadIntoTrash(kbGuid: string, docGuids: string[]): Promise<void> {
    const docs = this.container.get(DocRepository);
    for (const attachment of await this.attachments.query({ kbGuid, status: "localDataModified" })) {
      if (!docGuids.includes(attachment.docGuid)) continue;
      // A note with an unsent text stays, and its attachments go up after it.
      if ((await docs.get(kbGuid, attachment.docGuid))?.status === "localDataModified") continue;
      await this.uploadAttachment(attachment, () => Promise.resolve());
    }
  }

  /**
   * Tells of a failure through `send`, and throws it if a later try may succeed.
   * @param isDeleted Its record is no longer stored, see `DocRemover`.
   */
  async uploadAttachment(queued: AttachmentEntity, send: SendNotice, isDeleted = false): Promise<void> {
    try {
      await this.upload(queued, isDeleted);
    } catch (error) {
      const upload = { kind: "att", note: queued, guid: queued.attGuid, title: queued.name } as const;
      await this.container.get(RefusedUploads).skip(error, upload, send);
    }
  }

  private async upload(queued: AttachmentEntity, isDeleted: boolean): Promise<void> {
    const { docGuid, attGuid } = queued;
    // Read anew, and together: while it waited for its turn it may have been replaced or deleted.
    const { sent, file } = await withNoteLock(docGuid, async () => {
      const record = isDeleted ? queued : await this.attachments.get(...keyOf(queued));
      return {
        sent: record,
        file: record?.hasUnsentFile ? await this.data.ensure(record, attGuid) : undefined,
      };
    });
    if (!sent?.localModified) return;

    try {
      await this.send(sent, file);
    } catch (error) {
      const isOvertaken = error instanceof OrvSdkError && error.extern === ServerExtern.NewerNoteData;
      if (!file || !isOvertaken) throw error;
      const copies = await this.keepBoth(sent, file, isDeleted);
      if (!isDeleted) for (const copy of copies) await this.upload(copy, false);
      return;
    }
    await this.data.change(["attachments"], async () => {
      const stored = await this.attachments.get(...keyOf(sent));
      if (!stored || !haveSameMarks(stored, sent)) return;
      const status = (await this.data.rows.get(...keyOf(sent))) ? "normal" : "serverDataModified";
      await this.attachments.update(...keyOf(sent), { status, basedOn: undefined });
    });
  }

  private async send(attachment: AttachmentEntity, file: StoredData | undefined): Promise<void> {
    const { kbGuid, docGuid, attGuid } = attachment;
    const { key } = await this.server.uploadAttachmentInfo(kbGuid, attachment, Boolean(file));
    if (file) {
      OrvSdkError.assert(key, "no key for upload att data");
      await this.dataServer.uploadFile(kbGuid, docGuid, attGuid, "attachment", key, file.data, `${attGuid}.qmz`);
    }
  }

  /**
   * Somebody else has replaced the file meanwhile, and files have no history: ours becomes one of its own, unless both are
   * the same.
   * @param isDeleted Ours follows into the trash.
   * @returns That one. It isn't stored when ours has just been changed again, which the next sync will meet.
   */
  private async keepBoth(
    mine: AttachmentEntity,
    { data }: StoredData,
    isDeleted: boolean,
  ): Promise<AttachmentEntity[]> {
    const theirs = await this.server.downloadAttachmentInfo(...keyOf(mine)).catch((error: unknown) => {
      // It has been deleted since.
      if (!OrvSdkError.isRefusal(error)) throw error;
    });
    const isSame =
      theirs?.dataSize === mine.dataSize &&
      (await haveSameFile(data, (await this.dataServer.downloadFile(...keyOf(mine), "attachment")).data));
    return withNoteLock(mine.docGuid, async () => {
      const names = (await this.attachments.queryNotes([mine])).map(({ name }) => name);
      const place = { attGuid: GuidTools.gen(), name: numberFileName(mine.name, names), version: 0 };
      // It keeps its mark, by which who is just editing it finds it.
      const copies = isSame ? [] : [Object.assign(mine.clone(), place, { basedOn: [] })];
      const objects = copies.map((copy) => newData(copy, "attachment", copy.attGuid, data));
      await this.data.change(
        ["attachments", "deleted"],
        async (drop) => {
          if (isDeleted) return this.container.get("deleted.service").logDeleteAtt(copies);
          const stored = await this.attachments.get(...keyOf(mine));
          if (!stored || !haveSameMarks(stored, mine)) return drop(objects);
          if (!isSame) await drop([await this.data.rows.get(...keyOf(mine))].filter((row) => row !== undefined));
          if (theirs) theirs.status = isSame ? "normal" : "serverDataModified";
          await this.attachments.bulkDelete([mine]);
          await this.attachments.putDirect(theirs ? [theirs, ...copies] : copies);
        },
        objects,
      );
      return copies;
    });
  }
}

async function haveSameFile(...packages: NewData["data"][]): Promise<boolean> {
  const hash = async (data: NewData["data"]) => contentHash(new Blob([unpackAttachment(await toBytes(data))]));
  return new Set(await Promise.all(packages.map(hash))).size === 1;
}
