import { expect, test } from "vitest";
import type { Client, Fields } from "../testing/Client.ts";
import { TestNote } from "../testing/TestNote.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";

const server = await serveThisFile();
const [ann, bob] = await Promise.all([server.signUp(), server.signUp()]);

const newNote = async (fields?: Fields) => TestNote.create(ann, fields, await ann.createGroup([[bob, 100]]));
const trashOf = (client: Client, kbGuid: string, type = "document") =>
  client.get<{ deletedGuid: string; content: string }[]>(`/ks/deleted/list/${kbGuid}?objType=${type}`);

test("a recovered note comes back under new versions with its pin and the attachments that went with it", async () => {
  const note = await newNote({ title: "Plan" });
  const { kbGuid, docGuid } = note;
  const [earlier, together, unseen] = [await note.attach("a"), await note.attach("b"), await note.attach("c")];
  await note.setParam("DOCUMENT_FLAGS", "1");
  await note.delete(earlier, Date.now() - 60_000);
  await note.delete(together);
  await note.delete();

  expect([await ann.changes("note", kbGuid), await ann.changes("attachment", kbGuid)]).toEqual([[], []]);
  expect(await ann.changes("deleted", kbGuid)).toMatchObject([
    { deletedGuid: earlier, type: "attachment", docGuid },
    { deletedGuid: together, docGuid },
    { deletedGuid: docGuid, type: "document", operatorGuid: ann.userGuid },
    { deletedGuid: unseen, docGuid },
  ]);
  expect(JSON.parse((await trashOf(ann, kbGuid))[0]?.content ?? "")).toMatchObject({
    title: "Plan",
    abstractText: "text",
  });
  expect((await note.token()).editorPermission).toBe("r");
  await expect(note.download()).rejects.toMatchObject({ code: 2004 });

  const cursor = await ann.get<Record<string, number>>(`/as/user/kb/info/${kbGuid}`);
  await ann.post(`/ks/deleted/recycle/${kbGuid}`, [docGuid]);
  expect(await ann.changes("note", kbGuid, cursor.docVersion)).toMatchObject([{ docGuid, attachmentCount: 2 }]);
  expect(await ann.changes("attachment", kbGuid, cursor.attVersion)).toMatchObject([{ name: "b" }, { name: "c" }]);
  expect(await ann.changes("param", kbGuid, cursor.paramVersion)).toMatchObject([{ value: "1" }]);
  expect(await ann.changes("deleted", kbGuid)).toMatchObject([{ deletedGuid: earlier }]);
  expect(await trashOf(ann, kbGuid, "attachment")).toMatchObject([{ deletedGuid: earlier }]);
});

test("a change made elsewhere brings a deleted note back; a repeated upload does not", async () => {
  const marks = { infoMd5: "info", dataMd5: "data" };
  const note = await newNote(marks);
  await note.delete();

  await note.upload({ ...marks, html: "<p>text</p>" });
  expect(await ann.changes("deleted", note.kbGuid, 1)).toMatchObject([{ deletedGuid: note.docGuid }]);

  await note.upload({ html: "written offline" });
  expect((await note.download()).html).toBe("written offline");
  expect(await ann.changes("deleted", note.kbGuid)).toEqual([]);
});

test("what is deleted for good leaves only the word that it is gone", async () => {
  const note = await newNote({ title: "Secret" });
  await note.delete();
  await ann.delete(`/ks/deleted/${note.kbGuid}`, [note.docGuid]);
  await ann.post(`/ks/deleted/recycle/${note.kbGuid}`, [note.docGuid]);

  expect([await trashOf(ann, note.kbGuid), await ann.changes("note", note.kbGuid)]).toEqual([[], []]);
  expect(await ann.changes("deleted", note.kbGuid)).toMatchObject([{ deletedGuid: note.docGuid, content: "{}" }]);
  await expect(note.token()).rejects.toMatchObject({ code: 2004 });
  const [gone] = await ann.changes("deleted", note.kbGuid);
  await expect(note.announceAttachment("late")).rejects.toMatchObject({ code: 2005 });
  expect(await ann.changes("deleted", note.kbGuid, gone?.version)).toMatchObject([
    { deletedGuid: "late", docGuid: note.docGuid },
  ]);
});

test("an author deletes, recovers and empties only their own", async () => {
  const anns = await newNote();
  const { kbGuid } = anns;
  const bobs = await TestNote.create(bob, {}, kbGuid);

  const known = (await bob.changes("note", kbGuid)).at(-1)?.version;
  expect(await anns.as(bob).delete()).toEqual({ refused: [anns.docGuid] });
  expect(await bob.changes("note", kbGuid, known)).toMatchObject([{ docGuid: anns.docGuid }]);

  await Promise.all([anns.delete(), bobs.delete()]);
  await expect(bob.post(`/ks/deleted/recycle/${kbGuid}`, [bobs.docGuid, anns.docGuid])).rejects.toMatchObject({
    code: 2005,
  });
  expect(await trashOf(bob, kbGuid)).toHaveLength(2);
  await bob.delete(`/ks/deleted/trash/${kbGuid}`);
  expect(await trashOf(bob, kbGuid)).toMatchObject([{ deletedGuid: anns.docGuid }]);
});

test("a deleted tag is logged, and comes back with a later change", async () => {
  const kbGuid = await ann.createGroup();
  const upload = () => ann.post(`/ks/tag/upload/${kbGuid}`, [{ tagGuid: "tag", name: "Plans" }]);
  await upload();
  await ann.post(`/ks/deleted/upload/${kbGuid}`, [{ deletedGuid: "tag", type: "tag" }]);
  expect([await ann.get(`/ks/tag/all/${kbGuid}`), await ann.changes("deleted", kbGuid)]).toMatchObject([
    [],
    [{ type: "tag" }],
  ]);
  await upload();
  expect([await ann.changes("tag", kbGuid), await ann.changes("deleted", kbGuid)]).toMatchObject([
    [{ name: "Plans" }],
    [],
  ]);
});
