import { z } from "zod";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { lineField, nameField, textField } from "../http/fields.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";
import { roleField } from "./groupRoutes.ts";
import { type Team, TEAM_ROLE } from "./Teams.ts";

const teamRole = roleField([TEAM_ROLE.admin, TEAM_ROLE.hr, TEAM_ROLE.member, TEAM_ROLE.guest]);
const inTeam = z.object({ bizGuid: z.string() });
const creation = z.object({
  bizName: nameField,
  bizTel: textField,
  industry: z.coerce.string().pipe(lineField).optional(),
});
const change = inTeam.extend({ bizName: nameField.optional(), url: z.string().max(255).optional() });
const additions = inTeam.extend({ users: z.array(z.object({ userId: z.string(), userGroup: teamRole })) });
const roleChanges = inTeam.extend({ bizUsers: z.array(z.object({ userGuid: z.string(), userGroup: teamRole })) });
const removals = inTeam.extend({ users: z.array(z.string()) });
const aliasChange = inTeam.extend({ userGuid: z.string(), userAlias: nameField });

/** Teams and their members. */
export function mountTeams({ db, users, sessions, teams, certs, membership }: Services, router: Router): void {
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
    return { body, team: teams.require(user, body.bizGuid, TEAM_ROLE.admin) };
  }

  router.get("/as/user/bizs", (call) => {
    const user = sessions.user(call);
    return teams.of(user).map((team) => record(user, team));
  });

  router.get("/as/biz/info", (call) => {
    const user = sessions.user(call);
    return record(user, teams.require(user, call.query("bizGuid")));
  });

  router.post("/as/biz/create", async (call) => {
    const user = sessions.user(call);
    const { bizName, bizTel, industry } = await call.json(creation);
    return record(user, teams.create(user, bizName, bizTel, industry));
  });

  router.put("/as/biz/update", async (call) => {
    const { body, team } = await administer(call, change);
    teams.update({ ...team, name: body.bizName ?? team.name, url: body.url ?? team.url });
  });

  router.put("/as/biz/transfer", async (call) => {
    const { receiverUserId } = await call.json(z.object({ receiverUserId: z.string() }));
    teams.transfer(ownedTeam(call), users.ensure(receiverUserId));
  });

  router.delete("/as/biz", (call) => teams.remove(ownedTeam(call)));

  router.get("/as/biz/get_users", (call) =>
    teams.members(teams.require(sessions.user(call), call.query("bizGuid")).bizGuid),
  );

  router.post("/as/biz/add_users", async (call) => {
    const { body, team } = await administer(call, additions);
    db.transaction(() => {
      users.ensureAll(body.users);
      for (const { userId, userGroup } of body.users) teams.add(team.bizGuid, users.ensure(userId).userGuid, userGroup);
    });
  });

  router.put("/as/biz/update_user", async (call) => {
    const { body, team } = await administer(call, roleChanges);
    db.transaction(() => {
      for (const { userGuid, userGroup } of body.bizUsers) teams.setRole(team, userGuid, userGroup);
    });
  });

  router.post("/as/biz/delete_users", async (call) => {
    const { body, team } = await administer(call, removals);
    db.transaction(() => {
      for (const member of body.users) membership.removeFromTeam(team, users.ensure(member));
    });
  });

  router.put("/as/biz/user_alias", async (call) => {
    const user = sessions.user(call);
    const { bizGuid, userGuid, userAlias } = await call.json(aliasChange);
    const team = teams.require(user, bizGuid, userGuid === user.userGuid ? TEAM_ROLE.guest : TEAM_ROLE.admin);
    teams.setAlias(team, userGuid, userAlias);
  });
}
