import { join } from "node:path";
import { expect, test } from "vitest";
import { Database } from "../store/Database.ts";
import { TestNote } from "../testing/TestNote.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";

const server = await serveThisFile();
const ann = await server.signUp();

const search = (query: string) => ann.get<object[]>(`/ks/note/search/${ann.kbGuid}?ss=${encodeURIComponent(query)}`);

/** Filling a note from a template is the one way to write its document without a socket. */
async function write({ kbGuid, docGuid }: TestNote, text: string, title = "Trip"): Promise<void> {
  const blocks = [
    { id: "_title123", type: "text", heading: 1, text: [{ insert: title }] },
    { id: "_body1234", type: "text", text: [{ insert: text }] },
    { id: "_file1234", type: "embed", embedType: "office", embedData: { fileName: "Timetable.pdf" } },
  ];
  const templateData = JSON.stringify({ blocks, comments: {}, meta: {} });
  const { templateGuid } = await ann.post("/as/template_plus/kb", { kbGuid, title: "", templateData });
  await ann.post(`/ks/template/${kbGuid}`, { templateGuid, doc: { docGuid } });
}

test("a co-edited note's record needs its document, whose text abstract and search then follow", async () => {
  const note = new TestNote(ann);
  const upload = (dataMd5: string) => note.upload({ title: "Trip", type: "collaboration", dataMd5 });
  await expect(upload("first")).rejects.toMatchObject({ extern: "OrvErrorEditorUploadData" });

  await write(note, "Take the ferry");
  await upload("first");
  await upload("second");
  expect(await ann.changes("note")).toMatchObject([{ abstractText: "Take the ferry", dataMd5: "second" }]);

  await server.restart(async () => {
    const db = new Database(join(server.dataDir, "orvella.db"));
    db.run("UPDATE notes SET textStale = 2"); // As an update does for notes that no search waits for.
    await db.close();
  });
  await write(note, "坐火车去海边");
  await server.restart();
  expect([await search("ferry"), await search("火车 timetable")]).toMatchObject([
    [],
    [{ abstractText: "坐火车去海边" }],
  ]);

  await note.delete();
  await ann.delete(`/ks/deleted/trash/${ann.kbGuid}`);
  await expect(upload("third")).rejects.toMatchObject({ extern: "OrvErrorEditorUploadData" });
});

test("a record's title is what its document has in the end, whatever each device has sent", async () => {
  const note = new TestNote(ann);
  await write(note, "Take the ferry", "Trip to Bergen");
  const { version } = await note.upload({ title: "Trip", type: "collaboration" });
  // The sender's own edit may still be on its way.
  expect((await ann.changes("note", ann.kbGuid, version - 1)).map(({ title }) => title)).toEqual(["Trip"]);
  expect(await search("bergen")).toMatchObject([{ title: "Trip to Bergen" }]);
  expect(await ann.changes("note", ann.kbGuid, version)).toMatchObject([{ title: "Trip to Bergen" }]);
});

test.each([
  {
    change: "a mark from before",
    sent: { dataMd5: "old", dataModified: 1000 },
    stays: { dataMd5: "new", dataModified: 2000 },
  },
  {
    change: "yesterday's words",
    sent: { dataMd5: "late", dataModified: 1500, basedOn: ["old"] },
    stays: { dataMd5: "late", dataModified: 2000 },
  },
  {
    change: "words, after a device whose clock is a year fast,",
    before: Date.now() + 365 * 86_400_000,
    sent: { dataMd5: "late", dataModified: 3000, basedOn: ["new"] },
    stays: { dataMd5: "late", dataModified: 3000 },
  },
])("$change from another device leave a note the date of its last words", async ({ before = 2000, sent, stays }) => {
  const note = new TestNote(ann);
  await write(note, "By train");
  const record = { title: "Trip", type: "collaboration" };
  await note.upload({ ...record, dataMd5: "old", dataModified: 1000, basedOn: [] });
  await note.upload({ ...record, dataMd5: "new", dataModified: before, basedOn: ["old"] });
  await note.upload({ ...record, ...sent, markers: "red", changedFields: ["markers"] });
  expect((await note.download()).info).toMatchObject({ markers: "red", ...stays });
});

test("a title is cut where it would hold up a list, and found by all its words", async () => {
  const title = `Trip e${"\u0301".repeat(5000)} Narvik`;
  const note = new TestNote(ann);
  await write(note, "By train", title);
  await note.upload({ title, type: "collaboration" });
  const [found] = await search("narvik train");
  expect(found).toMatchObject({ title: `Trip e${"\u0301".repeat(31)} Narvik` });
  expect(JSON.stringify(found).length).toBeLessThan(3000);
});

test("a copy of a note whose first line is longer than a title keeps the whole line", async () => {
  const line = `${"word ".repeat(3000)}end`;
  const note = new TestNote(ann);
  await write(note, "Swim", line);
  await note.upload({ title: line, type: "collaboration" });
  // A device may have the title as it was typed, or as the record has it.
  for (const title of [line, line.slice(0, 10_000)]) {
    const doc = { title: `[Duplicate] ${title}` };
    const copyGuid = await ann.post<string>(`/ks/copy/${ann.kbGuid}`, { sourceDocGuid: note.docGuid, doc });
    const { editorToken } = await new TestNote(ann, ann.kbGuid, copyGuid).token();
    const headers = { "x-brindle-token": editorToken };
    const path = `/editor/${ann.kbGuid}/${copyGuid}/versions/latest`;
    const { data } = (await (await ann.fetch("GET", path, undefined, headers)).json()) as { data: string };
    const [first] = (JSON.parse(data) as { blocks: { text: { insert: string }[] }[] }).blocks;
    expect(first?.text.map(({ insert }) => insert).join("")).toBe(`[Duplicate] ${line}`);
  }
});

test("a copy keeps the title that it is given", async () => {
  const note = new TestNote(ann);
  await write(note, "Climb", "Hills");
  await note.upload({ title: "Hills", type: "collaboration" });
  const doc = { title: "[Duplicate] Hills" };
  const copyGuid = await ann.post<string>(`/ks/copy/${ann.kbGuid}`, { sourceDocGuid: note.docGuid, doc });
  expect(await search("climb")).toContainEqual(expect.objectContaining({ docGuid: copyGuid, ...doc }));
});
