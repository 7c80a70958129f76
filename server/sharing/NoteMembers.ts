import type { RightsWatch } from "../accounts/RightsWatch.ts";
import type { User } from "../accounts/Users.ts";
import type { Database } from "../store/Database.ts";
import type { Note } from "../notes/Notes.ts";

export type Permission = "r" | "w";

interface NoteMember {
  /** The e-mail address or mobile number that was invited. */
  memberId: string;
  /** Empty until somebody has an account under that id. */
  memberGuid: string;
  displayName: string;
  permission: Permission;
  created: number;
  modified: number;
}

/** People who were let into a single note without belonging to its knowledge base. */
export class NoteMembers {
  constructor(
    private readonly db: Database,
    private readonly rights: RightsWatch,
  ) {}

  of(note: Note): NoteMember[] {
    const sql = `SELECT memberId, coalesce(userGuid, '') AS memberGuid, coalesce(displayName, memberId) AS displayName,
      permission, noteMembers.created, modified
      FROM noteMembers LEFT JOIN users ON userId = memberId WHERE noteId = ? ORDER BY noteMembers.rowid`;
    return this.db.all(sql, note.id);
  }

  permission(note: Note, user: User): Permission | undefined {
    const sql = "SELECT permission FROM noteMembers WHERE noteId = ? AND memberId = ?";
    return this.db.get<{ permission: Permission }>(sql, note.id, user.userId)?.permission;
  }

  set(note: Note, memberId: string, permission: Permission): void {
    const row = { noteId: note.id, memberId, permission, created: Date.now(), modified: Date.now() };
    const onConflict = "ON CONFLICT DO UPDATE SET permission = excluded.permission, modified = excluded.modified";
    this.db.insert("noteMembers", row, onConflict);
    this.noteLoss(memberId);
  }

  remove(note: Note, memberId: string): void {
    this.db.run("DELETE FROM noteMembers WHERE noteId = ? AND memberId = ?", note.id, memberId);
    this.noteLoss(memberId);
  }

  removeFromAll(kbGuid: string, memberId: string): void {
    const sql = "DELETE FROM noteMembers WHERE memberId = ? AND noteId IN (SELECT id FROM notes WHERE kbGuid = ?)";
    this.db.run(sql, memberId, kbGuid);
    this.noteLoss(memberId);
  }

  private noteLoss(memberId: string): void {
    const member = this.db.get<{ userGuid: string }>("SELECT userGuid FROM users WHERE userId = ?", memberId);
    if (member) this.rights.noteLoss(member.userGuid);
  }
}
