import { createHash, randomUUID } from "node:crypto";
import { describe, expect, test } from "vitest";
import { TestNote } from "../testing/TestNote.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";

const server = await serveThisFile();
const [ann, bob] = await Promise.all([server.signUp(), server.signUp()]);
const LACKS_BODY = { extern: "OrvErrorUploadNoteData" };

describe("a note with resources", () => {
  test("shows only when its last part is here, whatever the order and however often a part comes", async () => {
    const note = await TestNote.create(ann, { html: "old" });
    const resources = [
      { name: '图 "1".png', size: 6 },
      { name: "empty.css", size: 0 },
    ];
    const { key, resources: asked } = await note.upload({ html: "new", resources });
    expect(asked).toEqual(['图 "1".png', "empty.css"]);

    await note.sendPart(key, "resource", '图 "1".png', "def", 1, 2);
    await note.sendPart(key, "resource", '图 "1".png', "def", 1, 2);
    await note.sendPart(key, "resource", '图 "1".png', "abc", 0, 2);
    expect(await note.download()).toMatchObject({ html: "old", resources: [] });

    await note.sendPart(key, "resource", "empty.css", "");
    const done = await note.download();
    await note.sendPart(key, "resource", "empty.css", "");
    expect(await note.download()).toEqual(done);
    const listed = resources.map((resource) => expect.objectContaining(resource) as unknown);
    expect(done).toMatchObject({ html: "new", resources: expect.arrayContaining(listed) as unknown });
    expect(await note.objectText("resource", '图 "1".png')).toBe("abcdef");
  });

  test.each([
    { name: "unchanged", size: 3, asked: [] },
    { name: "not fetched by the sender", size: 0, asked: [] },
    { name: "replaced", size: 4, asked: ["a.png"] },
  ])("is asked again for one that is $name: $asked", async ({ size, asked }) => {
    const note = new TestNote(ann);
    const { key } = await note.upload({ html: "1", resources: [{ name: "a.png", size: 3 }] });
    await note.sendPart(key, "resource", "a.png", "abc");

    expect((await note.upload({ html: "2", resources: [{ name: "a.png", size }] })).resources).toEqual(asked);
    expect(await note.objectText("resource", "a.png")).toBe("abc");
  });

  test("takes parts only from its sender, and only while the sender may edit", async () => {
    const kbGuid = await ann.createGroup([[bob, 50]]);
    const note = new TestNote(bob, kbGuid);
    const { key } = await note.upload({ html: "x", resources: [{ name: "a", size: 1 }] });

    await expect(note.as(ann).sendPart(key, "resource", "a", "1")).rejects.toMatchObject(LACKS_BODY);
    await expect(note.sendPart(key, "resource", "b", "1")).rejects.toMatchObject(LACKS_BODY);
    await ann.post("/as/groups/add_users", { kbGuid, users: [{ userId: bob.userId, userGroup: 1000 }] });
    await expect(note.sendPart(key, "resource", "a", "1")).rejects.toMatchObject({ code: 2005 });
    expect(await ann.changes("note", kbGuid)).toEqual([]);
  });
});

describe("a record without a body", () => {
  test("keeps the body's mark, so that a rename makes no old page current", async () => {
    const note = await TestNote.create(ann, { dataMd5: "newest", dataModified: 2, html: "newest" });
    await note.upload({
      title: "Renamed",
      dataMd5: "older",
      dataModified: 1,
      protected: 1,
      withData: true,
      status: "localInfoModified",
    });

    const { info, html } = await note.download();
    expect(info).toMatchObject({
      title: "Renamed",
      dataMd5: "newest",
      dataModified: 2,
      protected: 0,
      owner: ann.userId,
    });
    expect(info).not.toHaveProperty("status");
    expect(html).toBe("newest");
  });

  test.each([
    { type: "", extern: "OrvErrorUploadNoteData" },
    { type: "Collaboration/template", extern: "OrvErrorEditorUploadData" },
  ])('of an unknown note of type "$type" is refused with $extern', async ({ type, extern }) => {
    await expect(new TestNote(ann).upload({ type })).rejects.toMatchObject({ extern });
  });
});

test("a note's text comes with the marks of those from which it was made, unless an older client has replaced them", async () => {
  const note = await TestNote.create(ann, { dataMd5: "1", basedOn: [] });
  await note.upload({ html: "two", dataMd5: "2", basedOn: ["1"] });
  const { versionInfos } = await ann.get<{ versionInfos: { version: number }[] }>(`/ks/history/list/${note.path}`);
  await ann.post(`/ks/history/revert/${note.path}`, { revertVersion: versionInfos.at(-1)?.version });
  const { info, lineage } = await note.download();
  expect(new Set(lineage)).toEqual(new Set(["1", "2", info.dataMd5]));

  await note.upload({ html: "from an older client", dataMd5: "4" });
  expect((await note.download()).lineage).toEqual(["4"]);
});

test("protecting a note leaves nothing of its text to read", async () => {
  const note = await TestNote.create(ann, { html: "<p>xylophone</p>" });
  const { key } = await note.upload({ protected: 1, withData: true, status: "localDataModified" });
  await note.sendPart(key, "document", note.docGuid, "QMZR");

  const { info, html, url } = await note.download();
  expect([info.protected, info.abstractText, html, url]).toEqual([1, "", undefined, expect.any(String)]);
  expect(await note.objectText("document", "index.qmz")).toBe("QMZR");
  expect(await ann.get(`/ks/note/search/${ann.kbGuid}?ss=xylophone`)).toEqual([]);
  expect(await ann.get(`/ks/history/list/${note.path}`)).toMatchObject({ versionInfos: [{ encryption: 1 }] });
});

test("an attachment appears with its package, and a rename keeps that package", async () => {
  const note = await TestNote.create(bob);
  const attGuid = randomUUID();
  await expect(note.announceAttachment(attGuid, { withData: false })).rejects.toMatchObject({ code: 2005 });
  const { key } = await note.announceAttachment(attGuid, { dataMd5: "first" });
  expect(await bob.changes("attachment")).toEqual([]);

  await note.sendPart(key, "attachment", attGuid, "data");
  const { version } = await note.announceAttachment(attGuid, { withData: false, name: "b.txt", dataMd5: "stale" });
  expect(await bob.changes("attachment")).toMatchObject([
    { attGuid, docGuid: note.docGuid, name: "b.txt", dataMd5: "first", version },
  ]);
  expect(await note.objectText("attachment", attGuid)).toBe("data");
  expect((await note.download()).info.attachmentCount).toBe(1);
  await expect((await TestNote.create(bob)).announceAttachment(attGuid)).rejects.toMatchObject({ code: 2005 });
});

test("an attached file takes the place of none that its sender hasn't seen", async () => {
  const carol = await server.signUp();
  const note = await TestNote.create(carol);
  const attGuid = randomUUID();
  const announce = (dataMd5: string, basedOn?: string[], version?: number) =>
    note.announceAttachment(attGuid, { dataMd5, basedOn, version });
  const send = ({ key }: { key: string }, data: string) => note.sendPart(key, "attachment", attGuid, data);
  const text = () => note.objectText("attachment", attGuid);
  const overtaken = { extern: "OrvErrorNewerNoteData" };

  await send(await announce("1", []), "one");
  const [first, second] = [await announce("2", ["1"]), await announce("3", ["1"])];
  await send(first, "two");
  await expect(send(second, "three")).rejects.toMatchObject(overtaken);
  await expect(announce("3", ["1"])).rejects.toMatchObject(overtaken);
  expect(await text()).toBe("two");

  await send(await announce("4", ["2"]), "four");
  const [four = expect.unreachable()] = await carol.changes("attachment");
  // Its answer was lost. Its sender has to hear of the newer file.
  await send(await announce("2", ["1"]), "two");
  expect(await carol.changes("attachment", carol.kbGuid, four.version)).toMatchObject([{ dataMd5: "4" }]);
  expect(await text()).toBe("four");

  await send(await announce("5"), "from an older client");
  expect(await text()).toBe("from an older client");
  await send(await announce("6", ["lost with the last backup"], Number.MAX_SAFE_INTEGER), "six");
  expect(await text()).toBe("six");
});

test("a cover gets a version that never repeats, and no record overwrites it", async () => {
  const note = await TestNote.create(ann);
  const path = `/ks/note/cover/image/${note.path}`;
  const form = new FormData();
  form.append("docCoverImage", new Blob(["picture"]), "doc_cover.png");

  const first = await ann.post<number>(path, form);
  await ann.delete(path);
  expect((await ann.fetch("GET", path)).status).toBe(404);
  const second = await ann.post<number>(path, form);
  await note.upload({ coverImage: 0 });
  expect(second).toBeGreaterThan(first);
  expect((await note.download()).info.coverImage).toBe(second);
  expect(await (await ann.fetch("GET", path)).text()).toBe("picture");
});

test("what is over the limits is refused as too large", async () => {
  const note = await TestNote.create(ann);
  const tooLarge = { code: 413, extern: "OrvErrorUploadFileExceedLimit" };
  await expect(note.upload({ html: "a".repeat(10 * 1024 * 1024 + 1) })).rejects.toMatchObject(tooLarge);
  await expect(note.announceAttachment("big", { dataSize: 2e8 })).rejects.toMatchObject(tooLarge);
  await expect(note.upload({ html: "new", resources: [{ name: "a.png", size: 2e8 }] })).rejects.toMatchObject(tooLarge);

  const { key } = await note.announceAttachment("big");
  await note.sendPart(key, "attachment", "big", Buffer.alloc(2_000_000), 0, 2);
  await expect(note.sendPart(key, "attachment", "big", Buffer.alloc(3_000_000), 1, 2)).rejects.toMatchObject(tooLarge);
});

test("a note that two devices have filled with pictures takes text, also while some of them are still to come", async () => {
  const note = await TestNote.create(ann);
  const { key } = await note.upload({ html: "old", resources: [{ name: "a.png", size: 3 }] });
  await note.sendPart(key, "resource", "a.png", "abc");
  const hash = createHash("sha256").update("abc").digest("hex");
  const known = { name: "a.png", size: 1e8, hash };
  await note.upload({ html: "new", resources: [known] });
  const receipt = await note.upload({ html: "newer", resources: [known, { name: "b.png", size: 1e8 }] });
  await note.sendPart(receipt.key, "resource", "b.png", "b");
  expect(await note.download()).toMatchObject({ html: "newer", resources: [{ name: "a.png" }, { name: "b.png" }] });
});

test("a guest who may write a note neither encrypts nor decrypts it, and leaves it in its place", async () => {
  const [owner, guest] = [await server.signUp(), await server.signUp()];
  const place = { category: "/Plans/", tags: "t1", markers: "Red", type: "markdown", url: "https://example.com/" };
  const note = await TestNote.create(owner, { html: "readable", ...place });
  await owner.post(`/ks/note/${note.path}/members`, { members: [guest.userId], permission: "w" });
  const elsewhere = { category: "/a".repeat(5000), tags: "t2", markers: "", type: "lite/markdown", url: "" };
  await note.as(guest).upload({ html: "written by the guest", title: "new", restoredVersion: 9e15, ...elsewhere });
  const { info } = await note.download();
  expect(info).toMatchObject({ title: "new", ...place });
  // The text would pass for one that has all that a backup will ever lack.
  expect(info).not.toHaveProperty("restoredVersion");
  await expect(
    note.as(guest).upload({ protected: 1, withData: true, status: "localDataModified" }),
  ).rejects.toMatchObject({ code: 2005 });
  expect((await note.download()).html).toBe("written by the guest");
});
