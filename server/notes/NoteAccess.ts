import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import type { Services } from "../Services.ts";
import { ROLE } from "../teams/KnowledgeBases.ts";
import type { Permission } from "../sharing/NoteMembers.ts";
import type { Note } from "./Notes.ts";

type Needs = Pick<Services, "sessions" | "kbs" | "notes" | "noteMembers" | "params" | "deletions" | "templates">;

/** Who may do what with a note: by their role in its knowledge base, or as a member of the note. */
export class NoteAccess {
  constructor(private readonly services: Needs) {}

  /** Deleting and sharing are for the knowledge base's editors and for the author who made the note. */
  canManage(user: User, note: Note): boolean {
    const weakest = note.ownerGuid === user.userGuid ? ROLE.author : ROLE.editor;
    return this.services.kbs.role(user, note.kbGuid) <= weakest;
  }

  canEdit(user: User, note: Note): boolean {
    return this.canManage(user, note) || (!note.trashed && this.services.noteMembers.permission(note, user) === "w");
  }

  canRead(user: User, note: Note): boolean {
    const { kbs, noteMembers } = this.services;
    if (kbs.role(user, note.kbGuid) <= ROLE.reader) return true;
    return !note.trashed && noteMembers.permission(note, user) !== undefined;
  }

  /** Opens the note's web page to everybody, and nothing else: not its members, its comments or its history. */
  isPublic(note: Note): boolean {
    return !note.trashed && this.services.params.value(note, "DOCUMENT_PUBLIC") === "1";
  }

  /**
   * What the user may do in the editor; undefined for nothing. A new note's document reaches us before its record,
   * so whoever may create notes may write under a guid that we don't know.
   */
  permission(user: User, kbGuid: string, docGuid: string): Permission | undefined {
    const { notes, kbs, templates, deletions } = this.services;
    const note = notes.find(kbGuid, docGuid);
    if (note) {
      if (!note.trashed && this.canEdit(user, note)) return "w";
      return this.canRead(user, note) ? "r" : undefined;
    }
    if (templates.isBuiltInDocument(kbGuid, docGuid)) return "r";
    const template = templates.get(docGuid);
    if (template?.kbGuid === kbGuid) return templates.permission(user, template);
    return kbs.role(user, kbGuid) <= ROLE.author && !deletions.find(kbGuid, docGuid, "document") ? "w" : undefined;
  }

  /** Also for a new note, whose record we don't know yet. */
  isOnlyWriter(user: User, kbGuid: string, docGuid: string): boolean {
    const { notes, kbs, noteMembers } = this.services;
    const note = notes.find(kbGuid, docGuid);
    const members = note ? noteMembers.of(note) : [];
    return (
      this.permission(user, kbGuid, docGuid) === "w" &&
      kbs.members(kbGuid).every(({ userGuid, role }) => userGuid === user.userGuid || role > ROLE.author) &&
      members.every(({ memberId, permission }) => memberId === user.userId || permission !== "w")
    );
  }

  /** @throws ApiError missing, also for a note in the trash; noRight. */
  read(user: User, kbGuid: string, docGuid: string): Note {
    const note = this.readAlsoInTrash(user, kbGuid, docGuid);
    if (note.trashed) throw ApiError.missing("The note");
    return note;
  }

  readAlsoInTrash(user: User, kbGuid: string, docGuid: string): Note {
    const note = this.services.notes.find(kbGuid, docGuid);
    if (note && this.canRead(user, note)) return note;
    this.services.kbs.require(user, kbGuid); // Outsiders don't learn which notes exist.
    throw ApiError.missing("The note");
  }

  /** The caller of a route with ":kbGuid" and ":docGuid", and that note, once the caller's right is checked. */
  open(call: Call, right: "read" | "edit" | "manage"): { user: User; note: Note } {
    const user = this.services.sessions.user(call);
    const note = this.read(user, call.param("kbGuid"), call.param("docGuid"));
    const isAllowed = right === "read" || (right === "edit" ? this.canEdit(user, note) : this.canManage(user, note));
    if (!isAllowed) throw ApiError.noRight(`${right} this note`);
    return { user, note };
  }
}
