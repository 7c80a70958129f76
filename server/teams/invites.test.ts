import { expect, test } from "vitest";
import { type Client, type Fields, PASSWORD } from "../testing/Client.ts";
import { TestNote } from "../testing/TestNote.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";
import { ROLE } from "./KnowledgeBases.ts";

const INVITES = "/as/groups/invites";
const server = await serveThisFile();
const [ann, editor] = await Promise.all([server.signUp(), server.signUp()]);
const { bizGuid } = await ann.post<{ bizGuid: string }>("/as/biz/create", { bizName: "Lighthouse" });

async function invitation(needAdminPermit: boolean) {
  const { kbGuid } = await ann.post<{ kbGuid: string }>("/as/groups/create", { bizGuid, kbName: "<b>Plans" });
  await ann.post("/as/groups/add_users", { kbGuid, users: [{ userId: editor.userId, userGroup: ROLE.editor }] });
  const terms = { userRole: ROLE.reader, needAdminPermit };
  const { id, code } = await ann.post<{ id: number; code: string }>(INVITES, { kbGuid, ...terms });
  return {
    kbGuid,
    change: (by: Client, changes: Fields) => by.put<string>(`${INVITES}/${id}`, { ...terms, active: true, ...changes }),
    roleOf: async (client: Client) => (await client.get(`/as/user/groups/${kbGuid}`)).userGroup,
    async follow({ userId }: Client, password = PASSWORD, linkCode = code) {
      const form = new URLSearchParams({ userId, password });
      return (await server.visitor.fetch("POST", `/wapp/pages/applyJoinGroup?code=${linkCode}`, form)).text();
    },
    async decide(by: Client, applicant: Client, decision: string) {
      const tokenId = await by.get<string>("/as/token/token2temp");
      const query = new URLSearchParams({ c: "message_40", kb_guid: kbGuid, sender_id: applicant.userId, tokenId });
      return (await server.visitor.fetch("POST", `/api/?${query.toString()}`, new URLSearchParams({ decision })))
        .status;
    },
  };
}

async function messageTypes(client: Client, kbGuid: string): Promise<unknown[]> {
  const messages = await client.get<Fields[]>("/orvmessage/messages?version=0");
  return messages.filter((message) => message.kb_guid === kbGuid).map((message) => message.message_type);
}

test("only a group's administrators make, read and change its link", async () => {
  await expect(ann.get(`${INVITES}?kbGuid=${await ann.createGroup()}`)).rejects.toMatchObject({ code: 30312 });
  const { kbGuid, change } = await invitation(true);
  for (const attempt of [
    () => editor.get(`${INVITES}?kbGuid=${kbGuid}`),
    () => editor.post(INVITES, { kbGuid, userRole: ROLE.admin }),
    () => change(editor, { userRole: ROLE.admin }),
    () => ann.post(INVITES, { kbGuid: ann.kbGuid, userRole: ROLE.reader }),
  ]) {
    await expect(attempt()).rejects.toMatchObject({ code: 2005 });
  }
});

test("an open link lets an account into group and team, while it is on and has its code", async () => {
  const { follow, roleOf, change } = await invitation(false);
  const [bob, late] = await Promise.all([server.signUp(), server.signUp()]);
  expect(await follow(bob, "wrong")).not.toContain("<b>Plans");
  expect(await roleOf(bob)).toBeUndefined();

  await follow(bob);
  await follow(editor);
  expect([await roleOf(bob), await roleOf(editor)]).toEqual([ROLE.reader, ROLE.editor]);
  expect(await bob.get("/as/user/bizs")).toMatchObject([{ bizGuid, userRole: 1000 }]);

  for (const changes of [{ active: false }, { refreshCode: true }]) {
    await change(ann, changes);
    expect(await follow(late)).toContain("not valid any more");
  }
  expect(await roleOf(late)).toBeUndefined();
});

test.each([
  { from: "group", path: "/as/groups/delete_users", body: ({ userId }: Client) => ({ users: [{ userId }] }) },
  { from: "team", path: "/as/biz/delete_users", body: ({ userGuid }: Client) => ({ bizGuid, users: [userGuid] }) },
])("who was removed from the $from has to ask, whatever the link says, and nobody else who has it", async (removal) => {
  const { kbGuid, follow, roleOf, decide, change } = await invitation(false);
  const [bob, carol] = await Promise.all([server.signUp(), server.signUp()]);
  await follow(bob);
  const note = await TestNote.create(ann, {}, kbGuid);
  await ann.post(`/ks/note/${note.path}/members`, { members: [bob.userId], permission: "w" });
  await ann.post(removal.path, { kbGuid, ...removal.body(bob) });
  await expect(note.as(bob).download()).rejects.toMatchObject({ code: 2005 });

  const bobAgain = await server.signUp();
  for (const each of [bob, bobAgain, carol]) await follow(each);
  expect(await Promise.all([bob, bobAgain, carol].map(roleOf))).toEqual([undefined, undefined, ROLE.reader]);

  await change(ann, { active: false });
  const newCode = await change(ann, { active: true });
  const dave = await server.signUp();
  expect(await follow(dave)).toContain("not valid any more");
  await follow(dave, PASSWORD, newCode);
  expect(await roleOf(dave)).toBe(ROLE.reader);

  await decide(ann, bob, "agree");
  expect(await roleOf(bob)).toBe(ROLE.reader);
  await bob.put("/as/groups/quit", { kbGuid });
  await follow(bob, PASSWORD, newCode);
  expect(await roleOf(bob)).toBe(ROLE.reader);
});

test("a request waits for an administrator, who is told once and can let in only those who have asked", async () => {
  const { kbGuid, follow, decide, roleOf } = await invitation(true);
  const bob = await server.signUp();
  await decide(ann, bob, "agree");
  await follow(bob);
  await follow(bob);
  expect([await messageTypes(ann, kbGuid), await messageTypes(editor, kbGuid)]).toEqual([[40], [50]]);
  expect([await decide(editor, bob, "agree"), await decide(bob, bob, "agree")]).toEqual([403, 403]);

  await decide(ann, bob, "reject");
  await decide(ann, bob, "agree");
  expect(await roleOf(bob)).toBeUndefined();

  await follow(bob);
  await decide(ann, bob, "agree");
  expect([await roleOf(bob), await messageTypes(bob, kbGuid)]).toEqual([ROLE.reader, [50]]);
});
