import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { createTextBlockData, docData2Text, type DocData, text2doc } from "../../../commons/index.ts";
import { all, comment, expectWriting, marked, startReply, threads } from "../../testing/comments.ts";
import { pictureFile } from "../../testing/media.ts";
import type { TestEditor } from "../../testing/openEditor.ts";
import { readChanges } from "../../testing/readChanges.ts";
import { moveBlocksAfter } from "../darg/movedBlocks.ts";
import { newOfflineDoc } from "./offlineDocs.ts";
import { SharedNote } from "./testing/SharedNote.ts";

const content = (text: string): DocData => ({ blocks: [createTextBlockData(text)], comments: {} });

test("comments written offline meet others' edits, also two on one block", async () => {
  const note = await SharedNote.create(["one two", "block"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  bob.editor.setOffline(true);
  await bob.select(0, 4, 0, 7);
  await comment(bob, "word");
  bob.editor.addCommentToBlock(bob.block(1), bob.editor.addBlockComment(bob.block(1), "bob"), { noEditComment: true });
  ann.editor.insertBlockText(ann.block(0), 0, "zero ");
  ann.editor.addBlockComment(ann.block(1), "ann");
  await expect.poll(() => ann.editor.isDirty()).toBe(false);
  bob.editor.setOffline(false);
  for (const e of [ann, bob]) {
    await expect.poll(() => threads(e).flat().sort()).toEqual(["ann", "bob", "word"]);
    expect(marked(e)).toEqual(["two"]);
  }
});

test.each([
  { name: "thread", deleteIt: (e: TestEditor, id: string) => e.editor.deleteComment(id), left: [["wait!"]] },
  {
    name: "words",
    deleteIt: (e: TestEditor) => e.editor.deleteBlockText(e.block(0), 0, 3),
    left: [["first", "wait!"]],
  },
])("a reply being written outlives the deletion of its $name", async ({ deleteIt, left }) => {
  const note = await SharedNote.create(["one two"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  await ann.select(0, 0, 0, 3);
  const id = await comment(ann, "first");
  await expect.poll(() => all(bob, ".comment-item")).toHaveLength(1);
  expect(() => bob.editor.deleteComment(id)).toThrow("Access Denied");
  await startReply(bob);
  await bob.type("wait");
  deleteIt(ann, id);
  await expect.poll(() => threads(bob)).toEqual([]);
  bob.editor.updateCommentsCore();
  await bob.type("!\n");
  await expect.poll(() => threads(ann)).toEqual(left);
});

const DELETIONS = [
  { name: "words", deleteIt: (e: TestEditor) => e.editor.deleteBlockText(e.block(0), 3, 7), left: ["one", "three"] },
  {
    name: "line",
    deleteIt: (e: TestEditor) => e.editor.deleteBlock(e.block(0), { localAction: true }),
    left: ["three"],
  },
];

test.each(DELETIONS)(
  "a comment outlives the $name that another deletes while it is being written",
  async (deletion) => {
    const { deleteIt, left } = deletion;
    const note = await SharedNote.create(["one two", "three"]);
    const [ann, bob] = [await note.open("ann"), await note.open("bob")];
    await ann.select(0, 4, 0, 7);
    ann.editor.executeTextCommand("comment");
    await expectWriting(ann);
    await ann.type("import");
    deleteIt(bob);
    await expect.poll(() => ann.texts()).toEqual(left);
    await ann.type("ant\n");
    await expect.poll(() => threads(bob)).toEqual([["important"]]);
    expect(bob.stored(0).comments).toHaveLength(1);
  },
);

test("a comment outlives its line when another goes back to a version without it while it is being written", async () => {
  const note = await SharedNote.create(["one", "two"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const { version } = await bob.editor.createVersion("", false);
  ann.editor.insertTextBlock(ann.editor.rootContainer(), 1, "new");
  await ann.select(1, 0, 1, 3);
  ann.editor.executeTextCommand("comment");
  await expectWriting(ann);
  await ann.type("import");
  await note.expectEverywhere([ann, bob], ["one", "new", "two"]);
  await bob.editor.revertVersion(version);
  await note.expectEverywhere([ann, bob], ["one", "two"]);
  await ann.type("ant\n");
  await expect.poll(() => threads(bob)).toEqual([["important"]]);
});

test.each(DELETIONS)("a comment sent offline outlives the $name that another has deleted by then", async (deletion) => {
  const note = await SharedNote.create(["one two", "three"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  ann.editor.setOffline(true);
  await ann.select(1, 0, 1, 5);
  await comment(ann, "deleted with its words");
  await ann.select(1, 0, 1, 5);
  await ann.press("Delete");
  ann.editor.updateCommentsCore();
  await ann.select(0, 4, 0, 7);
  await comment(ann, "important");
  deletion.deleteIt(bob);
  await expect.poll(() => bob.editor.isDirty()).toBe(false);
  ann.editor.setOffline(false);
  await expect.poll(() => threads(bob)).toEqual([["important"]]);
  await expect.poll(() => threads(ann)).toEqual([["important"]]);
  // Once others know of it, it goes with what it is about.
  bob.editor.deleteBlock(bob.block(0), { localAction: true });
  await expect.poll(() => threads(ann)).toEqual([]);
});

test("a comment goes along with a line that another moves, and moves back", async () => {
  const note = await SharedNote.create(["one", "two", "three"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const expectBoth = (...expected: string[]) =>
    expect.poll(() => [ann.texts(), bob.texts()]).toEqual([expected, expected]);
  bob.editor.setOffline(true);
  moveBlocksAfter(bob.editor, bob.block(0), bob.block(1));
  ann.editor.addBlockComment(ann.block(0), "meanwhile");
  await expect.poll(() => ann.editor.isDirty()).toBe(false);
  bob.editor.setOffline(false);
  await expectBoth("two", "one", "three");
  await expect.poll(() => [threads(ann), threads(bob)]).toEqual([[["meanwhile"]], [["meanwhile"]]]);
  bob.editor.undo();
  await expectBoth("one", "two", "three");
  expect([threads(ann), threads(bob)]).toEqual([[["meanwhile"]], [["meanwhile"]]]);
});

test("going back to a version keeps what has been said since, and tells the host the title", async () => {
  const note = await SharedNote.create(["one two", "three", "end"]);
  const onTitleChanged = vi.fn();
  const ann = await note.open("ann", { titleInEditor: true, callbacks: { onTitleChanged } });
  const { version } = await ann.editor.createVersion("", false);
  await ann.select(0, 4, 0, 7);
  await comment(ann, "words");
  moveBlocksAfter(ann.editor, ann.block(1), ann.block(2));
  ann.editor.addBlockComment(ann.block(2), "line");
  ann.editor.insertBlockText(ann.block(0), 0, "zero ");
  const added = ann.editor.insertTextBlock(null, -1, "four");
  ann.editor.addBlockComment(added, "goes with its line");
  await expect.poll(() => ann.editor.isDirty()).toBe(false);
  await ann.editor.revertVersion(version);
  await expect.poll(() => ann.texts()).toEqual(["one two", "three", "end"]);
  expect(threads(ann)).toEqual([["words"], ["line"]]);
  expect(onTitleChanged.mock.lastCall?.[2]).toBe("one two");
});

test("what is said offline is there after another has gone back to a version, also about a line that this lacks", async () => {
  const note = await SharedNote.create(["one two"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  const { version } = await ann.editor.createVersion("", false);
  await ann.select(0, 0, 0, 3);
  const id = await comment(ann, "first");
  ann.editor.insertTextBlock(null, -1, "three");
  await expect.poll(() => [threads(bob).length, bob.texts().length]).toEqual([1, 2]);
  bob.editor.setOffline(true);
  bob.editor.createComment(id, id, content("answer"), "");
  await bob.select(1, 0, 1, 5);
  await comment(bob, "about three");
  await ann.editor.revertVersion(version);
  await expect.poll(() => ann.texts()).toEqual(["one two"]);
  bob.editor.setOffline(false);
  for (const e of [ann, bob]) await expect.poll(() => threads(e)).toEqual([["first", "answer"], ["about three"]]);
  expect(bob.texts()).toEqual(["one two"]);
});

test.each([
  { name: "a look at another note", leave: ({ editor }: TestEditor) => editor.destroy() },
  {
    name: "a new start",
    leave({ editor }: TestEditor) {
      window.dispatchEvent(new PageTransitionEvent("pagehide"));
      editor.rootElement.remove();
    },
  },
])("what is typed into comments and replies is there again after $name", async ({ leave }) => {
  const note = await SharedNote.create(["one two"]);
  const first = await note.open("ann");
  await first.select(0, 0, 0, 3);
  await comment(first, "sent");
  await startReply(first);
  await first.type("a reply");
  await first.select(0, 4, 0, 7);
  first.editor.executeTextCommand("comment");
  await expectWriting(first);
  await first.type("a thought");
  leave(first);

  const second = await note.open("ann");
  const written = () => all(second, ".comment-item-editing .text-block").map(({ textContent }) => textContent);
  await expect.poll(() => written().sort()).toEqual(["a reply", "a thought"]);
  expect(document.activeElement?.closest(".comment-item-editing")).toBeNull();
  second.editor.destroy();
  await expect.poll(async () => Object.keys((await note.onServer()).comments)).toHaveLength(2);
});

test("a comment that was not begun goes when its note is left", async () => {
  const note = await SharedNote.create(["one two"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  await ann.select(0, 0, 0, 3);
  ann.editor.executeTextCommand("comment");
  await expectWriting(ann);
  await expect.poll(() => threads(bob)).toEqual([[""]]);
  ann.editor.destroy();
  await expect.poll(() => threads(bob)).toEqual([]);
  expect(marked(bob)).toEqual([]);
});

test("a writer comments while only reading, and takes the comments back", async () => {
  const note = await SharedNote.create(["one two", "- item"]);
  const [ann, bob] = [await note.open("ann"), await note.open("bob", { readonly: true })];
  await bob.select(0, 0, 0, 3);
  const id = await comment(bob, "text");
  const blockId = bob.editor.addBlockComment(bob.block(1), "block");
  bob.editor.createComment(id, id, content("more"), "");
  await expect.poll(() => threads(ann)).toEqual([["text", "more"], ["block"]]);
  bob.editor.deleteComment(blockId);
  await expect.poll(async () => (await note.onServer()).blocks[1]?.comments).toBeUndefined();

  const reader = await note.open("reader", {}, { permission: "r" });
  reader.editor.setCommentsVisible(true);
  expect(all(reader, ".comment-item")).toHaveLength(2);
  expect(() => reader.editor.createComment(id, id, content("no"), "")).toThrow("Access Denied");
});

test("a picture in a comment is stored with the note, and shows to others", async () => {
  const note = await SharedNote.create(["one"]);
  const [ann, bob] = [await note.open("ann", { readonly: true }), await note.open("bob")];
  ann.editor.addBlockComment(ann.block(0));
  await expectWriting(ann);
  vi.spyOn(HTMLInputElement.prototype, "click").mockImplementationOnce(function (this: HTMLInputElement) {
    const chosen = new DataTransfer();
    chosen.items.add(pictureFile("a.svg"));
    Object.assign(this, { files: chosen.files }).dispatchEvent(new Event("change"));
  });
  all(ann, ".comment-item-image")[0]?.click();
  await expect.poll(() => all(ann, ".comment-btn-send:enabled")).toHaveLength(1);
  all(ann, ".comment-btn-send")[0]?.click();
  await expect
    .poll(() => {
      bob.editor.setCommentsVisible(true);
      return bob.editor.rootElement.querySelector<HTMLImageElement>(".comment-item img.editor-image")?.naturalWidth;
    })
    .toBeGreaterThan(1);
});

test("a version holds what was typed last, also in a note that the service doesn't know yet", async () => {
  const note = await SharedNote.create();
  await newOfflineDoc(note.team.kbGuid, note.docId, text2doc("typed"));
  const ann = await note.open("ann", { offline: true });
  ann.editor.insertBlockText(ann.block(0), -1, " last");
  await expect(ann.editor.createVersion("", false)).rejects.toThrow("not been saved yet");
  ann.editor.setOffline(false);
  const { version } = await ann.editor.createVersion("", false);
  expect(docData2Text(await ann.editor.getVersion(version))).toBe("typed last");
});

test("undo brings back no words that a revert has brought back already", async () => {
  const note = await SharedNote.create(["one two"]);
  const ann = await note.open("ann");
  const { version } = await ann.editor.createVersion("", false);
  ann.editor.deleteBlockText(ann.block(0), 0, 4);
  await ann.editor.revertVersion(version);
  await note.expectEverywhere([ann], ["one two"]);
  ann.editor.undo();
  expect(ann.texts()).toEqual(["one two"]);
});

test("the history shows what changed, and a revert keeps the present state as a version", async () => {
  const note = await SharedNote.create(["first"]);
  const onLoad = vi.fn();
  const ann = await note.open("ann", { callbacks: { onLoad } });
  await ann.editor.createVersion("", false);
  ann.editor.insertBlockText(ann.block(0), -1, " second");
  await expect.poll(() => ann.editor.isDirty()).toBe(false);
  const shown = () => readChanges(document.querySelector(".version-dialog-editor") ?? document.createElement("div"));

  ann.editor.showVersions();
  await expect.poll(shown).toEqual(["first[+ second]"]);
  await expect.element(page.getByRole("button", { name: "Revert" })).toBeDisabled();
  await page.getByRole("option").nth(1).click();
  await expect.poll(shown).toEqual(["first"]);
  ann.editor.insertBlockText(ann.block(0), -1, " unsent");
  document.querySelector<HTMLElement>(".version-revert")?.click();
  await expect.poll(() => [ann.texts(), shown()]).toEqual([["first"], []]);

  ann.editor.showVersions(null, { hideOps: true });
  await expect.element(page.getByRole("option").first()).toHaveTextContent("Reverted from");
  await page.getByRole("option").nth(1).click();
  await expect.poll(shown).toEqual(["first second unsent"]);
  ann.editor.versionDialog?.setShowOps(true);
  await page.getByRole("button", { name: "Play" }).click();
  await expect.poll(shown).toEqual(["first[+ second unsent]"]);
  expect(onLoad).toHaveBeenCalledOnce();
});
