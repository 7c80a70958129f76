import { setImmediate as nextTurn } from "node:timers/promises";
import { chunk } from "es-toolkit";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Attachment } from "../notes/Attachments.ts";
import type { Note } from "../notes/Notes.ts";
import type { Services } from "../Services.ts";
import { ROLE } from "../teams/KnowledgeBases.ts";
import type { Deletion } from "./Deletions.ts";

/** Clients log a note's attachments as deletions of their own, within moments of the note's. */
const TOGETHER_MS = 5000;
/** Between two batches the server answers others. */
const BATCH_SIZE = 100;

type Needs = Pick<Services, "db" | "kbs" | "notes" | "attachments" | "tags" | "params" | "deletions" | "access">;

type DeletionRequest = Pick<Deletion, "kbGuid" | "deletedGuid" | "type" | "folder" | "clientType" | "clientTime">;

/** Deleting, recovering, and deleting for good. Tags have no trash. */
export class Trash {
  constructor(private readonly services: Needs) {}

  /**
   * Deleting what is already gone is no fault.
   * @returns false when the user lacks the right, or the note has left the folder with which it was to go. The object
   * then gets a new version, and so returns to their device.
   */
  delete(user: User, request: DeletionRequest): boolean {
    return this.services.db.transaction(() => {
      if (request.type === "document") return this.deleteNote(user, request);
      return request.type === "attachment" ? this.deleteAttachment(user, request) : this.deleteTag(user, request);
    });
  }

  /** All or nothing. What is not in the trash is passed over, so that a call can be repeated. */
  recover(user: User, kbGuid: string, guids: string[]): void {
    this.forEachTrashed(user, kbGuid, guids, (note, attachment) => {
      if (!attachment) this.restoreNote(note);
      else if (note.trashed) throw ApiError.invalid("Recover the attachment's note first");
      else this.restoreAttachment(note, attachment);
    });
  }

  deleteForGood(user: User, kbGuid: string, guids: string[]): void {
    const { notes, attachments } = this.services;
    this.forEachTrashed(user, kbGuid, guids, (note, attachment) =>
      attachment ? attachments.remove(attachment) : notes.remove(note),
    );
  }

  /** An author empties it of their own notes and leaves the others'. What a stop of the server leaves can be emptied again. */
  async empty(user: User, kbGuid: string): Promise<void> {
    const { kbs, deletions, notes, access } = this.services;
    kbs.require(user, kbGuid, ROLE.author);
    const entries = [...deletions.recoverable(kbGuid, "attachment"), ...deletions.recoverable(kbGuid, "document")];
    const guids = entries.flatMap(({ deletedGuid, docGuid }) => {
      const note = notes.find(kbGuid, docGuid ?? deletedGuid);
      return note && access.canManage(user, note) ? [deletedGuid] : [];
    });
    for (const part of chunk(guids, BATCH_SIZE)) {
      this.deleteForGood(user, kbGuid, part);
      await nextTurn();
    }
  }

  /** Brings the note back under a new version, with its parameters and the attachments that went with it. */
  restoreNote(note: Note): void {
    const { notes, attachments, params, deletions } = this.services;
    const { kbGuid, docGuid } = note;
    const deletedAt = deletions.find(kbGuid, docGuid, "document")?.clientTime ?? 0;
    for (const attachment of attachments.of(note)) {
      const clientTime = deletions.find(kbGuid, attachment.attGuid, "attachment")?.clientTime ?? deletedAt;
      if (Math.abs(clientTime - deletedAt) <= TOGETHER_MS) this.restoreAttachment(note, attachment);
    }
    deletions.forget(kbGuid, docGuid, "document");
    notes.setTrashed(note, false);
    notes.announce(note);
    params.announce(note);
  }

  /** The attachments of a note in the trash are there too, also those that the deleting device never saw. */
  sendAttachmentsAfter(note: Note): void {
    const { attachments, deletions } = this.services;
    const deletion = deletions.find(note.kbGuid, note.docGuid, "document");
    if (!deletion) return;
    for (const attachment of attachments.of(note).filter(({ trashed }) => !trashed)) {
      attachments.moveToTrash(attachment);
      const entry = {
        ...deletion,
        type: "attachment",
        deletedGuid: attachment.attGuid,
        docGuid: note.docGuid,
      } as const;
      deletions.log({ userGuid: deletion.operatorGuid }, entry);
    }
  }

  private deleteNote(user: User, request: DeletionRequest): boolean {
    const { notes, access, deletions, params } = this.services;
    const note = notes.find(request.kbGuid, request.deletedGuid);
    if (!note || note.trashed) return true;
    if (!access.canManage(user, note) || hasLeft(note, request)) {
      notes.announce(note);
      params.announce(note);
      return false;
    }
    notes.setTrashed(note, true);
    deletions.log(user, request);
    this.sendAttachmentsAfter(note);
    return true;
  }

  private deleteAttachment(user: User, request: DeletionRequest): boolean {
    const { notes, attachments, access, deletions } = this.services;
    const attachment = attachments.find(request.kbGuid, request.deletedGuid);
    if (!attachment || attachment.trashed) return true;
    const note = notes.byId(attachment.noteId);
    if (!access.canEdit(user, note) || (!note.trashed && hasLeft(note, request))) {
      this.restoreAttachment(note, attachment);
      return false;
    }
    attachments.moveToTrash(attachment);
    deletions.log(user, { ...request, docGuid: note.docGuid });
    return true;
  }

  private deleteTag(user: User, request: DeletionRequest): boolean {
    const { kbs, tags, deletions } = this.services;
    const tag = tags.find(request.kbGuid, request.deletedGuid);
    if (!tag) return true;
    if (kbs.role(user, tag.kbGuid) > ROLE.super) {
      tags.save(tag);
      return false;
    }
    tags.remove(tag.kbGuid, tag.tagGuid);
    deletions.log(user, request);
    return true;
  }

  private restoreAttachment(note: Note, { attGuid, fields, hash }: Attachment): void {
    this.services.attachments.save(note, attGuid, fields, hash);
  }

  private forEachTrashed(
    user: User,
    kbGuid: string,
    guids: string[],
    act: (note: Note, attachment: Attachment | undefined) => void,
  ): void {
    const { db, kbs, notes, attachments, access } = this.services;
    kbs.require(user, kbGuid, ROLE.author);
    db.transaction(() => {
      for (const guid of guids) {
        const attachment = attachments.find(kbGuid, guid);
        const note = notes.find(kbGuid, attachment?.docGuid ?? guid);
        if (!note || !(attachment ?? note).trashed) continue;
        if (!access.canManage(user, note)) throw ApiError.noRight("do this with somebody else's note");
        act(note, attachment);
      }
    });
  }
}

/** Another device has taken the note out of the folder before that was deleted. */
function hasLeft({ fields }: Note, { folder }: DeletionRequest): boolean {
  return !fields.category.startsWith(folder);
}
