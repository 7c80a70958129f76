/*
 * Runs a note's offline copy through its life: made, edited, synced, handed to a user, given up or
 * set aside. The tests compare three places, namely what an editor shows, what the disk holds and
 * what the server has. Closing an editor does not wait for its writes, so a test polls the disk or
 * the server before it takes the next step. In `sync`, true uploads and false downloads, and a
 * failure is reported as false, not thrown.
 */
import { expect, inject, onTestFinished, test, vi } from "vitest";
import { docData2Text, MAX_FRAME_BYTES, text2doc } from "../../../commons/index.ts";
import { AccessDeniedError } from "../interface/errors.ts";
import { getOfflineDocData, getSetAsideDocs, giveUpOfflineDoc, newOfflineDoc, syncOfflineDoc } from "./offlineDocs.ts";
import { SharedNote } from "./testing/SharedNote.ts";

/**
 * Without `owner` this reads the copy that belongs to nobody. It gives undefined when there is no
 * such copy, which is how the tests see that one has been taken over or removed.
 */
async function localText({ team, docId }: SharedNote, owner?: string): Promise<string | undefined> {
  const data = await getOfflineDocData(team.kbGuid, docId, owner);
  return data && docData2Text(data);
}

test("a new note has an empty title and a line, and cannot be made twice", async () => {
  const docId = crypto.randomUUID();
  expect(await getOfflineDocData("kb", docId)).toBeUndefined();
  await newOfflineDoc("kb", docId);
  await expect(newOfflineDoc("kb", docId, text2doc("other"))).rejects.toThrow(/exists/);
  // Also shows that the refused second creation has left the first copy as it was, without "other"
  // in it.
  expect(await getOfflineDocData("kb", docId)).toMatchObject({ blocks: [{ heading: 1, text: [] }, { text: [] }] });
});

test("a note made and edited offline is uploaded once by syncs that run side by side", async () => {
  const note = await SharedNote.create();
  await newOfflineDoc(note.team.kbGuid, note.docId, text2doc("made"));
  const ann = await note.open("ann", { offline: true });
  ann.editor.insertBlockText(ann.block(0), 4, " offline");
  ann.editor.destroy();
  // The edit has to be on the disk before the syncs start, or they could upload "made" alone.
  await expect.poll(() => localText(note)).toBe("made offline");
  expect(await Promise.all([note.sync(true), note.sync(true), note.sync(false)])).toEqual([true, true, true]);
  // An edit applied twice by the parallel uploads would show here as repeated text.
  expect(docData2Text(await note.onServer())).toBe("made offline");
});

test("a download stores what another device wrote, even in the moment before it closed the note", async () => {
  const note = await SharedNote.create();
  const bob = await note.open("bob");
  bob.editor.insertBlockText(bob.block(0), 0, "first");
  // The download below can only be expected to find "first" once the server has it.
  await note.expectEverywhere([bob], ["first"]);
  expect([await note.sync(false), await localText(note)]).toEqual([true, "first"]);

  bob.editor.insertBlockText(bob.block(0), 5, " and last");
  bob.editor.destroy();
  await expect.poll(async () => docData2Text(await note.onServer())).toBe("first and last");
  // This time a copy is already on the disk, so the download has to bring it up to date rather
  // than create it.
  expect([await note.sync(false), await localText(note)]).toEqual([true, "first and last"]);
});

test("a sync without any token gives false when its time is up", async () => {
  // No function that fetches a token is passed, so the sync can only wait until its limit of 50
  // runs out.
  expect(await syncOfflineDoc(inject("serverUrl"), "kb", "a-note", true, 50)).toBe(false);
});

test("a download gives up when the disk takes nothing, since it holds up whoever opens the note", async () => {
  const note = await SharedNote.create(["base"]);
  // Put in place after the note is created, so only the download meets the full disk. The long
  // limit below means that false has to come from the failed write, not from time running out.
  const full = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("The disk is full", "QuotaExceededError");
  });
  // Restores `put` even when the expectation fails; otherwise later tests in this page could store
  // nothing.
  onTestFinished(() => full.mockRestore());
  expect(await note.sync(false, 600_000)).toBe(false);
});

test("a note that is out of reach is given up once no page has it open, and its unsent text set aside", async () => {
  const note = await SharedNote.create(["base"]);
  const { team, docId } = note;
  const { userId } = await note.auth("ann");
  const ann = await note.openHere("ann", { offline: true });
  ann.editor.insertBlockText(ann.block(0), 4, " by Ann");
  const refuse = () => Promise.reject(new AccessDeniedError());
  expect(await syncOfflineDoc(inject("serverUrl"), team.kbGuid, docId, true, 60_000, refuse, userId)).toBe(false);

  // Not awaited yet: it finishes only after Ann's editor closes, so waiting here would block the
  // test for good. Until then her copy must stay and nothing may be set aside.
  const givingUp = giveUpOfflineDoc(team.kbGuid, docId, userId);
  await expect.poll(() => localText(note, userId)).toBe("base by Ann");
  expect(await getSetAsideDocs(userId)).toEqual([]);
  ann.editor.destroy();
  await givingUp;
  const [text, ...others] = await getSetAsideDocs(userId);
  // One text is set aside, with no second copy of it, and the offline copy is gone.
  expect([text && docData2Text(text.data), others, await localText(note, userId)]).toEqual([
    "base by Ann",
    [],
    undefined,
  ]);
});

test("an edit that is too large to be sent is set aside, and the note goes on without it", async () => {
  const note = await SharedNote.create(["base"]);
  const { userId } = await note.auth("ann");
  const ann = await note.openHere("ann");
  const { editor } = ann;
  // The caption alone has as many characters as a frame may have bytes, so with anything around it
  // the edit is too large.
  editor.insertEmbed(editor.rootContainer(), 1, "image", { src: "a.png", caption: "x".repeat(MAX_FRAME_BYTES) });
  // Falling back to one block shows that the editor has dropped the image and gone on from the
  // document without it.
  await expect.poll(() => editor.data().blocks).toHaveLength(1);
  editor.insertBlockText(ann.block(0), 4, " and more");
  await note.expectEverywhere([ann], ["base and more"]);
  const readKinds = async () => {
    const texts = (await getSetAsideDocs(userId)).filter(({ from }) => from.docId === note.docId);
    return texts.map(({ data }) => data.blocks.map(({ type }) => type));
  };
  // What is kept is the whole document as Ann saw it, image included, and not just the edit that
  // could not be sent.
  await expect.poll(readKinds).toEqual([["text", "embed", "text"]]);
});

test.each(["bob", "reader"] as const)("%s, at the same computer, leaves Ann's unsent edits to her", async (other) => {
  const note = await SharedNote.create(["base"]);
  const { userId } = await note.auth("ann");
  const ann = await note.openHere("ann", { offline: true });
  ann.editor.insertBlockText(ann.block(0), 4, " by Ann");
  ann.editor.destroy();
  // Her edit must be stored under her id before the next user opens the note, or there would be
  // nothing to keep apart.
  await expect.poll(() => localText(note, userId)).toBe("base by Ann");

  const next = await note.openHere(other);
  await note.expectEverywhere([next], ["base"]);
  next.editor.destroy();
  await note.expectEverywhere([await note.openHere("ann")], ["base by Ann"]);
});

test("a copy without an owner goes to the first user who opens it, with its unsent edits", async () => {
  const note = await SharedNote.create();
  await newOfflineDoc(note.team.kbGuid, note.docId, text2doc("old"));
  // Ann's id already finds the ownerless copy before she has opened the note.
  expect(await localText(note, (await note.auth("ann")).userId)).toBe("old");
  const ann = await note.openHere("ann");
  // Reading fails until the note has been uploaded; the second handler turns that into empty text,
  // so polling goes on.
  await expect
    .poll(() =>
      note.onServer().then(
        (data) => docData2Text(data),
        () => "",
      ),
    )
    .toBe("old");
  // The copy has moved to Ann and was not duplicated: a read without an owner finds nothing any
  // more.
  expect([ann.texts(), await localText(note)]).toEqual([["old"], undefined]);
});
