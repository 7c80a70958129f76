import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import { MESSAGE_TYPE } from "../messages/Messages.ts";
import type { Services } from "../Services.ts";
import type { Invite } from "./Invites.ts";
import { type Kb, ROLE } from "./KnowledgeBases.ts";
import { type Team, TEAM_ROLE } from "./Teams.ts";

/** How people enter and leave groups, who may decide that, and who is told. */
export class Membership {
  constructor(
    private readonly services: Pick<
      Services,
      "db" | "users" | "kbs" | "teams" | "invites" | "noteMembers" | "messages"
    >,
  ) {}

  /** A team's administrators look after its groups, also after those whose notes they can't read. */
  requireRole(user: User, kbGuid: string, weakest: number): Kb {
    const { kbs, teams } = this.services;
    const kb = kbs.ensure(kbGuid);
    const leadsTeam = kb.bizGuid !== null && teams.role(user, kb.bizGuid) <= TEAM_ROLE.admin;
    return leadsTeam ? kb : kbs.require(user, kbGuid, weakest);
  }

  administeredGroup(user: User, kbGuid: string): Kb {
    const kb = this.requireRole(user, kbGuid, ROLE.admin);
    if (kb.type === "person") throw ApiError.noRight("do this with a personal knowledge base");
    return kb;
  }

  /** Whoever enters a team's group enters the team. A newcomer gets a message, unless they came in by themselves. */
  setRole(by: User, kb: Kb, member: User, role: number): void {
    const { db, kbs, teams, invites } = this.services;
    if (member.userGuid === kb.ownerGuid && role !== ROLE.admin) throw ApiError.noRight("change the owner's role");
    const isNewcomer = role !== ROLE.none && kbs.role(member, kb.kbGuid) === ROLE.none;
    db.transaction(() => {
      if (kb.bizGuid && role !== ROLE.none) teams.add(kb.bizGuid, member.userGuid, TEAM_ROLE.member);
      kbs.setRole(kb.kbGuid, member.userGuid, role);
      if (role !== ROLE.none) invites.noteEntry(kb.kbGuid, member.userGuid);
      else if (by.userGuid !== member.userGuid) this.shutOut(kb, member);
      if (isNewcomer && by.userGuid !== member.userGuid) this.tell(by, member, kb, MESSAGE_TYPE.joined);
    });
  }

  removeFromTeam(team: Team, member: User): void {
    const { db, kbs, teams } = this.services;
    db.transaction(() => {
      teams.removeMember(team, member.userGuid);
      for (const kb of kbs.ofTeam(team.bizGuid)) this.shutOut(kb, member);
    });
  }

  /** A member keeps their role, and asking twice troubles the administrators once. */
  follow(invite: Invite, user: User): "joined" | "requested" {
    const { db, users, kbs, invites } = this.services;
    const kb = kbs.ensure(invite.kbGuid);
    if (kbs.role(user, kb.kbGuid) !== ROLE.none) return "joined";
    if (!invites.needsPermit(invite, user)) {
      this.setRole(user, kb, user, invite.userRole);
      return "joined";
    }
    if (invites.requestedRole(kb.kbGuid, user.userGuid) !== undefined) return "requested";
    db.transaction(() => {
      invites.addRequest(invite, user.userGuid);
      for (const { userGuid, role } of kbs.members(kb.kbGuid)) {
        if (role === ROLE.admin) this.tell(user, users.ensure(userGuid), kb, MESSAGE_TYPE.joinRequest);
      }
    });
    return "requested";
  }

  /** Of somebody who was removed, neither the group's link nor an invitation to one of its notes holds any more. */
  private shutOut({ kbGuid }: Kb, { userGuid, userId }: User): void {
    this.services.invites.noteRemoval(kbGuid, userGuid);
    this.services.noteMembers.removeFromAll(kbGuid, userId);
  }

  private tell(sender: User, receiver: User, { name, kbGuid, bizGuid }: Kb, type: number): void {
    const subject = { kb_guid: kbGuid, biz_guid: bizGuid ?? undefined };
    this.services.messages.send(sender, receiver, name, { type, body: name }, subject);
  }
}
