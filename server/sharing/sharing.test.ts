import { expect, test } from "vitest";
import { RawEditor } from "../editing/testing/RawEditor.ts";
import { type Fields, PASSWORD } from "../testing/Client.ts";
import { TestNote } from "../testing/TestNote.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";

const server = await serveThisFile();
const [ann, bob] = await Promise.all([server.signUp(), server.signUp()]);

const permission = (note: TestNote) =>
  note.token().then(
    (token) => token.editorPermission,
    (error: Fields) => error.code,
  );

test("a member, who may be invited before having an account, reaches that one note", async () => {
  const note = await TestNote.create(ann);
  const members = `/ks/note/${note.path}/members`;
  await ann.post(members, { permission: "r", members: ["Cleo@example.com"] });
  expect(await ann.get(members)).toMatchObject([{ memberId: "Cleo@example.com", memberGuid: "", permission: "r" }]);

  const cleo = await server.signUp("cleo@example.com");
  expect(await permission(note.as(cleo))).toBe("r");
  await ann.post(`${members}/update`, { permission: "w", members: [cleo.userId] });
  expect(await permission(note.as(cleo))).toBe("w");
  expect(await ann.get(members)).toMatchObject([{ memberGuid: cleo.userGuid }]);
  await expect(cleo.changes("note", ann.kbGuid)).rejects.toMatchObject({ code: 2005 });
  await expect(cleo.post(members, { permission: "w", members: [bob.userId] })).rejects.toMatchObject({ code: 2005 });

  await ann.post(`${members}/delete`, [cleo.userId]);
  expect(await permission(note.as(cleo))).toBe(2005);
});

test("somebody may ask to join a note; the request records its answer", async () => {
  const note = await TestNote.create(ann);
  const members = `/ks/note/${note.path}/members`;
  await note.setParam("DOCUMENT_ACCEPT_APPLICATION", "1");

  await bob.post(`${members}/apply`, { permission: "w" });
  const [request] = await ann.get<{ id: number }[]>("/orvmessage/messages?version=0");
  expect(request).toMatchObject({ message_type: 40, sender_id: bob.userId, kb_guid: ann.kbGuid });
  await ann.post(`${members}/reject`, { members: [bob.userId], messageId: request?.id });
  const answered = await ann.get<{ note: string }>(`/orvmessage/message/${request?.id}`);
  expect(JSON.parse(answered.note)).toEqual({ permission: "w", applyRet: "member_apply_reject" });

  await note.delete();
  expect(await permission(note.as(bob))).toBe(2005);
});

test("a mention makes one message for each receiver who may read the note", async () => {
  const outsider = await server.signUp();
  const note = await TestNote.create(
    ann,
    { title: "Plan.md", type: "lite/markdown" },
    await ann.createGroup([[bob, 1000]]),
  );
  const receiverIds = [bob.userId, bob.userGuid, outsider.userId, "nobody@example.com"];
  await ann.post(`/ks/note/${note.path}/members/messages`, { messageType: 0, receiverIds });
  expect(await bob.get("/orvmessage/messages?version=0")).toMatchObject([
    { message_type: 50 },
    { message_type: 0, title: "Plan", note: "" },
  ]);
  expect(await outsider.get("/orvmessage/messages?version=0")).toEqual([]);

  const long = await TestNote.create(ann, { title: "a".repeat(10_000) });
  await ann.post(`/ks/note/${long.path}/members`, { members: [outsider.userId], permission: "r" });
  expect(JSON.stringify(await outsider.get("/orvmessage/messages?version=0")).length).toBeLessThan(3000);
});

test("the message about a mention leads to its line, or to that of its comment, the latest if there are several", async () => {
  const cleo = await server.signUp();
  const note = new TestNote(ann, await ann.createGroup([[cleo, 1000]]));
  const line = (id: string, mentionId: string, created: unknown) => {
    const attributes = { box: true, id: `_box${id}`, type: "mention", mentionId, created };
    return { id, type: "text", text: [{ insert: " ", attributes }] };
  };
  const blocks = [line("_latest", cleo.userId, 2), line("_first", cleo.userGuid, 1), line("_another", bob.userId, 3)];
  // Clients may write anything there.
  blocks.push(line("_odd", cleo.userId, { toString: 1, valueOf: 1 }));
  const editor = await (await RawEditor.of(ann, note.kbGuid, note.docGuid)).connect();
  const comments = { c: { id: "c", blocks: [line("_words", cleo.userId, 4)], meta: { blockId: "_first" } } };
  await editor.write(0, { create: { type: "ot-json1", data: { blocks, comments } } });
  await ann.post(`/ks/note/upload/${note.path}`, { title: "Plan", type: "collaboration" });

  for (const messageType of [0, 20])
    await ann.post(`/ks/note/${note.path}/members/messages`, { messageType, receiverIds: [cleo.userId] });
  const [, ...messages] = await cleo.get<{ note: string }[]>("/orvmessage/messages?version=0");
  expect(messages.map((message) => JSON.parse(message.note) as unknown)).toEqual([
    { blockId: "_latest" },
    { blockId: "_first" },
  ]);

  const outsider = await server.signUp();
  await ann.post(`/ks/note/${note.path}/members`, { members: [outsider.userId], permission: "r" });
  await editor.write(1, { op: ["blocks", 0, { i: line("_his", outsider.userId, 5) }] });
  await ann.post(`/ks/note/${note.path}/members/messages`, { messageType: 0, receiverIds: [outsider.userId] });
  const [, mention] = await outsider.get<{ note: string }[]>("/orvmessage/messages?version=0");
  expect(mention?.note).toContain("?tokenId={tokenId}&blockId=_his");
});

test("a share link keeps its address and holds to its password, friends, reading limit and expiry", async () => {
  const { kbGuid, docGuid } = await TestNote.create(ann, { title: "Recipe" });
  const share = (options = {}) =>
    ann.post<{ shareId: string; shareUrl: string }>("/share/api/shares", { kbGuid, docGuid, ...options });
  const link = () => ann.get(`/share/api/shares?kbGuid=${kbGuid}&docGuid=${docGuid}`);
  await expect(link()).rejects.toMatchObject({ code: 3374 });

  const { shareId, shareUrl } = await share();
  const shows = async (form?: Record<string, string>) => {
    const response = await fetch(shareUrl, form && { method: "POST", body: new URLSearchParams(form) });
    return (await response.text()).includes("Recipe");
  };
  expect(await shows()).toBe(true);

  await share({ password: "sesame" });
  expect(await link()).toMatchObject({ shareUrl, password: "sesame" });
  expect([await shows(), await shows({ linkPassword: "no" }), await shows({ linkPassword: "sesame" })]).toEqual([
    false,
    false,
    true,
  ]);

  await share({ password: null, friends: [bob.userId] });
  const as = ({ userId }: { userId: string }) => shows({ userId, password: PASSWORD });
  expect([await shows(), await as(await server.signUp()), await as(bob)]).toEqual([false, false, true]);
  const refusal = await fetch(shareUrl, {
    method: "POST",
    body: new URLSearchParams({ userId: "b@b.org", password: "no" }),
  });
  expect(await refusal.text()).toContain('value="b@b.org"');

  const oldId = bob.userId;
  await bob.post("/as/users/change_account", { userId: oldId, newUserId: `new-${oldId}`, password: PASSWORD });
  bob.userId = `new-${oldId}`;
  expect([await as(await server.signUp(oldId)), await as(bob)]).toEqual([false, true]);

  const careful = await server.signUp();
  await careful.post("/as/users/sys_message_switch", { securityLogin: true });
  await share({ friends: [careful.userId] });
  expect(await as(careful)).toBe(false);

  await share({ friends: [], readCountLimit: 5 });
  expect([await shows(), await shows()]).toEqual([true, false]);
  await share({ readCountLimit: null, expireAt: Date.now() - 1 });
  expect(await shows()).toBe(false);

  await expect(bob.delete(`/share/api/shares/${shareId}`)).rejects.toMatchObject({ code: 2005 });
  await ann.delete(`/share/api/shares/${shareId}`);
  await expect(link()).rejects.toMatchObject({ code: 3374 });
});

test("the frame of a share page shows nothing that is written after the link is gone", async () => {
  const note = await TestNote.create(ann, { html: "<p>for everybody</p>" });
  const { kbGuid, docGuid } = note;
  const link = await ann.post<{ shareId: string; shareUrl: string }>("/share/api/shares", { kbGuid, docGuid });
  const read = async (url: string | URL) => (await fetch(url)).text();
  const [, framePath = ""] = /src="(\/view\/[^"]+)"/.exec(await read(link.shareUrl)) ?? [];
  const frameUrl = new URL(framePath, link.shareUrl);
  expect(await read(frameUrl)).toContain("for everybody");

  await ann.delete(`/share/api/shares/${link.shareId}`);
  await note.upload({ html: "<p>for me alone</p>" });
  expect(await read(frameUrl)).not.toContain("for me alone");
});

test("a shared page holds no drawing that would hold up its reader's window", async () => {
  const levels = Array.from("123456", (n) => `<g id="a${n}">${`<use href="#a${Number(n) - 1}"/>`.repeat(9)}</g>`);
  const html = `<p id="top">text</p><svg><path id="a0"/>${levels.join("")}</svg>`;
  const { kbGuid, docGuid } = await TestNote.create(ann, { html });
  const { shareUrl } = await ann.post<{ shareUrl: string }>("/share/api/shares", { kbGuid, docGuid });
  const [, framePath = ""] = /src="(\/view\/[^"]+)"/.exec(await (await fetch(shareUrl)).text()) ?? [];
  const frame = await fetch(new URL(framePath, shareUrl));
  expect(frame.headers.get("content-security-policy")).not.toContain("data:");
  const page = await frame.text();
  expect([page.includes("text"), / id=/.test(page)]).toEqual([true, false]);
});

test("a link in the frame of a shared page opens beside it, unless it leads to a place in the page, and names no window", async () => {
  const style = "<style>a[target=_blank] { color: red; }</style>";
  const html = `${style}<a href="#end">below</a> <a title="a > b" target="_self"\n href=' https://example.org/'>away</a>
    <a/href="https://example.org/" target="named">hidden</a>`;
  const { kbGuid, docGuid } = await TestNote.create(ann, { html });
  const { shareUrl } = await ann.post<{ shareUrl: string }>("/share/api/shares", { kbGuid, docGuid });
  const [, framePath = ""] = /src="(\/view\/[^"]+)"/.exec(await (await fetch(shareUrl)).text()) ?? [];
  const page = await (await fetch(new URL(framePath, shareUrl))).text();
  expect(page).toContain(`<a href="#end">below</a> <a target="_blank" rel="noopener" title="a > b"`);
  expect(page).toContain(style);
  expect(page).not.toMatch(/target="?(?:_self|named)/);
});
