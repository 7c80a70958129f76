import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";
import { GuidTools } from "../core/GuidTools.ts";
import type { NoteKey } from "../data/DataEntity.ts";
import type { DeletedEntity } from "../deleted/DeletedEntity.ts";
import { freshMark, isUnsent, LOCAL_STATUSES, rankStatus, type LocalStatus } from "../doc/changeState.ts";

const timeOrNow = field.or(z.number(), 0).transform((time) => time || Date.now());

/** Record of a file attached to a note; its bytes are a package among the note's data objects. */
export class AttachmentEntity extends entity("AttachmentEntity", {
  kbGuid: z.string(),
  docGuid: z.string(),
  attGuid: z.string(),
  name: z.string(),
  /** Bytes of the file, not of its package. */
  dataSize: z.number(),
  dataMd5: z.string(),
  infoMd5: z.string(),
  created: timeOrNow,
  dataModified: timeOrNow,
  infoModified: timeOrNow,
  status: field.or<LocalStatus>(z.enum(LOCAL_STATUSES), "serverDataModified"),
  version: field.or(z.number(), 0),
  /** Of an unsent file: the `dataMd5` of those before it. The server takes it in the place of no other. */
  basedOn: field.optional(z.array(z.string())),
}) {
  /** Of an attachment in the trash only. */
  declare deletedInfo?: DeletedEntity;

  static create({ kbGuid, docGuid }: NoteKey, name: string, dataSize: number): AttachmentEntity {
    const marks = { infoMd5: freshMark(), dataMd5: freshMark() };
    const attGuid = GuidTools.gen();
    return AttachmentEntity.fromPlain({
      kbGuid,
      docGuid,
      attGuid,
      name,
      dataSize,
      ...marks,
      status: "localDataModified",
      basedOn: [],
    });
  }

  get normal(): boolean {
    return this.status === "normal";
  }

  get localModified(): boolean {
    return isUnsent(this.status);
  }

  /** Its bytes are on this device only. */
  get hasUnsentFile(): boolean {
    return this.status === "localDataModified";
  }

  get serverDataChanged(): boolean {
    return this.status === "serverDataModified";
  }

  clone(): AttachmentEntity {
    return AttachmentEntity.fromRow(this);
  }

  /** A change that is still waiting for upload keeps its higher status. */
  setStatus(status: LocalStatus): void {
    this.status = rankStatus(this.status, status);
  }

  infoChanged(name: string): void {
    this.name = name;
    this.infoMd5 = freshMark();
    this.infoModified = Date.now();
    this.setStatus("localInfoModified");
  }

  dataChanged(size: number): void {
    this.dataSize = size;
    const before = this.hasUnsentFile ? this.basedOn : [];
    this.basedOn = before && [...before, this.dataMd5];
    this.dataMd5 = freshMark();
    this.dataModified = Date.now();
    this.setStatus("localDataModified");
  }
}
