import { randomUUID } from "node:crypto";
import type { RightsWatch } from "../accounts/RightsWatch.ts";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { ChangeClock, NumberGap } from "../store/ChangeClock.ts";
import type { Database } from "../store/Database.ts";
import type { KeyValues } from "../store/KeyValues.ts";

/** Roles in a knowledge base. A lower number is a stronger role. */
export const ROLE = { admin: 0, super: 10, editor: 50, author: 100, reader: 1000, none: 10_000 } as const;

const NO_VERSIONS = {
  docVersion: 0,
  attVersion: 0,
  tagVersion: 0,
  paramVersion: 0,
  deletedVersion: 0,
  styleVersion: 0,
  userVersion: 0,
};

type VersionKind = keyof typeof NO_VERSIONS;

export interface Kb {
  kbGuid: string;
  bizGuid: string | null;
  ownerGuid: string;
  type: "person" | "group" | "biz";
  name: string;
  note: string;
  isEncrypt: number;
  offlineRead: number;
  /** 100 for a group that clients list among the shared ones, else 0. */
  share: number;
  created: number;
  modified: number;
}

export type GroupOptions = Pick<Kb, "name"> &
  Partial<Pick<Kb, "bizGuid" | "note" | "isEncrypt" | "offlineRead" | "share">>;

interface KbMember {
  userGuid: string;
  userId: string;
  /** The name in the team, else the account's own. */
  alias: string;
  role: number;
}

/** Knowledge bases, who belongs to them in which role, and their version counters. */
export class KnowledgeBases {
  constructor(
    private readonly db: Database,
    private readonly keyValues: KeyValues,
    private readonly clock: ChangeClock,
    private readonly rights: RightsWatch,
  ) {}

  get(kbGuid: string): Kb | undefined {
    return this.db.get("SELECT * FROM kbs WHERE kbGuid = ?", kbGuid);
  }

  ensure(kbGuid: string): Kb {
    const kb = this.get(kbGuid);
    if (!kb) throw ApiError.missing("The knowledge base");
    return kb;
  }

  /** All that the user belongs to, the personal one included. */
  of(user: User): Kb[] {
    const sql = "SELECT kbs.* FROM kbMembers JOIN kbs USING (kbGuid) WHERE userGuid = ? ORDER BY kbs.rowid";
    return this.db.all(sql, user.userGuid);
  }

  ofTeam(bizGuid: string): Kb[] {
    return this.db.all("SELECT * FROM kbs WHERE bizGuid = ? ORDER BY rowid", bizGuid);
  }

  role({ userGuid }: Pick<User, "userGuid">, kbGuid: string): number {
    const sql = "SELECT role FROM kbMembers WHERE kbGuid = ? AND userGuid = ?";
    return this.db.get<{ role: number }>(sql, kbGuid, userGuid)?.role ?? ROLE.none;
  }

  /** @throws ApiError noRight unless the user has the role `weakest` or a stronger one. */
  require(user: User, kbGuid: string, weakest: number = ROLE.reader): Kb {
    const kb = this.ensure(kbGuid);
    if (this.role(user, kbGuid) > weakest) throw ApiError.noRight("do this in this knowledge base");
    return kb;
  }

  createPersonal(owner: User): void {
    this.insert(owner, owner.kbGuid, "person", { name: "" });
    this.keyValues.set(owner.kbGuid, "folders", "/My Notes/");
    this.keyValues.set(owner.kbGuid, "folders_pos", JSON.stringify({ "/My Notes/": 1 }));
  }

  createGroup(owner: User, options: GroupOptions): Kb {
    return this.insert(owner, randomUUID(), options.bizGuid ? "biz" : "group", options);
  }

  update(kb: Kb): void {
    this.db.upsert("kbs", { ...kb, modified: Date.now() });
  }

  /** Its notes, tags and members go with it. */
  remove(kbGuid: string): void {
    this.db.run("DELETE FROM kbs WHERE kbGuid = ?", kbGuid);
    this.keyValues.clear(kbGuid);
  }

  members(kbGuid: string): KbMember[] {
    const sql = `SELECT users.userGuid, userId, coalesce(alias, displayName) AS alias, kbMembers.role
      FROM kbMembers JOIN users USING (userGuid) JOIN kbs ON kbs.kbGuid = kbMembers.kbGuid
      LEFT JOIN teamMembers ON teamMembers.bizGuid = kbs.bizGuid AND teamMembers.userGuid = users.userGuid
      WHERE kbMembers.kbGuid = ? ORDER BY kbMembers.rowid`;
    return this.db.all(sql, kbGuid);
  }

  /** The role `none` takes the user out. */
  setRole(kbGuid: string, userGuid: string, role: number): void {
    this.db.transaction(() => {
      if (role === ROLE.none) this.db.run("DELETE FROM kbMembers WHERE kbGuid = ? AND userGuid = ?", kbGuid, userGuid);
      else this.db.upsert("kbMembers", { kbGuid, userGuid, role });
      this.nextVersion(kbGuid, "userVersion");
    });
    this.rights.noteLoss(userGuid);
  }

  /** Call in the transaction that stores the change, so that no client's cursor can pass a change unseen. */
  nextVersion(kbGuid: string, kind: VersionKind): number {
    const sql = "SELECT version AS n FROM counters WHERE kbGuid = ? AND kind = ?";
    const version = this.clock.next(this.db.number(sql, kbGuid, kind));
    this.db.upsert("counters", { kbGuid, kind, version });
    return version;
  }

  /** Given a version that a device has seen: the versions that the device may know and we don't. */
  unknownVersions(seen: number): NumberGap | undefined {
    return this.clock.gapAround(seen);
  }

  versions(kbGuid: string): Record<VersionKind, number> {
    const sql = "SELECT kind, version FROM counters WHERE kbGuid = ?";
    const versions = { ...NO_VERSIONS };
    for (const row of this.db.all<{ kind: VersionKind; version: number }>(sql, kbGuid)) {
      versions[row.kind] = row.version;
    }
    return versions;
  }

  private insert({ userGuid }: User, kbGuid: string, type: Kb["type"], options: GroupOptions): Kb {
    const { name, bizGuid = null, note = "", isEncrypt = 0, offlineRead = 1, share = 0 } = options;
    const times = { created: Date.now(), modified: Date.now() };
    const kb = { kbGuid, bizGuid, ownerGuid: userGuid, type, name, note, isEncrypt, offlineRead, share, ...times };
    this.db.transaction(() => {
      this.db.insert("kbs", kb);
      this.setRole(kbGuid, userGuid, ROLE.admin);
    });
    return kb;
  }
}
