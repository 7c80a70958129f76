import { z } from "zod";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { nameField, textField } from "../http/fields.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";
import { roleField } from "./groupRoutes.ts";
import { TeamLog } from "./TeamLog.ts";
import { type Team, TEAM_ROLE } from "./Teams.ts";

const ASSIGNABLE_ROLES = [TEAM_ROLE.admin, TEAM_ROLE.hr, TEAM_ROLE.member, TEAM_ROLE.guest];
const teamRole = roleField(ASSIGNABLE_ROLES);
const inTeam = z.object({ bizGuid: z.string() });
const creation = z.object({ bizName: nameField, bizTel: textField, industry: z.coerce.string().optional() });
const change = inTeam.extend({ bizName: nameField.optional(), url: z.string().max(255).optional() });
const additions = inTeam.extend({ users: z.array(z.object({ userId: z.string(), userGroup: teamRole })) });
const roleChanges = inTeam.extend({ bizUsers: z.array(z.object({ userGuid: z.string(), userGroup: teamRole })) });
const removals = inTeam.extend({ users: z.array(z.string()) });
const aliasChange = inTeam.extend({ userGuid: z.string(), userAlias: nameField });

/** Teams and their members. */
export function mountTeams({ db, users, sessions, teams, certs }: Services, router: Router): void {
  const log = new TeamLog(db);

  function record(user: User, team: Team): object {
    const isEncrypt = certs.get(team.bizGuid) !== undefined;
    return { ...team, status: 0, isEncrypt, userRole: teams.role(user, team.bizGuid) };
  }

  function ownedTeam(call: Call): Team {
    const team = teams.ownedBy(sessions.user(call));
    if (!team) throw ApiError.noRight("do this: you own no team");
    return team;
  }

  /** The body of a call that only the team's administrators may make, and the team that it names. */
  async function administer<Body extends { bizGuid: string }>(call: Call, schema: z.ZodType<Body>) {
    const user = sessions.user(call);
    const body = await call.json(schema);
    return { user, body, team: teams.require(user, body.bizGuid, TEAM_ROLE.admin) };
  }

  router.get("/as/user/bizs", (call) => {
    const user = sessions.user(call);
    return teams.of(user).map((team) => record(user, team));
  });

  router.get("/as/biz/info", (call) => {
    const user = sessions.user(call);
    return record(user, teams.require(user, call.query("bizGuid")));
  });

  router.get("/as/biz/log", (call) =>
    log.list(teams.require(sessions.user(call), call.query("bizGuid"), TEAM_ROLE.admin).bizGuid),
  );

  router.get("/as/biz/config", (call) => ({
    canCreateBiz: !teams.ownedBy(sessions.user(call)),
    userGroups: ASSIGNABLE_ROLES,
  }));

  router.post("/as/biz/create", async (call) => {
    const user = sessions.user(call);
    const { bizName, bizTel, industry } = await call.json(creation);
    return record(user, teams.create(user, bizName, bizTel, industry));
  });

  router.put("/as/biz/update", async (call) => {
    const { user, body, team } = await administer(call, change);
    log.record(team.bizGuid, user, "update", () => {
      teams.update({ ...team, name: body.bizName ?? team.name, url: body.url ?? team.url });
      return [];
    });
  });

  router.put("/as/biz/transfer", async (call) => {
    const { receiverUserId } = await call.json(z.object({ receiverUserId: z.string() }));
    const [team, receiver] = [ownedTeam(call), users.ensure(receiverUserId)];
    log.record(team.bizGuid, sessions.user(call), "transfer", () => {
      teams.transfer(team, receiver);
      return [receiver.userGuid];
    });
  });

  router.delete("/as/biz", (call) => teams.remove(ownedTeam(call)));

  router.get("/as/biz/get_users", (call) =>
    teams.members(teams.require(sessions.user(call), call.query("bizGuid")).bizGuid),
  );

  router.post("/as/biz/add_users", async (call) => {
    const { user, body, team } = await administer(call, additions);
    const added = body.users.map(({ userId, userGroup }) => ({ userGuid: users.ensure(userId).userGuid, userGroup }));
    log.record(team.bizGuid, user, "addUsers", () => {
      for (const { userGuid, userGroup } of added) teams.add(team.bizGuid, userGuid, userGroup);
      return added.map(({ userGuid }) => userGuid);
    });
  });

  router.put("/as/biz/update_user", async (call) => {
    const { user, body, team } = await administer(call, roleChanges);
    log.record(team.bizGuid, user, "updateUsers", () => {
      for (const { userGuid, userGroup } of body.bizUsers) teams.setRole(team, userGuid, userGroup);
      return body.bizUsers.map(({ userGuid }) => userGuid);
    });
  });

  router.post("/as/biz/delete_users", async (call) => {
    const { user, body, team } = await administer(call, removals);
    const removed = body.users.map((member) => users.ensure(member).userGuid);
    log.record(team.bizGuid, user, "deleteUsers", () => {
      for (const userGuid of removed) teams.removeMember(team, userGuid);
      return removed;
    });
  });

  router.put("/as/biz/user_alias", async (call) => {
    const user = sessions.user(call);
    const { bizGuid, userGuid, userAlias } = await call.json(aliasChange);
    const team = teams.require(user, bizGuid, userGuid === user.userGuid ? TEAM_ROLE.guest : TEAM_ROLE.admin);
    teams.setAlias(team, userGuid, userAlias);
  });
}
