import { expect, inject, test } from "vitest";
import { docData2Text, text2doc } from "../../../commons/index.ts";
import { getOfflineDocData, newOfflineDoc, syncOfflineDoc } from "./offlineDocs.ts";
import { SharedNote } from "./testing/SharedNote.ts";

async function localText({ team, docId }: SharedNote): Promise<string | undefined> {
  const data = await getOfflineDocData(team.kbGuid, docId);
  return data && docData2Text(data);
}

test("a new note has an empty title and a line, and cannot be made twice", async () => {
  const docId = crypto.randomUUID();
  expect(await getOfflineDocData("kb", docId)).toBeUndefined();
  await newOfflineDoc("kb", docId);
  await expect(newOfflineDoc("kb", docId, text2doc("other"))).rejects.toThrow(/exists/);
  expect(await getOfflineDocData("kb", docId)).toMatchObject({ blocks: [{ heading: 1, text: [] }, { text: [] }] });
});

test("a note made and edited offline is uploaded once by syncs that run side by side", async () => {
  const note = await SharedNote.create();
  await newOfflineDoc(note.team.kbGuid, note.docId, text2doc("made"));
  const ann = await note.open("ann", { offline: true });
  ann.editor.insertBlockText(ann.block(0), 4, " offline");
  ann.editor.destroy();
  await expect.poll(() => localText(note)).toBe("made offline");
  expect(await Promise.all([note.sync(true), note.sync(true), note.sync(false)])).toEqual([true, true, true]);
  expect(docData2Text(await note.onServer())).toBe("made offline");
});

test("a download stores what another device wrote, even in the moment before it closed the note", async () => {
  const note = await SharedNote.create();
  const bob = await note.open("bob");
  bob.editor.insertBlockText(bob.block(0), 0, "first");
  await note.expectEverywhere([bob], ["first"]);
  expect([await note.sync(false), await localText(note)]).toEqual([true, "first"]);

  bob.editor.insertBlockText(bob.block(0), 5, " and last");
  bob.editor.destroy();
  await expect.poll(async () => docData2Text(await note.onServer())).toBe("first and last");
  expect([await note.sync(false), await localText(note)]).toEqual([true, "first and last"]);
});

test("a sync without any token gives false when its time is up", async () => {
  expect(await syncOfflineDoc(inject("serverUrl"), "kb", "a-note", true, 50)).toBe(false);
});
