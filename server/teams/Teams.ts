import { randomUUID } from "node:crypto";
import type { User } from "../accounts/Users.ts";
import { ApiError, CODE } from "../http/ApiError.ts";
import type { Database } from "../store/Database.ts";
import { type KnowledgeBases, ROLE } from "./KnowledgeBases.ts";

/** Roles in a team. A lower number is a stronger role. */
export const TEAM_ROLE = { owner: 0, admin: 10, hr: 100, member: 1000, guest: 10_000 } as const;

export interface Team {
  bizGuid: string;
  ownerGuid: string;
  name: string;
  tel: string;
  industry: string;
  url: string;
  created: number;
  modified: number;
}

interface TeamMember {
  userGuid: string;
  userId: string;
  alias: string;
  /** The role in the team. */
  userGroup: number;
}

/** Teams ("biz" on the wire): people who share a number of groups. */
export class Teams {
  constructor(
    private readonly db: Database,
    private readonly kbs: KnowledgeBases,
  ) {}

  get(bizGuid: string): Team | undefined {
    return this.db.get("SELECT * FROM teams WHERE bizGuid = ?", bizGuid);
  }

  of(user: User): Team[] {
    const sql = "SELECT teams.* FROM teamMembers JOIN teams USING (bizGuid) WHERE userGuid = ? ORDER BY teams.rowid";
    return this.db.all(sql, user.userGuid);
  }

  /** Transfer and deletion name no team, which is why a user owns one at most. */
  ownedBy(user: User): Team | undefined {
    return this.of(user).find((team) => team.ownerGuid === user.userGuid);
  }

  /** Infinity for an outsider. */
  role({ userGuid }: Pick<User, "userGuid">, bizGuid: string): number {
    const sql = "SELECT role FROM teamMembers WHERE bizGuid = ? AND userGuid = ?";
    return this.db.get<{ role: number }>(sql, bizGuid, userGuid)?.role ?? Infinity;
  }

  /** @throws ApiError noRight unless the user has the role `weakest` or a stronger one. */
  require(user: User, bizGuid: string, weakest: number = TEAM_ROLE.guest): Team {
    const team = this.get(bizGuid);
    if (!team) throw ApiError.missing("The team");
    if (this.role(user, bizGuid) > weakest) throw ApiError.noRight("do this in this team");
    return team;
  }

  create(owner: User, name: string, tel = "", industry = ""): Team {
    if (this.ownedBy(owner)) throw ApiError.invalid("You already own a team");
    const times = { created: Date.now(), modified: Date.now() };
    const team = { bizGuid: randomUUID(), ownerGuid: owner.userGuid, name, tel, industry, url: "", ...times };
    this.db.transaction(() => {
      this.db.insert("teams", team);
      this.db.insert("teamMembers", { bizGuid: team.bizGuid, userGuid: owner.userGuid, role: TEAM_ROLE.owner });
    });
    return team;
  }

  update(team: Team): void {
    this.db.upsert("teams", { ...team, modified: Date.now() });
  }

  remove({ bizGuid }: Team): void {
    if (this.kbs.ofTeam(bizGuid).length > 0) throw new ApiError(CODE.teamHasGroups, "The team still has groups");
    this.db.transaction(() => {
      this.db.run("DELETE FROM teams WHERE bizGuid = ?", bizGuid);
      this.db.run("DELETE FROM certs WHERE ownerGuid = ?", bizGuid);
    });
  }

  /** The former owner stays as an administrator. */
  transfer(team: Team, receiver: User): void {
    this.requireMember(team, receiver.userGuid);
    if (this.ownedBy(receiver)) throw ApiError.invalid("The receiver already owns a team");
    const { bizGuid } = team;
    this.db.transaction(() => {
      this.db.upsert("teamMembers", { bizGuid, userGuid: team.ownerGuid, role: TEAM_ROLE.admin });
      this.db.upsert("teamMembers", { bizGuid, userGuid: receiver.userGuid, role: TEAM_ROLE.owner });
      this.update({ ...team, ownerGuid: receiver.userGuid });
    });
  }

  members(bizGuid: string): TeamMember[] {
    const sql = `SELECT userGuid, userId, coalesce(alias, displayName) AS alias, role AS userGroup
      FROM teamMembers JOIN users USING (userGuid) WHERE bizGuid = ? ORDER BY teamMembers.rowid`;
    return this.db.all(sql, bizGuid);
  }

  /** Somebody who is a member already keeps their role. */
  add(bizGuid: string, userGuid: string, role: number): void {
    this.db.insert("teamMembers", { bizGuid, userGuid, role }, "ON CONFLICT DO NOTHING");
  }

  setRole(team: Team, userGuid: string, role: number): void {
    this.requireMember(team, userGuid);
    if (userGuid === team.ownerGuid) throw ApiError.noRight("change the owner's role");
    this.db.upsert("teamMembers", { bizGuid: team.bizGuid, userGuid, role });
  }

  setAlias(team: Team, userGuid: string, alias: string): void {
    this.requireMember(team, userGuid);
    this.db.transaction(() => {
      const sql = "UPDATE teamMembers SET alias = ? WHERE bizGuid = ? AND userGuid = ?";
      this.db.run(sql, alias, team.bizGuid, userGuid);
      for (const kb of this.kbs.ofTeam(team.bizGuid)) this.kbs.nextVersion(kb.kbGuid, "userVersion");
    });
  }

  /** Takes the user out of the team's groups too. Groups that they owned pass to the team's owner. */
  removeMember(team: Team, userGuid: string): void {
    if (userGuid === team.ownerGuid) throw ApiError.noRight("remove the owner");
    this.db.transaction(() => {
      this.db.run("DELETE FROM teamMembers WHERE bizGuid = ? AND userGuid = ?", team.bizGuid, userGuid);
      for (const kb of this.kbs.ofTeam(team.bizGuid)) {
        this.kbs.setRole(kb.kbGuid, userGuid, ROLE.none);
        if (kb.ownerGuid !== userGuid) continue;
        this.kbs.update({ ...kb, ownerGuid: team.ownerGuid });
        this.kbs.setRole(kb.kbGuid, team.ownerGuid, ROLE.admin);
      }
    });
  }

  private requireMember(team: Team, userGuid: string): void {
    if (this.role({ userGuid }, team.bizGuid) === Infinity) throw ApiError.missing("The team member");
  }
}
