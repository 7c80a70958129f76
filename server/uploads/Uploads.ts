import { pick } from "es-toolkit";
import type { User } from "../accounts/Users.ts";
import { ApiError, CODE, EXTERN } from "../http/ApiError.ts";
import type { Attachment, AttachmentFields } from "../notes/Attachments.ts";
import { isCoEdited, mergeFields, type NoteFields, type SentFields, TEXT_FIELDS } from "../notes/noteFields.ts";
import type { Note } from "../notes/Notes.ts";
import type { Body, Resource, Writer } from "../notes/Revisions.ts";
import type { Services } from "../Services.ts";
import type { StoredFile } from "../store/FileStore.ts";
import { ROLE } from "../teams/KnowledgeBases.ts";
import { MAX_OBJECT_BYTES, type Part, PendingUploads, type UploadScope } from "./PendingUploads.ts";

export const MAX_PAGE_BYTES = 10 * 1024 * 1024;

type Needs = Pick<
  Services,
  | "db"
  | "files"
  | "kbs"
  | "notes"
  | "revisions"
  | "documents"
  | "attachments"
  | "access"
  | "trash"
  | "deletions"
  | "templates"
>;

/** The note that an upload is for, and who sends it. */
export interface Target {
  user: User;
  kbGuid: string;
  docGuid: string;
}

interface NoteUpload {
  fields: SentFields;
  writer: Writer;
  /** The page of a note that is neither protected nor co-edited, when it has changed. */
  html: string | undefined;
  /** Without a `hash`, a replacement under the same name shows only by its size. */
  resources: { name: string; size: number; hash?: string }[];
  /** Whether a protected note's package follows. */
  withPackage: boolean;
}

/** A record as it comes from a client. */
type SentAttachment = AttachmentFields & {
  /** The newest that the sender has read. */
  version?: number | null | undefined;
  /** The marks of the files that the sender's replaces. Without them, as from an older client, it replaces any other. */
  basedOn?: string[] | null | undefined;
};

interface Receipt {
  /** For the parts of the objects that we still need; empty when we need none. */
  key: string;
  /** The object's version now. While a change waits for its files, that is the one from before. */
  version: number;
}

type Change =
  | { kind: "note"; fields: SentFields; writer: Writer; html: string | null; kept: Resource[] }
  | { kind: "attachment"; attGuid: string; fields: SentAttachment };

/** How many marks of former files an attachment keeps. */
const MAX_REPLACED = 20;

/**
 * Takes notes and attachments in. Of two uploads the later one wins, also over a deletion. Only a body or file that names
 * those from which it was made replaces no other: its sender has to put the two together first, or keep both.
 */
export class Uploads {
  private readonly pending: PendingUploads<Change>;

  constructor(private readonly services: Needs) {
    this.pending = new PendingUploads(services.db, services.files);
  }

  /** @returns with the receipt the names of the resources that we lack. */
  note(target: Target, upload: NoteUpload): Receipt & { resources: string[] } {
    const { fields, writer, html, withPackage } = upload;
    const stored = this.writableNote(target);
    const hasBody = !isCoEdited(fields) && (fields.protected ? withPackage : html !== undefined);
    if (!hasBody) {
      return { key: "", resources: [], version: this.storeNote(target, this.withoutBody(target, fields, stored)) };
    }

    this.checkBody(target, stored, fields);
    const versionBefore = stored?.version ?? 0;
    if (fields.protected || html === undefined) {
      const change: Change = { kind: "note", fields, writer, html: null, kept: [] };
      const key = this.pending.begin(scopeOf(target), change, "document", [target.docGuid]);
      return { key, resources: [], version: versionBefore };
    }

    if (Buffer.byteLength(html) > MAX_PAGE_BYTES) throw ApiError.tooLarge("The page");
    const { kept, lacking } = this.sortResources(stored, upload.resources);
    if (lacking.length === 0) {
      const body = { type: fields.type, html, resources: kept, packageHash: null };
      return { key: "", resources: [], version: this.storeNote(target, fields, { writer, body }) };
    }
    const key = this.pending.begin(scopeOf(target), { kind: "note", fields, writer, html, kept }, "resource", lacking);
    return { key, resources: lacking, version: versionBefore };
  }

  attachment(target: Target, attGuid: string, fields: SentAttachment, withData: boolean): Receipt {
    this.noteToAttachTo(target, attGuid);
    const stored = this.services.attachments.find(target.kbGuid, attGuid);
    if (withData) {
      if (fields.dataSize > MAX_OBJECT_BYTES) throw ApiError.tooLarge("The attachment");
      checkFile(stored, fields);
      const key = this.pending.begin(scopeOf(target), { kind: "attachment", attGuid, fields }, "attachment", [attGuid]);
      return { key, version: stored?.version ?? 0 };
    }
    // Clients pass over an attachment that is refused with this code; any other code stops their whole sync.
    if (!stored) throw ApiError.noRight("rename an attachment that has no file");
    const { name, infoMd5, infoModified } = fields;
    const renamed = { ...stored.fields, name, infoMd5, infoModified };
    return { key: "", version: this.storeAttachment(target, attGuid, renamed, stored.hash) };
  }

  part(target: Target, part: Part, bytes: Uint8Array): Promise<void> {
    return this.pending.receive(scopeOf(target), part, bytes, (change, objects) =>
      this.finish(target, change, objects),
    );
  }

  dropAbandoned(): void {
    this.pending.dropAbandoned();
  }

  private finish(target: Target, change: Change, objects: Map<string, StoredFile>): void {
    const received = [...objects].map(([name, file]) => ({ name, ...file }));
    const onlyHash = received[0]?.hash ?? "";
    if (change.kind === "attachment") {
      this.storeFile(target, change.attGuid, change.fields, onlyHash);
      return;
    }
    const { fields, writer, html, kept } = change;
    const content =
      html === null
        ? { resources: [], packageHash: onlyHash }
        : { resources: [...kept, ...received], packageHash: null };
    this.storeNote(target, fields, { writer, body: { type: fields.type, html, ...content } });
  }

  /** The fields to store for a record that came alone. */
  private withoutBody({ kbGuid, docGuid }: Target, fields: SentFields, stored: Note | undefined): SentFields {
    const { documents, revisions } = this.services;
    if (isCoEdited(fields)) {
      if (!documents.has(kbGuid, docGuid))
        throw new ApiError(CODE.missing, "The note's document has not arrived", EXTERN.editorDataMissing);
      return { ...fields, ...(stored && lastEdit(stored, fields)), protected: 0 };
    }
    if (!stored || revisions.list(stored.id).length === 0) {
      throw new ApiError(CODE.missing, "The note's body has not arrived", EXTERN.noteDataMissing);
    }
    // The sender may not have seen the newest body. With its mark, its old page would pass as the present one.
    const { dataMd5, dataModified, protected: isProtected } = stored.fields;
    return { ...fields, dataMd5, dataModified, protected: isProtected };
  }

  /** Together they may be of any size: the devices refuse a picture for a full note, but two may fill one before they sync. */
  private sortResources(note: Note | undefined, listed: NoteUpload["resources"]) {
    const known = note ? this.services.revisions.resources(note.id) : new Map<string, Resource>();
    const kept: Resource[] = [];
    const lacking: string[] = [];
    for (const [name, { size, hash }] of new Map(listed.map((resource) => [resource.name, resource]))) {
      const resource = known.get(name);
      // A client lists a resource that it has not fetched yet with size 0 and no hash; asking for it would empty ours.
      const isUnchanged = hash ? hash === resource?.hash : size === resource?.size || size === 0;
      if (resource && isUnchanged && this.services.files.has(resource.hash)) kept.push(resource);
      else if (size > MAX_OBJECT_BYTES) throw ApiError.tooLarge("The file");
      else lacking.push(name);
    }
    return { kept, lacking };
  }

  /** Checks the right again: it may have been lost while the files travelled. */
  private storeNote(target: Target, sent: SentFields, revision?: { writer: Writer; body: Body }): number {
    const { db, kbs, notes, revisions, access, trash, deletions } = this.services;
    const { user, kbGuid, docGuid } = target;
    return db.transaction(() => {
      const stored = this.writableNote(target);
      if (revision) this.checkBody(target, stored, sent);
      const merged = mergeFields(stored?.fields, sent);
      // A guest writes the text. Of which kind a note is, and where it lies among its owner's others, isn't theirs to say.
      const isGuest = stored && !access.canManage(user, stored);
      const fields = isGuest ? { ...stored.fields, ...pick(merged, TEXT_FIELDS) } : merged;
      // Only a text brings back what was lost, and those made from it keep that.
      const lost = (revision && sent.restoredVersion) ?? 0;
      const restoredVersion = Math.max(stored?.fields.restoredVersion ?? 0, kbs.unknownVersions(lost) ? lost : 0);
      fields.restoredVersion = restoredVersion || undefined;
      const bodyIsKnown = stored?.fields.dataMd5 === fields.dataMd5;
      if (stored?.trashed && bodyIsKnown && stored.fields.infoMd5 === fields.infoMd5) {
        // Only a repeat of what we had before the deletion: its sender has to hear of the deletion again.
        deletions.announce(kbGuid, docGuid, "document");
        return stored.version;
      }
      if (stored?.trashed) trash.restoreNote(stored);
      deletions.forget(kbGuid, docGuid, "document");
      return notes.save(user, kbGuid, docGuid, fields, (noteId) => {
        if (!revision || (bodyIsKnown && isSameBody(revisions.latest(noteId), revision.body))) return;
        if (stored && !isMadeFrom(stored, sent)) revisions.endLineage(noteId);
        revisions.add(noteId, fields.dataMd5, revision.writer, revision.body);
      }).version;
    });
  }

  /** Compares again: somebody else's file may have arrived while this one travelled. */
  private storeFile(target: Target, attGuid: string, sent: SentAttachment, hash: string): void {
    const { attachments, deletions } = this.services;
    const { version: _, basedOn, ...fields } = sent;
    const stored = attachments.find(target.kbGuid, attGuid);
    if (stored && isFormer(stored, sent)) {
      // Its sender has to hear of the newer one, or of the deletion, again.
      if (stored.trashed) deletions.announce(target.kbGuid, attGuid, "attachment");
      else this.storeAttachment(target, attGuid, stored.fields, stored.hash);
      return;
    }
    checkFile(stored, sent);
    const former = stored && basedOn ? [...(stored.fields.replaced ?? []), stored.fields.dataMd5] : [];
    this.storeAttachment(target, attGuid, { ...fields, replaced: former.slice(-MAX_REPLACED) }, hash);
  }

  private storeAttachment(target: Target, attGuid: string, fields: AttachmentFields, hash: string): number {
    const { db, attachments, trash } = this.services;
    return db.transaction(() => {
      const note = this.noteToAttachTo(target, attGuid);
      const version = attachments.save(note, attGuid, fields, hash);
      if (note.trashed) trash.sendAttachmentsAfter(note);
      return version;
    });
  }

  /** The stored note, if there is one. */
  private writableNote({ user, kbGuid, docGuid }: Target): Note | undefined {
    const { notes, kbs, access, templates } = this.services;
    // A note under a template's guid would share that template's document.
    if (templates.get(docGuid)?.kbGuid === kbGuid) templates.require(user, docGuid, "w");
    const note = notes.find(kbGuid, docGuid);
    if (!note) kbs.require(user, kbGuid, ROLE.author);
    else if (!access.canEdit(user, note)) throw ApiError.noRight("edit this note");
    return note;
  }

  private checkBody(target: Target, stored: Note | undefined, sent: SentFields): void {
    this.checkProtection(target, stored, sent);
    if (stored && !stored.trashed && sent.basedOn && !isMadeFrom(stored, sent))
      throw new ApiError(CODE.invalidParams, "The note's text has been changed meanwhile", EXTERN.newerNoteData);
  }

  /** An encrypted note has no readable history: a guest who may write it must not take that from its owner. */
  private checkProtection({ user }: Target, stored: Note | undefined, sent: SentFields): void {
    const { access } = this.services;
    if (!stored || stored.fields.protected === sent.protected) return;
    // A text from before the note was encrypted or decrypted must not undo that. Its sender can still do the same to it.
    if (sent.changedFields?.includes("protected") === false)
      throw new ApiError(CODE.noRight, "The note was encrypted or decrypted meanwhile", EXTERN.noteProtected);
    if (!access.canManage(user, stored)) throw ApiError.noRight("encrypt this note, or decrypt it");
  }

  private noteToAttachTo(target: Target, attGuid: string): Note {
    const { attachments, deletions } = this.services;
    const { user, kbGuid, docGuid } = target;
    const note = this.writableNote(target);
    const stored = attachments.find(kbGuid, attGuid);
    if (note && (!stored || stored.noteId === note.id)) return note;
    // The note was deleted for good. Its sender learns so to drop the attachment instead of offering it for ever.
    if (!stored && deletions.find(kbGuid, docGuid, "document")) {
      deletions.log(user, { kbGuid, deletedGuid: attGuid, type: "attachment", docGuid });
    }
    throw ApiError.noRight("attach this file to this note");
  }
}

function scopeOf({ user, kbGuid, docGuid }: Target): UploadScope {
  return { userGuid: user.userGuid, kbGuid, docGuid };
}

/**
 * When somebody has last written in a co-edited note, and the mark of that. Who has only renamed or moved it may not know yet
 * that others have written since, and who has written may come late. A date that is still to come is nobody's last.
 */
function lastEdit({ fields: stored }: Note, sent: SentFields): Pick<NoteFields, "dataMd5" | "dataModified"> {
  const hasWritten = sent.basedOn || sent.dataModified > stored.dataModified;
  if (!hasWritten) return pick(stored, ["dataMd5", "dataModified"]);
  const isLater = stored.dataModified > sent.dataModified && stored.dataModified <= Date.now();
  return { dataMd5: sent.dataMd5, dataModified: isLater ? stored.dataModified : sent.dataModified };
}

/** Whether the sent body was made from the stored one, or is the same again. */
function isMadeFrom({ fields }: Note, { basedOn, dataMd5 }: SentFields): boolean {
  return fields.dataMd5 === dataMd5 || basedOn?.includes(fields.dataMd5) === true;
}

/** Whether the file was here already, and only the answer to its sender was lost: somebody has replaced it since. */
function isFormer({ fields }: Attachment, { dataMd5 }: SentAttachment): boolean {
  return dataMd5 !== fields.dataMd5 && fields.replaced?.includes(dataMd5) === true;
}

/** Files have no history: one that its sender hasn't seen must not be replaced. */
function checkFile(stored: Attachment | undefined, sent: SentAttachment): void {
  if (!stored || !sent.basedOn || isFormer(stored, sent)) return;
  // An older one than the sender has seen was put back with a backup.
  const isRestored = (sent.version ?? 0) > stored.version;
  if (!isRestored && ![...sent.basedOn, sent.dataMd5].includes(stored.fields.dataMd5))
    throw new ApiError(CODE.invalidParams, "The file has been replaced meanwhile", EXTERN.newerNoteData);
}

/** An upload whose answer was lost comes again; the history should not show it twice. */
function isSameBody(a: Body | undefined, b: Body): boolean {
  const files = ({ resources }: Body) =>
    resources
      .map(({ name, hash }) => `${hash} ${name}`)
      .toSorted()
      .join("\n");
  return a !== undefined && a.html === b.html && a.packageHash === b.packageHash && files(a) === files(b);
}
