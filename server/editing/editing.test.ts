import { createHash, randomUUID } from "node:crypto";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from "vitest";
import {
  type DocBlock,
  type DocData,
  deleteBlockOp,
  editTextOp,
  ENCRYPT_TEXT,
  insertBlockOp,
  MERGE_RULES,
  replaceBlockOp,
  updateBlockOp,
} from "../../commons/index.ts";
import { ROLE } from "../teams/KnowledgeBases.ts";
import { Client } from "../testing/Client.ts";
import { TestServer } from "../testing/TestServer.ts";
import { RawEditor } from "./testing/RawEditor.ts";

let server: TestServer;
let ann: Client, bob: Client, reader: Client, stranger: Client;
let kbGuid: string;

beforeAll(async () => {
  server = await TestServer.start();
  [ann, bob, reader, stranger] = await Promise.all([
    server.signUp(),
    server.signUp(),
    server.signUp(),
    server.signUp(),
  ]);
  kbGuid = await ann.createGroup([
    [bob, ROLE.editor],
    [reader, ROLE.reader],
  ]);
});
afterAll(() => server.close());

const docOf = (text: string): DocData => ({
  blocks: [{ id: "_1", type: "text", text: [{ insert: text }] }],
  comments: {},
});
const typing = (text: string) => ({ op: editTextOp("blocks", 0, [{ insert: text }]) });

/** Ann's connection to a new note at version 1. */
async function createNote(data = docOf("text")): Promise<RawEditor> {
  const note = await (await RawEditor.of(ann, kbGuid, randomUUID())).connect();
  await note.write(0, { create: { type: "ot-json1", data } });
  await ann.post(`/ks/note/upload/${kbGuid}/${note.docGuid}`, { title: "Note", type: "collaboration" });
  return note;
}

async function dataOf(note: RawEditor, version: number | string = "latest"): Promise<DocData> {
  return JSON.parse(((await note.json(`/versions/${version}`)) as { data: string }).data) as DocData;
}

describe("a socket", () => {
  test("is closed with 1001 for a token of another note, and for any frame before the handshake", async () => {
    const [note, other] = [await createNote(), await createNote()];
    for (const frame of [
      { a: "hs", auth: { token: other.token } },
      { a: "hs" },
      { a: "s", c: kbGuid, d: note.docGuid },
    ]) {
      await note.openSocket();
      note.send(frame);
      await expect.poll(() => note.isClosed).toBe(true);
      expect(note.frames).toEqual([{ err: 1001 }]);
    }
  });

  test("takes no large frame before the handshake, and may send one right after it", async () => {
    const note = await createNote();
    await note.openSocket();
    note.send({ a: "hs", auth: { token: "x".repeat(100_000) } });
    await expect.poll(() => note.isClosed).toBe(true);
    expect(note.frames).toEqual([]);
    await note.connect();
    expect(await note.write(1, typing("y".repeat(1_000_000)))).not.toHaveProperty("error");
  });

  test("is refused with 1005 for a short id, and answers pings", async () => {
    const note = await RawEditor.of(ann, kbGuid, "abcd");
    await note.openSocket();
    note.send({ a: "ping" });
    note.send({ a: "hs", auth: { token: note.token } });
    await expect.poll(() => note.frames).toEqual([{ a: "pong" }, { err: 1005 }]);
  });

  test.each([
    { name: "is cut when it answers no ping for a minute", length: 10, isClosed: true },
    { name: "has longer for its answer while a long note is on its way to it", length: 1_000_000, isClosed: false },
  ])("$name", async ({ length, isClosed }) => {
    const note = await createNote(docOf("x".repeat(length)));
    vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "performance"] });
    onTestFinished(() => void vi.useRealTimers());
    await note.connect();
    note.answerPing("to none of the server's");
    note.send({ a: "f", c: kbGuid, d: note.docGuid });
    // The server can't see that it has arrived.
    await note.receive({ a: "f" });
    note.setDeaf(true);
    vi.advanceTimersByTime(90_000);
    note.setDeaf(false);
    note.send({ a: "ping" });
    await expect.poll(() => note.isClosed || note.frames.some(({ a }) => a === "pong")).toBe(true);
    expect(note.isClosed).toBe(isClosed);
  });

  test("reaches only the document and the channel of its address", async () => {
    const [note, other] = [await createNote(), await createNote()];
    const elsewhere = { c: kbGuid, d: other.docGuid };
    const frames = [
      { a: "f", ...elsewhere },
      { a: "s", ...elsewhere },
      { a: "nf", id: 1, ...elsewhere },
      { a: "op", v: 1, seq: 9, ...elsewhere, ...typing("x") },
      { a: "bf", c: kbGuid, b: [other.docGuid] },
      { a: "qf", id: 1, c: kbGuid, q: {} },
      { a: "ps", ch: other.channel, seq: 1 },
    ];
    for (const frame of frames) {
      note.send(frame);
      expect(await note.receive({ a: frame.a })).toHaveProperty("error.code", "ERR_OP_SUBMIT_REJECTED");
    }
  });

  test("takes no write of a reader, whatever the handshake claims, nor of somebody whose right has gone", async () => {
    const group = await ann.createGroup([[bob, ROLE.editor]]);
    const former = await (await RawEditor.of(bob, group, randomUUID())).connect();
    await bob.fetch("POST", "/test/expire-tokens", { userId: bob.userId, noteTokens: true });
    former.send({ a: "op", c: group, d: former.docGuid, v: 0, seq: 1, create: { type: "ot-json1", data: docOf("x") } });
    await former.receive({ err: 1001 });
    bob = await Client.signIn(server.url, bob.userId);

    const note = await createNote();
    const watcher = await (await RawEditor.of(reader, kbGuid, note.docGuid)).connect();
    for (const write of [typing("x"), { del: true }])
      expect(await watcher.write(1, write)).toHaveProperty("error.code", "ERR_OP_SUBMIT_REJECTED");
    expect((await watcher.http("/versions/revert/1", {})).status).toBe(403);
    expect(await dataOf(watcher)).toEqual(docOf("text"));
  });

  test("ends with its device's sign-in, at once, and so does the token", async () => {
    const note = await createNote();
    const laptop = await (
      await RawEditor.of(await Client.signIn(server.url, ann.userId), kbGuid, note.docGuid)
    ).connect();
    const signedOut = await Client.signIn(server.url, ann.userId);
    const lost = await (await RawEditor.of(signedOut, kbGuid, note.docGuid)).connect();
    await signedOut.get("/as/user/logout");
    await lost.receive({ err: 1001 });
    expect((await lost.http("/versions/latest")).status).toBe(403);
    expect(await laptop.write(1, typing("still here"))).not.toHaveProperty("error");
  });

  test.each([
    { name: "deletes past the end of a text", op: editTextOp("blocks", 0, [{ delete: 9 }]) },
    { name: "stores a retain in a text", op: ["blocks", 0, { i: { id: "_2", type: "text", text: [{ retain: 1 }] } }] },
    { name: "inserts what is no block", op: ["blocks", 1, { i: 7 }] },
    { name: "removes the root container", op: ["blocks", { r: true }] },
    { name: "is no operation", op: [{}, {}] },
  ])("refuses a write that $name", async ({ op }) => {
    const note = await createNote();
    expect(await note.write(1, { op })).toHaveProperty("error.code", expect.stringMatching(/^ERR_OT_OP_/));
    expect(await dataOf(note)).toEqual(docOf("text"));
  });

  test("ends when its client opens another, so that no write comes late, but not for somebody who takes its name", async () => {
    const { docGuid } = await createNote();
    const connect = async (user: Client) => (await RawEditor.of(user, kbGuid, docGuid)).connect({ id: "a-client" });
    const former = await connect(ann);
    const present = await connect(ann);
    await expect.poll(() => former.isClosed).toBe(true);
    await (await connect(bob)).write(1, typing("x"));
    expect(present.isClosed).toBe(false);
  });

  test("lets nobody stop the server by what it holds, nor nest a note deeper edit by edit", async () => {
    const note = await createNote();
    const nested = "[".repeat(20_000) + "]".repeat(20_000);
    const presence = { a: "p", ch: note.channel, id: "x", pv: 1, p: { deep: 0 } };
    for (const frame of [presence, { a: "op", c: kbGuid, d: note.docGuid, v: 1, seq: 9, ...typing("x"), deep: 0 }]) {
      note.sendText(JSON.stringify(frame).replace('"deep":0', `"deep":${nested}`));
      expect(await note.receive({ a: frame.a })).toHaveProperty("error.code", "ERR_OT_OP_BADLY_FORMED");
    }
    const key = Array.from({ length: 60 }, () => "a");
    const deepen = (levels: number) => key.slice(0, levels).reduce<object>((inner) => ({ a: inner }), {});
    expect(await note.write(1, { op: ["blocks", 0, "a", { i: deepen(60) }] })).not.toHaveProperty("error");
    const answer = await note.write(2, { op: ["blocks", 0, ...key, "b", { i: deepen(60) }] });
    expect(answer).toHaveProperty("error.code", "ERR_OT_OP_NOT_APPLIED");
    expect(await dataOf(note, 2)).toEqual(await dataOf(note));
  });

  test("lets others come in between, however many frames it sends at once", async () => {
    const note = await createNote();
    for (let frames = 0; frames < 200; frames++) note.send({ a: "f", c: kbGuid, d: note.docGuid });
    let turns = 0;
    for (; note.frames.filter(({ a }) => a === "f").length < 200; turns++) await nextTurn();
    expect(turns).toBeGreaterThanOrEqual(200);
  });

  test("takes a write once, also when it comes again after a restart, and records who made it", async () => {
    const note = await createNote();
    const write = { ...typing("new "), src: "a-client", seq: 77 };
    await note.write(1, write);
    await server.restart();
    await note.connect();
    expect(await note.write(1, write)).toMatchObject({ v: 1 });
    expect(await note.json("/ops?from=1&to=9")).toMatchObject([
      { v: 1, ...write, meta: { createdBy: { userId: ann.userGuid } } },
    ]);
    const hits = await ann.get<object[]>(`/ks/note/search/${kbGuid}?ss=new`);
    expect(hits).toContainEqual(expect.objectContaining({ docGuid: note.docGuid, abstractText: "new text" }));
  });

  test("has the words of others brought along by the write that moves their line, and its writer is told of them", async () => {
    const note = await createNote();
    const [line] = docOf("text").blocks;
    const move = { op: replaceBlockOp("blocks", 0, { ...(line as DocBlock), id: "_moved" }) };
    const others = await (await RawEditor.of(bob, kbGuid, note.docGuid)).connect();
    others.send({ a: "s", c: kbGuid, d: note.docGuid });
    await others.write(1, typing("new "));
    note.close();
    await note.connect({ takesFixups: true });
    const answer = await note.write(1, move);
    expect((await dataOf(note)).blocks).toEqual([{ ...line, id: "_moved", text: [{ insert: "new text" }] }]);
    expect(answer.fixup).toMatchObject([typing("new ")]);
    expect((await others.receive({ a: "op", v: 2 })).fixup).toMatchObject([typing("new ")]);

    // One who doesn't ask for it does the same with a write of their own.
    await others.write(3, typing("newer "));
    expect(await others.write(3, move)).not.toHaveProperty("fixup");
  });

  test("is merged by its writer when that one's application merges by other rules", async () => {
    const note = await createNote();
    const [line] = docOf("text").blocks;
    const others = await (await RawEditor.of(bob, kbGuid, note.docGuid)).connect({ mergeRules: MERGE_RULES + 1 });
    await note.write(1, typing("new "));
    expect(await others.write(1, typing("my "))).toHaveProperty("error.code", "ERR_OTHER_RULES");
    expect(await others.write(2, typing("my "))).toMatchObject({ v: 2 });
    note.close();
    await note.connect({ mergeRules: MERGE_RULES });
    await note.write(1, typing("our "));
    expect((await dataOf(note)).blocks).toEqual([{ ...line, text: [{ insert: "my new our text" }] }]);
  });

  test("hears who joins and leaves, with lasting colours and growing versions, and nobody can pose as another", async () => {
    const note = await createNote();
    const second = await RawEditor.of(bob, kbGuid, note.docGuid);
    const join = async (editor: RawEditor) => {
      (await editor.connect()).send({ a: "ps", ch: note.channel, seq: 1 });
      return editor.receive({ id: "onlineUsers" });
    };
    await join(note);
    const before = await join(second);
    expect(before.p).toMatchObject({
      change: { reason: "join" },
      users: [
        { userId: ann.userGuid, rainbowIndex: 0 },
        { userId: bob.userGuid, rainbowIndex: 1 },
      ],
    });

    second.send({ a: "p", ch: note.channel, id: "x", pv: 0, p: { type: "onlineUsers", users: [] } });
    second.send({ a: "p", ch: note.channel, id: "x", pv: 1, p: { type: "remoteCaretPos", userId: ann.userGuid } });
    expect(await note.receive({ id: "x" })).toMatchObject({ p: { type: "remoteCaretPos", userId: bob.userGuid } });
    note.close();
    expect((await second.receive({ id: "onlineUsers" })).p).toMatchObject({
      change: { reason: "leave" },
      users: [{ userId: bob.userGuid }],
    });

    await server.restart();
    const after = await join(second);
    expect(after.p).toMatchObject({ users: [{ userId: bob.userGuid, rainbowIndex: 1 }] });
    expect(after.pv).toBeGreaterThan(Number(before.pv) + 1);
  });
});

test("a comment has its real author: whoever says it first, and then also when others bring it back", async () => {
  const note = await createNote();
  const mallory = await (await RawEditor.of(bob, kbGuid, note.docGuid)).connect();
  const said = (text: string, userId: string, displayName: string) => ({
    id: "c1",
    groupId: "c1",
    userId,
    displayName,
    avatarUrl: "",
    abstract: "",
    created: 1,
    modified: 1,
    comments: {},
    blocks: docOf(text).blocks,
  });
  const put = async (editor: RawEditor, v: number, comment: object | null, replaces = v > 1) => {
    const answer = await editor.write(v, {
      op: ["comments", "c1", { ...(replaces && { r: true }), ...(comment && { i: comment }) }],
    });
    expect(answer).not.toHaveProperty("error");
    return (await dataOf(note)).comments.c1?.userId;
  };
  const byAnn = said("yes", ann.userGuid, "Ann");
  expect(await put(mallory, 1, byAnn, false)).toBe(bob.userGuid);
  expect(await put(note, 2, said("no", ann.userGuid, "Ann"))).toBe(ann.userGuid);
  expect(await put(mallory, 3, null)).toBeUndefined();
  expect(await put(mallory, 4, said("no", bob.userGuid, "Bob"), false)).toBe(ann.userGuid);
  expect(await put(mallory, 5, said("never", ann.userGuid, "Ann"))).toBe(bob.userGuid);
  await mallory.write(6, { op: ["comments", "c1", "userId", { r: true, i: ann.userGuid }] });
  expect((await dataOf(note)).comments.c1?.userId).toBe(bob.userGuid);

  await mallory.write(7, { del: true });
  await mallory.write(8, {
    create: {
      type: "ot-json1",
      data: { ...docOf("text"), comments: { c1: said("no", "x", "X"), c2: { ...byAnn, id: "c2" } } },
    },
  });
  const { c1, c2 } = (await dataOf(note)).comments;
  expect([c1?.userId, c2?.userId]).toEqual([ann.userGuid, bob.userGuid]);
});

const secretOf = (embedData: object): DocBlock => ({
  id: "_secret",
  type: "embed",
  embedType: ENCRYPT_TEXT,
  embedData: { id: "own", ownerId: ann.userGuid, height: 160, ...embedData },
});

test("a password stays on an encrypted text, whatever a client writes, and when an earlier version comes back", async () => {
  const open = secretOf({ realText: "pin" });
  const locked = secretOf({ realText: "0123", hasPassword: true });
  const note = await createNote({ blocks: [open, ...docOf("text").blocks], comments: {} });
  await note.json("/versions", { tag: "open" });
  const change = (before: DocBlock, after: DocBlock) => ({ op: updateBlockOp("blocks", 0, before, after) });
  expect(await note.write(1, change(open, locked))).not.toHaveProperty("fixup");
  // A device that is behind compares its copy with this state, and gives up one that differs.
  expect((await dataOf(note, 1)).blocks[0]).toEqual(open);
  expect(JSON.stringify(await note.json("/versions/before/2?withOp=true"))).not.toContain("pin");
  expect(await note.write(2, change(locked, secretOf({ realText: "pin!", height: 200 })))).toHaveProperty("fixup");
  const kept = secretOf({ realText: "0123", hasPassword: true, height: 200 });
  expect((await dataOf(note)).blocks[0]).toEqual(kept);
  expect(JSON.stringify(await note.json("/versions/before/3?withOp=true&from=2"))).not.toContain("pin!");

  // A copy of the block has the same record, and may go without a password.
  const copy = { ...open, id: "_copy" };
  await note.write(3, { op: insertBlockOp("blocks", 1, copy) });
  expect(await note.write(4, { op: deleteBlockOp("blocks", 0) })).not.toHaveProperty("fixup");
  expect((await dataOf(note)).blocks[0]).toEqual(copy);
  await note.write(5, { op: replaceBlockOp("blocks", 0, kept) });
  await note.json("/versions/revert/1", {});
  expect((await dataOf(note)).blocks).toEqual([locked, ...docOf("text").blocks]);
  await note.write(8, { op: deleteBlockOp("blocks", 0) });
  await note.json("/versions/revert/1", {});
  expect((await dataOf(note)).blocks[0]).toEqual(locked);
});

test("what an encrypted text held before its password comes to no reader on any road", async () => {
  const states = ["p", "pi", "pin"].map((realText) => secretOf({ realText }));
  const note = await createNote({ blocks: states.slice(0, 1), comments: {} });
  const locked = secretOf({ realText: "0123", hasPassword: true });
  for (const [index, state] of [...states.slice(1), locked].entries())
    await note.write(index + 1, { op: updateBlockOp("blocks", 0, states[index] as DocBlock, state) });

  const guest = await RawEditor.of(reader, kbGuid, note.docGuid);
  const roads = ["/ops", "/versions/3", "/versions/before/4?withOp=true", "/versions/before/4?withOp=true&from=3"];
  const read = (editor: RawEditor) => Promise.all(roads.map(async (road) => (await editor.http(road)).text()));
  expect((await read(note)).map((text) => text.includes("pin"))).toEqual([true, true, false, false]);
  expect((await read(guest)).join()).not.toMatch(/"p|pi/);
  expect((await dataOf(guest)).blocks).toEqual([locked]);
  for (const a of ["f", "s"]) {
    await guest.connect();
    guest.send({ a, c: kbGuid, d: note.docGuid, v: 1 });
    await expect.poll(() => guest.isClosed).toBe(true);
    expect(JSON.stringify(guest.frames)).not.toContain("pin");
  }
});

describe("versions", () => {
  test("can be made, read, replayed and brought back", async () => {
    const note = await createNote();
    expect(await note.json("/versions", { tag: "first", publish: true })).toMatchObject({ version: 1, type: "major" });
    await (await (await RawEditor.of(bob, kbGuid, note.docGuid)).connect()).write(1, typing("more "));
    expect(await note.json("/versions/before/2?withOp=true&from=1")).toMatchObject({
      data: JSON.stringify(docOf("text")),
      ops: [typing("more ")],
    });

    await note.json("/versions/revert/1", {});
    expect(await dataOf(note)).toMatchObject({ ...docOf("text"), meta: { revertedBy: { userId: ann.userGuid } } });
    expect(await note.json("/versions")).toMatchObject({
      latest: 4,
      versions: [
        { version: 4, source: { restore: 1 } },
        { version: 2, type: "minor", authors: [{ userId: bob.userGuid }] },
        { version: 1, tag: "first", published: true },
      ],
    });
    expect(await dataOf(note, 2)).toEqual(docOf("more text"));
    for (const version of [0, 3, 5, "x"]) expect((await note.http(`/versions/${version}`)).status).toBe(404);
  });

  test("keep what is typed over at once", async () => {
    const note = await createNote();
    await note.write(1, typing("more "));
    await note.write(2, { op: ["blocks", 0, { r: true, i: { id: "_2", type: "text", text: [{ insert: "q" }] } }] });
    expect(await note.json("/versions")).toMatchObject({ versions: [{ version: 2, type: "minor" }] });
  });
});

describe("files", () => {
  const hashOf = (content: string) => createHash("sha256").update(content).digest("base64url");
  function formOf(content: string, name: string, fields: Record<string, string> = {}): FormData {
    const form = new FormData();
    for (const entry of Object.entries({
      "file-size": String(content.length),
      "file-hash": hashOf(content),
      ...fields,
    }))
      form.append(...entry);
    form.append("file", new Blob([content]), name);
    return form;
  }

  test("are read with the session's cookie, a resource token or an editor token of their own note only", async () => {
    const [note, other] = [await createNote(), await createNote()];
    const path = `/resources/${hashOf("picture")}.png`;
    expect(await note.json("/resources", formOf("picture", "Photo.PNG"))).toEqual([`${hashOf("picture")}.png`]);
    const signIn = async (editor: RawEditor) => {
      const response = await editor.http("/auth");
      return {
        ...((await response.json()) as { read: string }),
        cookie: response.headers.get("set-cookie")?.split(";")[0] ?? "",
      };
    };
    const [mine, second, foreign] = [await signIn(note), await signIn(note), await signIn(other)];
    const statusWith = async (token: string, cookie = "") =>
      (await note.http(`${path}?token=${token}`, undefined, { cookie })).status;

    expect([await statusWith(mine.read), await statusWith(note.token), await statusWith("", mine.cookie)]).toEqual([
      200, 200, 200,
    ]);
    expect([
      await statusWith(""),
      await statusWith(foreign.read),
      await statusWith(other.token),
      await statusWith("", foreign.cookie),
    ]).toEqual([403, 403, 403, 403]);
    expect((await note.http("/ops", undefined, { "x-brindle-token": mine.read, cookie: mine.cookie })).status).toBe(
      403,
    );
    await note.http("/logout", undefined, { cookie: mine.cookie });
    expect([await statusWith("", mine.cookie), await statusWith("", second.cookie)]).toEqual([403, 200]);

    const download = await note.http(`${path}?fileName=${encodeURIComponent('图 "1".png')}`);
    expect([
      await download.text(),
      download.headers.get("content-type"),
      download.headers.get("content-disposition"),
    ]).toEqual(["picture", "image/png", "attachment; filename*=UTF-8''%E5%9B%BE%20%221%22.png"]);
    // Who opens a film's address sees it.
    const [film] = (await note.json("/resources", formOf("film", "Sea.mp4"))) as string[];
    const opened = await note.http(`/resources/${film}?fileName=Sea.mp4`);
    expect(opened.headers.get("content-disposition")).toBe("inline; filename*=UTF-8''Sea.mp4");
    expect((await note.http(`${path}/preview/1`)).status).toBe(415);
  });

  const endless = Array.from("123456", (n) => `<g id="a${n}">${`<use href="#a${Number(n) - 1}"/>`.repeat(9)}</g>`).join(
    "",
  );

  test.each([
    ["page.js", "alert(1)", "application/octet-stream"],
    ["icon.svg", '<svg><g id="a"/><use href="#a"/></svg>', "image/svg+xml"],
    ["map.svg", `<svg>${'<path d="M0 0L1 1"/>'.repeat(300_000)}</svg>`, "image/svg+xml"],
    ["endless.svg", `<svg>${endless}</svg>`, "application/octet-stream"],
    ["large and endless.svg", `<svg>${endless}<!--${" ".repeat(6_000_000)}--></svg>`, "application/octet-stream"],
  ])("%s is served as what it can do no harm as", async (name, content, type) => {
    const note = await createNote();
    const [stored] = (await note.json("/resources", formOf(content, name))) as string[];
    const file = await note.http(`/resources/${stored}`);
    expect([file.headers.get("content-type"), await file.text()]).toEqual([type, content]);
  });

  test("are found by their hash, but only for those who can read them somewhere", async () => {
    const [note, other] = [await createNote(), await createNote()];
    const [hash, lookUp] = [hashOf("secret"), { name: "a.txt", size: 6 }];
    expect(await note.json(`/resources/${hash}`, lookUp)).toEqual([]);
    await note.json("/resources", formOf("secret", "a.txt"));
    expect(await other.json(`/resources/${hash}.txt`, { name: "", size: 0 })).toEqual([`${hash}.txt`]);
    expect(await (await other.http(`/resources/${hash}.txt`)).text()).toBe("secret");
    const outside = await RawEditor.of(stranger, stranger.kbGuid, randomUUID());
    expect(await outside.json(`/resources/${hash}`, lookUp)).toEqual([]);
  });

  test("that got lost on the server come back from whoever has them", async () => {
    const note = await createNote();
    const name = `${hashOf("lost")}.txt`;
    await note.json("/resources", formOf("lost", "a.txt"));
    const hash = createHash("sha256").update("lost").digest("hex");
    await rm(join(server.dataDir, "files", hash.slice(0, 2), hash));

    expect((await note.http(`/resources/${name}`)).status).toBe(404);
    expect(await note.json(`/resources/${name}`, { name: "a.txt", size: 4 })).toEqual([]);
    await note.json("/resources", formOf("lost", "a.txt"));
    expect(await (await note.http(`/resources/${name}`)).text()).toBe("lost");
  });

  test.each([
    {
      name: "with another file's hash",
      form: formOf("a", "a.png", { "file-hash": hashOf("b") }),
      answer: { statusCode: 400 },
    },
    { name: "that is too large", form: formOf("a", "a.png", { "file-size": "9000000000" }), answer: { code: 1027 } },
    { name: "of a program", form: formOf("a", "a.exe"), answer: { code: 1028 } },
    { name: "that is no form", form: {}, answer: { statusCode: 400 } },
  ])("an upload $name is refused", async ({ form, answer }) => {
    expect(await (await createNote()).json("/resources", form)).toMatchObject({
      ...answer,
      message: expect.any(String) as string,
    });
  });

  test.each([
    ["https://example.com/a.MP4?x=1.png", { type: "video" }],
    ["https://example.com/", { url: "https://example.com/", type: "webpage" }],
    [
      "//www.bilibili.com/video/BV1xx411c7mD/?p=2&spm_id_from=x",
      { url: "https://player.bilibili.com/player.html?bvid=BV1xx411c7mD&page=2&autoplay=0" },
    ],
    [
      "https://m.bilibili.com/video/av170001?t=42",
      { url: "https://player.bilibili.com/player.html?aid=170001&page=1&t=42&autoplay=0" },
    ],
    [
      "https://www.bilibili.com/list/ml1?bvid=BV1xx411c7mD&oid=2",
      { url: "https://player.bilibili.com/player.html?bvid=BV1xx411c7mD&page=1&autoplay=0" },
    ],
    ["https://player.bilibili.com/player.html?bvid=BV1", { url: "https://player.bilibili.com/player.html?bvid=BV1" }],
    ["https://m.youku.com/video/id_XNDI1.html", { url: "https://player.youku.com/embed/XNDI1" }],
    [
      "https://m.v.qq.com/x/m/play?cid=mzc00200a1b2c3d&vid=d0015bg8v6k",
      { url: "https://v.qq.com/txp/iframe/player.html?vid=d0015bg8v6k" },
    ],
    [
      "https://v.qq.com/txp/iframe/player.html?vid=d0015bg8v6k&autoplay=false",
      { url: "https://v.qq.com/txp/iframe/player.html?vid=d0015bg8v6k&autoplay=false" },
    ],
    [
      "https://v.youku.com/v_show/id_XNDI1Mjc4OTg2MA==.html?spm=a",
      { url: "https://player.youku.com/embed/XNDI1Mjc4OTg2MA%3D%3D" },
    ],
    [
      "https://v.qq.com/x/cover/mzc00200a1b2c3d/d0015bg8v6k.html",
      { url: "https://v.qq.com/txp/iframe/player.html?vid=d0015bg8v6k" },
    ],
    [
      "https://www.figma.com/design/nrPSsILSYjesyc5UHjYYa4/Plan?node-id=1-2",
      { url: "https://embed.figma.com/design/nrPSsILSYjesyc5UHjYYa4/Plan?node-id=1-2&embed-host=orvella" },
    ],
    ["https://www.bilibili.com/", { url: "https://www.bilibili.com/" }],
    ["file:///etc/passwd", { statusCode: 415 }],
  ])("the address %s is recognised", async (address, answer) => {
    expect(
      await (await createNote()).json(`/resources/external/${Buffer.from(address).toString("base64url")}`),
    ).toMatchObject(answer);
  });

  test("come along into a copy of the note, which has no comments", async () => {
    const commented = docOf("text");
    Object.assign(commented.blocks[0] ?? {}, { comments: ["_c"] });
    const note = await createNote(commented);
    await note.json("/resources", formOf("picture", "a.png"));
    const request = { destKbGuid: kbGuid, sourceDocGuid: note.docGuid, withComments: false, doc: { title: "Copy" } };
    await expect(reader.post(`/ks/copy/${kbGuid}`, request)).rejects.toMatchObject({ code: 2005 });
    const copy = await RawEditor.of(bob, kbGuid, await bob.post<string>(`/ks/copy/${kbGuid}`, request));
    expect((await dataOf(copy)).blocks).toEqual(docOf("text").blocks);
    expect((await copy.http(`/resources/${hashOf("picture")}.png`)).status).toBe(200);
  });
});

test("a template replaces what a note had, for those who may write it", async () => {
  const note = await createNote();
  const { templateGuid } = await ann.post<{ templateGuid: string }>("/as/template_plus/kb", {
    kbGuid,
    title: "Minutes",
    templateData: JSON.stringify(docOf("agenda")),
  });
  const request = { templateKbGuid: kbGuid, templateGuid, doc: { docGuid: note.docGuid } };
  await expect(reader.post(`/ks/template/${kbGuid}`, request)).rejects.toMatchObject({ code: 2005 });
  note.send({ a: "s", c: kbGuid, d: note.docGuid });
  await note.receive({ a: "s" });
  await bob.post(`/ks/template/${kbGuid}`, request);
  expect(await note.receive({ a: "op", v: 2 })).toHaveProperty("create.data.blocks", docOf("agenda").blocks);
});

test("a note is one's own up to a version while nobody else may write in it or has", async () => {
  const note = await RawEditor.of(ann, ann.kbGuid, randomUUID());
  const [members, own] = [
    `/ks/note/${ann.kbGuid}/${note.docGuid}/members`,
    `/ks/note/${ann.kbGuid}/${note.docGuid}/own_version`,
  ];
  const share = (member: Client, permission: string) => ann.post(members, { permission, members: [member.userId] });
  await note.connect();
  await note.write(0, { create: { type: "ot-json1", data: docOf("text") } });
  expect(await ann.get(own)).toBe(1);
  await ann.post(`/ks/note/upload/${ann.kbGuid}/${note.docGuid}`, { title: "Note", type: "collaboration" });
  await share(reader, "r");
  expect([await ann.get(own), await reader.get(own)]).toEqual([1, 0]);

  await share(bob, "w");
  expect([await ann.get(own), await bob.get(own)]).toEqual([0, 0]);
  await ann.post(`${members}/delete`, [bob.userId]);
  expect(await ann.get(own)).toBe(1);

  await share(bob, "w");
  await (await (await RawEditor.of(bob, ann.kbGuid, note.docGuid)).connect()).write(1, typing("theirs "));
  await ann.post(`${members}/delete`, [bob.userId]);
  expect(await ann.get(own)).toBe(0);
});
