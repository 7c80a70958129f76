import { randomBytes } from "node:crypto";
import type { User } from "../accounts/Users.ts";
import type { Database } from "../store/Database.ts";

const SCHEMA_STEPS = [
  `CREATE TABLE invites (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    kbGuid TEXT NOT NULL UNIQUE REFERENCES kbs ON DELETE CASCADE,
    code TEXT NOT NULL UNIQUE,
    userRole INTEGER NOT NULL,
    needAdminPermit INTEGER NOT NULL,
    active INTEGER NOT NULL
  );
  CREATE TABLE joinRequests (
    kbGuid TEXT NOT NULL REFERENCES kbs ON DELETE CASCADE,
    userGuid TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    userRole INTEGER NOT NULL,
    PRIMARY KEY (kbGuid, userGuid)
  );`,
  `CREATE TABLE removals (
    kbGuid TEXT NOT NULL REFERENCES kbs ON DELETE CASCADE,
    userGuid TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
    time INTEGER NOT NULL,
    PRIMARY KEY (kbGuid, userGuid)
  );`,
];

/** A group's invitation link. */
export interface Invite {
  id: number;
  kbGuid: string;
  /** The secret in the link's address. */
  code: string;
  /** Given to those who join through it. */
  userRole: number;
  needAdminPermit: number;
  active: number;
}

function newInviteCode(): string {
  return randomBytes(16).toString("hex");
}

/**
 * Invitation links, one per group at most, the requests made through them that wait for an administrator, and who was
 * removed from which group.
 */
export class Invites {
  constructor(private readonly db: Database) {
    db.migrate("invites", SCHEMA_STEPS);
  }

  find(column: "id" | "kbGuid" | "code", value: string | number): Invite | undefined {
    return this.db.get(`SELECT * FROM invites WHERE ${column} = ?`, value);
  }

  /** An existing link keeps its address. */
  activate(kbGuid: string, userRole: number, needAdminPermit: number): void {
    const onConflict = `ON CONFLICT (kbGuid) DO UPDATE
      SET userRole = excluded.userRole, needAdminPermit = excluded.needAdminPermit, active = 1`;
    this.db.insert("invites", { kbGuid, code: newInviteCode(), userRole, needAdminPermit, active: 1 }, onConflict);
  }

  update({ id, userRole, needAdminPermit, active }: Omit<Invite, "code">): void {
    const sql = "UPDATE invites SET userRole = ?, needAdminPermit = ?, active = ? WHERE id = ?";
    this.db.run(sql, userRole, needAdminPermit, active, id);
  }

  /**
   * Whether an administrator has to agree. Somebody who was removed may still have an open link, and could follow it with
   * a new account. So all accounts that were made since then have to ask, too.
   */
  needsPermit({ kbGuid, needAdminPermit }: Invite, { userGuid, created }: User): boolean {
    const sql = "SELECT 1 AS n FROM removals WHERE kbGuid = ? AND (userGuid = ? OR time <= ?)";
    return needAdminPermit === 1 || this.db.number(sql, kbGuid, userGuid, created) === 1;
  }

  noteRemoval(kbGuid: string, userGuid: string): void {
    this.removeRequest(kbGuid, userGuid);
    this.db.upsert("removals", { kbGuid, userGuid, time: Date.now() });
  }

  noteEntry(kbGuid: string, userGuid: string): void {
    this.removeRequest(kbGuid, userGuid);
    this.db.run("DELETE FROM removals WHERE kbGuid = ? AND userGuid = ?", kbGuid, userGuid);
  }

  /** Whether somebody who was removed may have the group's present link. */
  isKnownOutside(kbGuid: string): boolean {
    return this.db.number("SELECT EXISTS (SELECT 1 FROM removals WHERE kbGuid = ?) AS n", kbGuid) === 1;
  }

  /** Ends the present link. */
  renewCode(kbGuid: string): string {
    const code = newInviteCode();
    this.db.transaction(() => {
      this.db.run("UPDATE invites SET code = ? WHERE kbGuid = ?", code, kbGuid);
      this.db.run("DELETE FROM removals WHERE kbGuid = ?", kbGuid);
    });
    return code;
  }

  /** The role that the user waits to be given, if they have asked to join. */
  requestedRole(kbGuid: string, userGuid: string): number | undefined {
    const sql = "SELECT userRole FROM joinRequests WHERE kbGuid = ? AND userGuid = ?";
    return this.db.get<{ userRole: number }>(sql, kbGuid, userGuid)?.userRole;
  }

  addRequest({ kbGuid, userRole }: Invite, userGuid: string): void {
    this.db.insert("joinRequests", { kbGuid, userGuid, userRole });
  }

  removeRequest(kbGuid: string, userGuid: string): void {
    this.db.run("DELETE FROM joinRequests WHERE kbGuid = ? AND userGuid = ?", kbGuid, userGuid);
  }

  removeRequestsOf(userGuid: string): void {
    this.db.run("DELETE FROM joinRequests WHERE userGuid = ?", userGuid);
  }
}
