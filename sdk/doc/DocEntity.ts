import { difference, union } from "es-toolkit";
import { z } from "zod";
import { isLiteNote } from "../../base/index.ts";
import type { AccountEntity } from "../account/AccountEntity.ts";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";
import { GuidTools } from "../core/GuidTools.ts";
import type { DeletedEntity } from "../deleted/DeletedEntity.ts";
import type { KbEntity } from "../kb/KbEntity.ts";
import type { TemplateEntity } from "../template/TemplateEntity.ts";
import { freshMark, isUnsent, LOCAL_STATUSES, markOfSameText, rankStatus, type LocalStatus } from "./changeState.ts";

const ABSTRACT_LENGTH = 128;
export const TOP_PARAM = "DOCUMENT_FLAGS";
/** Of a Markdown note that has another title now. Files that were imported with it link to it by the first. */
export const FIRST_TITLE_PARAM = "DOCUMENT_FIRST_TITLE";
const PUBLIC_PARAM = "DOCUMENT_PUBLIC";
const ACCEPT_APPLICATION_PARAM = "DOCUMENT_ACCEPT_APPLICATION";

/** What users change of a record. Of each field the last change counts, whichever device made it. */
export const INFO_FIELDS = ["title", "category", "tags", "markers", "type", "url"] as const;
export type InfoField = (typeof INFO_FIELDS)[number];

export type CollaborationStatus = "normal" | "localDataModified";

export interface NewDocFields {
  kbGuid: string;
  category: string;
  title: string;
  tags?: string;
  type?: string;
  protected?: number;
  docGuid?: string;
  markers?: string;
}

export interface DocParam {
  name: string;
  value: string;
}

/** The guids in a note's `tags`. Some clients join them by "*". */
export function splitTags(tags: string): string[] {
  return tags ? tags.split(/[,*]/).filter(Boolean) : [];
}

/** Joins what this device and others made of a note's tags since they were `before`. */
export function mergeTags(before: string, mine: string, theirs: string): string {
  if (theirs === before) return mine;
  const [known, kept] = [splitTags(before), splitTags(mine)];
  const isRemoved = (guid: string) => known.includes(guid) && !kept.includes(guid);
  const others = splitTags(theirs).filter((guid) => !isRemoved(guid));
  return union(others, difference(kept, known)).join("*");
}

const timeOrDateText = z.union([z.number(), z.string().transform((text) => Date.parse(text) || 0)]);

/** Note record of the table "docs"; the body is a data object of its own. Times are ms since 1970. */
export class DocEntity extends entity("DocEntity", {
  kbGuid: z.string(),
  docGuid: z.string(),
  title: z.string(),
  /** The server's version of the record; 0 until one has been downloaded. */
  version: z.number(),
  dataModified: z.number(),
  infoModified: z.number(),
  paramModified: field.optional(timeOrDateText),
  /** The folder's location. */
  category: z.string(),
  /** User id of the creator. */
  owner: field.optional(z.string()),
  /** 1 when the body is kept only as an encrypted package. */
  protected: field.or(z.number(), 0),
  attachmentCount: z.number(),
  type: field.or(z.string(), ""),
  fileType: field.optional(z.string()),
  created: z.number(),
  url: field.optional(z.string()),
  styleGuid: field.optional(z.string()),
  status: field.or<LocalStatus>(z.enum(LOCAL_STATUSES), "serverDataModified"),
  /** "localDataModified" while the block editor holds edits that the editing service hasn't confirmed. */
  collaborationStatus: field.or<CollaborationStatus>(z.enum(["normal", "localDataModified"]), "normal"),
  /** Never uploaded. */
  abstractText: field.optional(z.string()),
  /** Tag guids joined by ",". */
  tags: field.or(z.string(), ""),
  dataMd5: field.or(z.string(), freshMark),
  infoMd5: field.or(z.string(), freshMark),
  /** Version of the cover picture; 0 for none. */
  coverImage: field.or(z.number(), 0),
  /** Local copy of the note's parameters, which synchronise on their own. */
  params: field.or(z.record(z.string(), z.string()), () => ({})),
  /** Colour marks joined by "*". */
  markers: field.or(z.string(), ""),
  /** Of an unsent note: the fields that were changed here. A note that is new to the server has no such list. */
  changedFields: field.optional(z.array(z.enum([...INFO_FIELDS, "protected"]))),
  /**
   * Of an unsent body: the `dataMd5` of those from which it was made and which the server may have. Without a list, as of an
   * earlier release, it replaces whatever is there.
   */
  basedOn: field.optional(z.array(z.string())),
  /** Of an unsent body: the note was only encrypted or decrypted here. What others write meanwhile is the newer text. */
  hasServerText: field.optional(z.boolean()),
  /**
   * The newest version that a server has lost to a backup, and whose text is in this one. While it is the record's own, the
   * server may lack that text.
   */
  restoredVersion: field.optional(z.number()),
  /** Of an unsent change of `tags` in a personal note: those that the server has had before. */
  tagsBefore: field.optional(z.string()),
  /** Of a search result only: texts in which each hit stands between "<em>" and "</em>". */
  highlight: field.optional(z.object({ title: field.optional(z.string()), text: field.optional(z.string()) })),
}) {
  /** Of a note in the trash only. */
  declare deletedInfo?: DeletedEntity;
  /** Of a note that was just made from a template, for the view that opens it. */
  declare template?: TemplateEntity;

  static fromParam(ownerUserId: string, fields: NewDocFields): DocEntity {
    const { kbGuid, category, tags, title, type, markers } = fields;
    const now = Date.now();
    return DocEntity.fromPlain({
      kbGuid,
      docGuid: fields.docGuid || GuidTools.gen(),
      category,
      tags,
      title,
      type,
      markers,
      protected: fields.protected,
      version: 0,
      created: now,
      dataModified: now,
      infoModified: now,
      owner: ownerUserId,
      attachmentCount: 0,
      status: "localDataModified",
      basedOn: [],
    });
  }

  get normal(): boolean {
    return this.status === "normal";
  }

  /** A server was put back to a backup, and nobody there is known to have the text from which this one was made. */
  get mayBeLost(): boolean {
    return this.restoredVersion === this.version;
  }

  get localModified(): boolean {
    return isUnsent(this.status);
  }

  /** Made here, and unknown to the server. */
  get isNew(): boolean {
    return this.version === 0 && this.localModified;
  }

  /** A co-edited note has no page: its body lives in the editing service. */
  get isCollaboration(): boolean {
    return this.type.toLowerCase().startsWith("collaboration");
  }

  get tagGuids(): string[] {
    return splitTags(this.tags);
  }

  get top(): boolean {
    return this.params[TOP_PARAM] === "1";
  }

  get public(): boolean {
    return this.params[PUBLIC_PARAM] === "1";
  }

  get acceptApplication(): boolean {
    return this.params[ACCEPT_APPLICATION_PARAM] === "1";
  }

  clone(): DocEntity {
    return DocEntity.fromRow(this);
  }

  /** A change that is still waiting for upload keeps its higher status. */
  setStatus(status: LocalStatus): void {
    this.status = rankStatus(this.status, status);
  }

  /** Sets fields. `infoChanged` or `dataChanged` has to follow. */
  setInfo({ personal }: KbEntity, fields: Partial<Pick<DocEntity, InfoField>>): void {
    this.beginChange();
    const changed = INFO_FIELDS.filter((name) => (fields[name] ?? this[name]) !== this[name]);
    // A team's note has one tag, which is its place.
    if (personal && changed.includes("tags") && this.changedFields?.includes("tags") === false)
      this.tagsBefore = this.tags;
    for (const name of changed) this[name] = fields[name] ?? "";
    if (this.changedFields) this.changedFields = [...new Set([...this.changedFields, ...changed])];
  }

  /** Another device may have turned the note into Markdown. A body that waits here isn't any, and would be read as empty. */
  keepKind(server: DocEntity): void {
    const isOther = this.status === "localDataModified" && isLiteNote(this.type) !== isLiteNote(server.type);
    if (isOther && this.changedFields) this.changedFields = union(this.changedFields, ["type"]);
  }

  /** Call when the body is stored in the form that belongs to it. */
  setProtected(value: 0 | 1): void {
    const hasServerText = (this.status !== "localDataModified" && !this.mayBeLost) || this.hasServerText;
    const { dataMd5 } = this;
    this.dataChanged();
    this.dataMd5 = markOfSameText(dataMd5);
    this.hasServerText = hasServerText;
    this.protected = value;
    if (this.changedFields) this.changedFields = [...new Set([...this.changedFields, "protected" as const])];
  }

  /** Call after a field change. */
  infoChanged(): void {
    this.infoMd5 = freshMark();
    this.infoModified = Date.now();
    this.setStatus("localInfoModified");
  }

  /** Call after a body change. */
  dataChanged(keepTime = false): void {
    this.beginChange();
    if (this.status !== "localDataModified") this.basedOn = [this.dataMd5];
    this.dataMd5 = freshMark();
    this.hasServerText = undefined;
    if (!keepTime) this.dataModified = Date.now();
    this.setStatus("localDataModified");
  }

  private beginChange(): void {
    if (!this.localModified) this.changedFields ??= [];
  }

  updateAbstract(text = ""): void {
    this.abstractText = this.protected ? "" : text.slice(0, ABSTRACT_LENGTH);
  }

  /** Editors may change every note, authors their own. */
  canEdit(kb: KbEntity, account: AccountEntity): boolean {
    if (kb.canEdit) return true;
    return kb.canCreate && Boolean(this.owner) && [account.email, account.mobile, account.userId].includes(this.owner);
  }

  switchTop(): DocParam {
    return this.switchParam(TOP_PARAM);
  }

  switchPublic(): DocParam {
    return this.switchParam(PUBLIC_PARAM);
  }

  switchAcceptApplication(): DocParam {
    return this.switchParam(ACCEPT_APPLICATION_PARAM);
  }

  setParam(name: string, value: string): void {
    this.params = { ...this.params, [name]: value };
  }

  private switchParam(name: string): DocParam {
    const value = this.params[name] === "1" ? "0" : "1";
    this.setParam(name, value);
    return { name, value };
  }
}
