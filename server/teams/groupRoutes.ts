import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { User } from "../accounts/Users.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import { flagField, lineField, nameField, textField } from "../http/fields.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";
import { type Kb, ROLE } from "./KnowledgeBases.ts";
import { TEAM_ROLE } from "./Teams.ts";

/** We are the only storage server, so a knowledge base never moves. */
const SERVER_GUID = "00000000-0000-4000-8000-000000000001";
/** Of all descriptions in somebody's list of groups. Anybody can put them into more, and each sync reads that list. */
const MAX_LISTED_NOTES_LENGTH = 1_000_000;
const ROLE_STATE = { outside: 0, active: 1 };

/** One of `roles`, as a number or as decimal text. */
export function roleField(roles: number[]) {
  return z
    .union([z.number(), z.string().regex(/^\d+$/)])
    .transform(Number)
    .refine((role) => roles.includes(role), "not a role that can be given");
}

const inGroup = z.object({ kbGuid: z.string() });
const creation = z.object({
  bizGuid: textField,
  kbName: nameField,
  note: textField,
  offlineRead: flagField.default(1),
  isEncrypt: flagField,
  /** The names of the folders that the group begins with. */
  folders: z.array(nameField).max(50).default([]),
});
const change = inGroup.extend({
  kbName: nameField.optional(),
  note: lineField.optional(),
  offlineRead: z.union([z.boolean(), z.number()]).optional(),
});
const additions = inGroup.extend({
  users: z.array(z.object({ userId: z.string(), userGroup: roleField(Object.values(ROLE)), alias: textField })),
});
const removals = inGroup.extend({ users: z.array(z.object({ userId: z.string() })) });

/** The lists of knowledge bases, and the administration of those that are not personal. */
export function mountGroups(
  { db, users, sessions, teams, kbs, notes, tags, membership }: Services,
  router: Router,
): void {
  function record(call: Call, user: User, { bizGuid, ...kb }: Kb): object {
    const userGroup = kbs.role(user, kb.kbGuid);
    return {
      ...kb,
      ...(bizGuid && { bizGuid, bizName: teams.get(bizGuid)?.name }),
      isEncrypt: kb.isEncrypt === 1,
      isKbOwner: kb.ownerGuid === user.userGuid,
      kbServer: call.origin,
      serverGuid: SERVER_GUID,
      myOrvEmail: "",
      userGroup,
      roleState: userGroup === ROLE.none ? ROLE_STATE.outside : ROLE_STATE.active,
    };
  }

  router.get("/as/user/groups", (call) => {
    const user = sessions.user(call);
    let length = 0;
    return kbs.of(user).flatMap((kb) => {
      length += kb.note.length;
      const listed = length > MAX_LISTED_NOTES_LENGTH ? { ...kb, note: "" } : kb;
      return kb.type === "person" ? [] : [record(call, user, listed)];
    });
  });

  router.get("/as/user/groups/:kbGuid", (call) => {
    const user = sessions.user(call);
    const kb = kbs.get(call.param("kbGuid"));
    if (kb && kbs.role(user, kb.kbGuid) !== ROLE.none) return record(call, user, kb);
    return {};
  });

  router.get("/as/user/groups/biz/:bizGuid", (call) => {
    const user = sessions.user(call);
    const { bizGuid } = teams.require(user, call.param("bizGuid"));
    const seesAll = teams.role(user, bizGuid) <= TEAM_ROLE.admin;
    const visible = kbs.ofTeam(bizGuid).filter((kb) => seesAll || kbs.role(user, kb.kbGuid) !== ROLE.none);
    return visible.map((kb) => record(call, user, kb));
  });

  router.get("/as/biz/user_kb_list", (call) => {
    const user = sessions.user(call);
    const isOwnList = call.query("userGuid") === user.userGuid;
    const { bizGuid } = teams.require(user, call.query("bizGuid"), isOwnList ? TEAM_ROLE.guest : TEAM_ROLE.admin);
    const member = users.ensure(call.query("userGuid"));
    return kbs.of(member).flatMap((kb) => (kb.bizGuid === bizGuid ? [record(call, member, kb)] : []));
  });

  router.post("/as/groups/create", async (call) => {
    const user = sessions.user(call);
    const { bizGuid, kbName, folders, ...options } = await call.json(creation);
    if (bizGuid) teams.require(user, bizGuid, TEAM_ROLE.admin);
    return db.transaction(() => {
      const kb = kbs.createGroup(user, { ...options, name: kbName, bizGuid: bizGuid || null });
      for (const [index, name] of folders.entries()) {
        tags.save({ kbGuid: kb.kbGuid, tagGuid: randomUUID(), parentTagGuid: null, name, pos: index + 1 });
      }
      return record(call, user, kb);
    });
  });

  router.put("/as/groups/update", async (call) => {
    const user = sessions.user(call);
    const { kbGuid, kbName, note, offlineRead } = await call.json(change);
    const kb = membership.administeredGroup(user, kbGuid);
    const readsOffline = offlineRead ?? kb.offlineRead;
    kbs.update({ ...kb, name: kbName ?? kb.name, note: note ?? kb.note, offlineRead: readsOffline ? 1 : 0 });
  });

  router.delete("/as/groups/delete", async (call) => {
    const user = sessions.user(call);
    const { kbGuid, ownerGuid } = membership.administeredGroup(user, call.query("kbGuid"));
    if (ownerGuid !== user.userGuid) throw ApiError.noRight("delete a group that somebody else owns");
    await notes.removeAllOf(kbGuid);
    db.transaction(() => {
      notes.removeDocumentsOf(kbGuid);
      kbs.remove(kbGuid);
    });
  });

  router.put("/as/groups/quit", async (call) => {
    const user = sessions.user(call);
    membership.setRole(user, kbs.require(user, (await call.json(inGroup)).kbGuid), user, ROLE.none);
  });

  router.get("/as/biz/users", async (call) => {
    const members = kbs.members(membership.requireRole(sessions.user(call), call.query("kbGuid"), ROLE.reader).kbGuid);
    // Its dictionary would slow down every start, and only teams need it.
    const { pinyin } = await import("pinyin-pro");
    return members.map(({ userGuid, userId, alias }) => {
      return { userGuid, userId, alias, pinyin: pinyin(alias, { toneType: "none", separator: "", v: true }) };
    });
  });

  router.get("/as/groups/get_users", (call) =>
    kbs
      .members(membership.requireRole(sessions.user(call), call.query("kbGuid"), ROLE.reader).kbGuid)
      .map(({ userGuid, userId, alias, role }) => ({ userGuid, userId, userName: alias, userRole: role })),
  );

  router.post("/as/groups/add_users", async (call) => {
    const user = sessions.user(call);
    const body = await call.json(additions);
    const kb = membership.administeredGroup(user, body.kbGuid);
    db.transaction(() => {
      users.ensureAll(body.users);
      for (const { userId, userGroup, alias } of body.users) {
        const member = users.ensure(userId);
        const team = kb.bizGuid ? teams.get(kb.bizGuid) : undefined;
        const joinsTeam = team && userGroup !== ROLE.none && teams.role(member, team.bizGuid) === Infinity;
        membership.setRole(user, kb, member, userGroup);
        if (joinsTeam && alias) teams.setAlias(team, member.userGuid, alias);
      }
    });
  });

  router.post("/as/groups/delete_users", async (call) => {
    const user = sessions.user(call);
    const body = await call.json(removals);
    const kb = membership.administeredGroup(user, body.kbGuid);
    db.transaction(() => {
      for (const { userId } of body.users) membership.setRole(user, kb, users.ensure(userId), ROLE.none);
    });
  });
}
