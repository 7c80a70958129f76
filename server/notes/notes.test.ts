import { describe, expect, test } from "vitest";
import type { Client, Fields } from "../testing/Client.ts";
import { TestNote } from "../testing/TestNote.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";

const server = await serveThisFile();
const [admin, editor, author, reader, outsider] = await Promise.all([
  server.signUp(),
  server.signUp(),
  server.signUp(),
  server.signUp(),
  server.signUp(),
]);
const createGroup = () =>
  admin.createGroup([
    [editor, 50],
    [author, 100],
    [reader, 1000],
  ]);
const outcome = (attempt: Promise<unknown>) =>
  attempt.then(
    () => "ok",
    (error: Fields) => error.code,
  );
const permission = (note: TestNote) =>
  note.token().then(
    (token) => token.editorPermission,
    (error: Fields) => error.code,
  );

test("lists are paged by version, and filtered by folder and tag", async () => {
  const kbGuid = await createGroup();
  const titles = async (path: string) => (await admin.get<Fields[]>(`/ks/note/list/${path}`)).map((note) => note.title);
  const first = await TestNote.create(admin, { title: "a", category: "/A/" }, kbGuid);
  await TestNote.create(admin, { title: "b", category: "/A/B/", tags: "t1,t2", dataModified: 1 }, kbGuid);
  await TestNote.create(admin, { title: "c", tags: "t2", dataModified: 2 }, kbGuid);
  await first.upload({ title: "a2", category: "/A/" });

  const versions = (await admin.changes("note", kbGuid)).map((note) => note.version);
  expect(await titles(`version/${kbGuid}?version=0&count=2`)).toEqual(["b", "c"]);
  expect(await titles(`version/${kbGuid}?version=${versions[1]}&count=2`)).toEqual(["a2"]);
  expect(await titles(`category/${kbGuid}?category=/A/&start=0&count=9`)).toEqual(["a2"]);
  expect(await titles(`tag/${kbGuid}?tag=t2&orderBy=modified&ascending=desc`)).toEqual(["c", "b"]);
  expect(await admin.get("/as/user/kb/info/all")).toContainEqual(
    expect.objectContaining({ kbGuid, docVersion: versions[2], tagVersion: 0 }),
  );
});

describe("rights", () => {
  test.each([
    { role: "an editor", client: editor, read: "ok", create: "ok", edit: "ok", token: "w", newToken: "w" },
    { role: "an author", client: author, read: "ok", create: "ok", edit: 2005, token: "r", newToken: "w" },
    { role: "a reader", client: reader, read: "ok", create: 2005, edit: 2005, token: "r", newToken: 2004 },
    { role: "an outsider", client: outsider, read: 2005, create: 2005, edit: 2005, token: 2005, newToken: 2005 },
  ])("of $role over somebody else's note", async ({ role: _, client, ...expected }) => {
    const kbGuid = await createGroup();
    const note = (await TestNote.create(admin, {}, kbGuid)).as(client);
    expect({
      read: await outcome(note.download()),
      create: await outcome(TestNote.create(client, {}, kbGuid)),
      edit: await outcome(note.upload({ html: "mine", owner: client.userId })),
      token: await permission(note),
      newToken: await permission(new TestNote(client, kbGuid)),
    }).toEqual(expected);
  });

  test("an author keeps their own note after an editor has changed it", async () => {
    const note = await TestNote.create(author, {}, await createGroup());
    await note.as(editor).upload({ owner: editor.userId });
    expect([await permission(note), (await note.download()).info.owner]).toEqual(["w", author.userId]);
  });

  test("no call on a knowledge base or a note is open to an outsider, or to somebody without a token", async () => {
    const note = await TestNote.create(admin);
    const [kb, doc, att] = [admin.kbGuid, note.path, await note.attach("a.txt")];
    const calls: [method: string, path: string, body?: unknown][] = [
      ...["note", "attachment", "tag", "param", "deleted"].map((kind): [string, string] => [
        "GET",
        `/ks/${kind}/list/version/${kb}`,
      ]),
      ...[
        `/ks/note/list/category/${kb}`,
        `/ks/note/list/tag/${kb}`,
        `/ks/note/search/${kb}?ss=text`,
        `/ks/tag/all/${kb}`,
        `/ks/deleted/list/${kb}?objType=document`,
        `/ks/kv/value/${kb}?key=folders`,
        `/ks/user/kv/versions?guid=${kb}`,
        `/as/user/kb/info/${kb}`,
        `/as/biz/users?kbGuid=${kb}`,
        `/as/groups/get_users?kbGuid=${kb}`,
        `/as/template_plus/kb?kbGuid=${kb}`,
        `/as/template_plus/kb/common?kbGuid=${kb}`,
        `/ks/object/download/${doc}?objType=attachment&objId=${att}`,
        `/ks/note/cover/image/${doc}`,
        `/ks/note/attachments/${doc}`,
        `/ks/attachment/info/${doc}/${att}`,
        `/ks/note/comments/${doc}`,
        `/ks/note/comments/count/${doc}`,
        `/ks/note/${doc}/members`,
        `/ks/history/list/${doc}`,
        `/ks/history/view/${doc}`,
        `/share/api/shares?kbGuid=${kb}&docGuid=${note.docGuid}`,
      ].map((path): [string, string] => ["GET", path]),
      ["POST", `/ks/tag/upload/${kb}`, []],
      ["POST", `/ks/param/upload/${kb}`, []],
      ["POST", `/ks/deleted/upload/${kb}`, []],
      ["POST", `/ks/deleted/recycle/${kb}`, []],
      ["DELETE", `/ks/deleted/${kb}`, []],
      ["DELETE", `/ks/deleted/trash/${kb}`],
      ["DELETE", `/ks/note/cover/image/${doc}`],
      ["POST", `/ks/attachment/upload/${doc}/${att}`, { name: "a", dataSize: 1 }],
      ["POST", `/ks/comment/add/${doc}`, { body: "hi" }],
      ["POST", `/ks/history/revert/${doc}`, { revertVersion: 0 }],
      ["POST", `/ks/note/${doc}/members`, { permission: "w", members: [outsider.userId] }],
      ["POST", `/ks/note/${doc}/members/apply`, { permission: "w" }],
      ["POST", `/ks/note/${doc}/members/messages`, { messageType: 0, receiverIds: [] }],
      ["POST", "/share/api/shares", { kbGuid: kb, docGuid: note.docGuid }],
    ];
    const exceptions = async (client: Client, code: number) => {
      const codes = await Promise.all(calls.map((call) => outcome(client.envelope(...call))));
      return calls.filter((_, i) => codes[i] !== code);
    };
    expect(await exceptions(outsider, 2005)).toEqual([]);
    expect(await exceptions(server.visitor, 301)).toEqual([]);
  });
});

describe("a batch from a member who lacks the right is undone on their device", () => {
  test("tags", async () => {
    const kbGuid = await createGroup();
    const upload = (client: Client, ...tags: Fields[]) => client.post(`/ks/tag/upload/${kbGuid}`, tags);
    await upload(admin, { tagGuid: "old", name: "Plans", parentTagGuid: null, pos: 1, status: "localDataModified" });

    const [plans] = await editor.changes("tag", kbGuid);
    const answer = await upload(editor, { tagGuid: "old", name: "Mine", pos: 2 }, { tagGuid: "new", name: "New" });
    expect(answer).toEqual({ refused: ["old", "new"] });
    expect(await editor.changes("tag", kbGuid, plans?.version)).toEqual([{ ...plans, version: expect.any(Number) }]);
    expect(await editor.changes("deleted", kbGuid)).toMatchObject([{ deletedGuid: "new", type: "tag" }]);
  });

  test("parameters", async () => {
    const note = await TestNote.create(admin, {}, await createGroup());
    await note.setParam("DOCUMENT_FLAGS", "1");

    expect(await note.as(reader).setParam("DOCUMENT_FLAGS", "0")).toEqual({ refused: [note.docGuid] });
    await expect(note.as(reader).setParam("DOCUMENT_PUBLIC", "1")).rejects.toMatchObject({ code: 2005 });
    expect(await reader.changes("param", note.kbGuid, 1)).toMatchObject([{ name: "DOCUMENT_FLAGS", value: "1" }]);
  });
});

test("a revert makes an earlier page the present one, with its pictures and a new mark", async () => {
  const note = new TestNote(admin);
  const { key } = await note.upload({ html: "first", resources: [{ name: "a.png", size: 1 }] });
  await note.sendPart(key, "resource", "a.png", "A");
  await note.upload({ html: "second", dataMd5: "second" });
  await note.upload({ html: "second", dataMd5: "second" });

  const { versionInfos } = await admin.get<{ versionInfos: { version: number }[] }>(`/ks/history/list/${note.path}`);
  const view = (version: unknown) => admin.envelope("GET", `/ks/history/view/${note.path}?version=${String(version)}`);
  expect(versionInfos).toHaveLength(2);
  expect((await view("")).noteData).toEqual({ html: "second" });
  expect((await view(versionInfos[1]?.version)).noteData).toEqual({ html: "first" });

  await admin.post(`/ks/history/revert/${note.path}`, { revertVersion: versionInfos[1]?.version });
  const reverted = await note.download();
  expect(reverted).toMatchObject({ html: "first", resources: [{ name: "a.png" }] });
  expect(reverted.info.dataMd5).not.toBe("second");
});

test("what a note was while it was encrypted takes away nothing that has been written since", async () => {
  const note = await TestNote.create(admin);
  const seal = { protected: 1, withData: true, status: "localDataModified" };
  await note.sendPart((await note.upload(seal)).key, "document", note.docGuid, "QMZR");
  for (const html of ["decrypted", "written since"]) await note.upload({ html });
  await admin.post(`/ks/note/${note.path}/members`, { members: [outsider.userId], permission: "w" });

  const readHistory = () =>
    admin.get<{ versionInfos: { version: number; encryption: number }[] }>(`/ks/history/list/${note.path}`);
  const history = await readHistory();
  expect(history.versionInfos.map(({ encryption }) => encryption)).toEqual([0, 0, 1]);
  for (const writer of [admin, outsider]) {
    const revertVersion = history.versionInfos.at(-1)?.version;
    await expect(writer.post(`/ks/history/revert/${note.path}`, { revertVersion })).rejects.toMatchObject({
      code: 2000,
    });
    // From a device that has not heard of the decryption.
    await expect(note.as(writer).upload({ ...seal, changedFields: [] })).rejects.toMatchObject({ code: 2005 });
  }
  expect(await readHistory()).toEqual(history);
  expect((await note.download()).html).toBe("written since");
});

test("comments tell those concerned, and replies outlive the comment that they answer", async () => {
  const note = await TestNote.create(author, { title: "Plan" }, await createGroup());
  await editor.put("/as/users/update_info", { displayName: "Edith" });
  const comments = () => admin.get<{ sn: number }[]>(`/ks/note/comments/${note.path}`);
  const inbox = async (client: Client) => {
    const messages = await client.get<{ document_guid?: string }[]>("/orvmessage/messages?version=0&direction=up");
    return messages.filter((message) => message.document_guid === note.docGuid);
  };

  await reader.post(`/ks/comment/add/${note.path}`, { body: "Ask &#64;Edith", parentSN: null });
  const sn = (await comments())[0]?.sn;
  await author.post(`/ks/comment/add/${note.path}`, { body: "Will do", parentSN: sn });
  expect(await inbox(author)).toMatchObject([{ message_type: 10, title: "Plan", document_guid: note.docGuid }]);
  expect(await inbox(editor)).toMatchObject([{ message_type: 20, sender_guid: reader.userGuid }]);
  expect(await inbox(reader)).toMatchObject([{ message_type: 30, message_body: "Will do" }]);

  await expect(author.delete(`/ks/comment/delete/${note.path}?sn=${sn}`)).rejects.toMatchObject({ code: 2005 });
  await reader.delete(`/ks/comment/delete/${note.path}?sn=${sn}`);
  expect(await comments()).toMatchObject([{ body: "Will do", parentSN: null, userGuid: author.userGuid }]);
});

test("messages get ever higher versions, also for being read or deleted, and only from their receiver", async () => {
  const ann = await server.signUp();
  const after = (version = 0) =>
    ann.get<{ id: number; version: number }[]>(`/orvmessage/messages?version=${version}&pageSize=9`);
  await server.control("send-message", { userId: ann.userId, title: "Hello", count: 3 });
  const [first, second, third] = await after();
  expect(await ann.get("/orvmessage/messages/version")).toBe(third?.version);

  await outsider.delete(`/orvmessage/messages?ids=${third?.id}`);
  await ann.put("/orvmessage/messages/status", { ids: `${first?.id}`, status: 1 });
  await ann.delete(`/orvmessage/messages?ids=${second?.id}`);
  expect(await after(third?.version)).toMatchObject([
    { id: first?.id, read_status: 1, delete_status: 0 },
    { id: second?.id, delete_status: 1 },
  ]);
  await expect(outsider.get(`/orvmessage/message/${first?.id}`)).rejects.toMatchObject({ code: 2004 });
});
