/*
 * Plays out tag changes on two devices that share one server, and checks that both end with the
 * same tree. Changes go through the page api and travel only where a test calls `carry`, `upload`
 * or `download`, so the order of these calls decides which conflict arises. The last test needs
 * one device only and checks who may change tags.
 */
import { describe, expect, inject, test } from "vitest";
import { addNote, beforeAnswer, carry, download, newDevice, twoDevices, upload } from "../testing/notes.ts";

const serverUrl = inject("serverUrl");

describe("a tag", () => {
  test("reaches another device in its place, is counted there, and is deleted with its subtree and its marks", async () => {
    const [a, b] = await twoDevices(serverUrl);
    const top = await a.kb.tagApi.createTag("top");
    const child = await a.kb.tagApi.createTag("child", top.tagGuid);
    const other = await a.kb.tagApi.createTag("other");
    // New tags get the current time as `pos`, so 1 puts "other" ahead of "top".
    await a.kb.tagApi.sortTags([Object.assign(other, { pos: 1 })]);
    const { docGuid } = await addNote(a, { tags: `${top.tagGuid}*${other.tagGuid}*${child.tagGuid}` });
    await carry(a, b);
    await b.container.get("tag.service").recount(b.kbGuid);
    // The one note bears all three tags. "top" shows 2, its own 1 and the 1 of "child", although
    // it is the same note.
    expect(await b.kb.tagApi.getTreeTags()).toMatchObject([
      { name: "other", parentGuid: "rootTagGuid", noteCount: 1 },
      { name: "top", noteCount: 2, children: [{ name: "child", noteCount: 1 }] },
    ]);

    await b.kb.tagApi.deleteTag(top);
    // The deletion has not been uploaded yet; this download must not bring the deleted tags back.
    await download(b);
    expect(await b.kb.tagApi.getTreeTags()).toMatchObject([{ name: "other" }]);
    await carry(b, a);
    expect(await a.container.get("tag.service").getTags(a.kbGuid)).toMatchObject([{ name: "other" }]);
    expect(await a.kb.docApi.getTagDocs(other.tagGuid)).toMatchObject([{ docGuid, tags: other.tagGuid }]);
  });

  // The one who comes second learns of the other's change before its own goes up, or leaves both to the server.
  test.each([true, false])(
    "keeps its new name where another device moves it (after a download: %s)",
    async (learns) => {
      const [a, b] = await twoDevices(serverUrl);
      const idea = await a.kb.tagApi.createTag("idea");
      const work = await a.kb.tagApi.createTag("work");
      await carry(a, b);
      await a.kb.tagApi.updateTag(Object.assign(idea, { name: "Idea" }));
      // Only `pos` is handed over, so b records `["pos"]` as changed while a records `["name"]`.
      // "work" gets 1 and "idea" 2. Sending b's old name as a change would undo the renaming.
      await b.kb.tagApi.sortTags([work, idea].map(({ kbGuid, tagGuid }, pos) => ({ kbGuid, tagGuid, pos: pos + 1 })));
      await upload(a);
      if (learns) await download(b);
      await carry(b, a);
      // Without the earlier download, b gets the new name only now.
      await download(b);
      for (const { kb } of [a, b])
        expect(await kb.tagApi.getTreeTags()).toMatchObject([{ name: "work" }, { name: "Idea" }]);
    },
  );

  test("stays in the tree when two are moved under each other, or their parent is deleted elsewhere", async () => {
    const [a, b] = await twoDevices(serverUrl);
    const [first, second, third, doomed] = await Promise.all(
      ["first", "second", "third", "doomed"].map((name) => a.kb.tagApi.createTag(name)),
    );
    await carry(a, b);
    const { kbGuid } = a;
    // `pos` also tells which move came first: settleParents lifts the tag with the smallest one
    // out of a circle.
    const put = ({ kb }: typeof a, tag: typeof first, parent: typeof first, pos: number) =>
      kb.tagApi.sortTags([{ kbGuid, tagGuid: tag!.tagGuid, parentGuid: parent!.tagGuid, pos }]);
    await put(a, second, first, 20);
    await put(a, third, doomed, 30);
    await put(b, first, second, 10);
    await b.kb.tagApi.deleteTag(doomed!);
    await carry(a, b);
    await carry(b, a);
    // "first" (10) and "second" (20) name each other as parent, so "first" goes to the root and
    // keeps "second" below it. "third" (30) has lost its parent and goes to the root too, after
    // "first".
    for (const { kb } of [a, b])
      expect(await kb.tagApi.getTreeTags()).toMatchObject([
        { name: "first", parentGuid: "rootTagGuid", children: [{ name: "second", children: [] }] },
        { name: "third", parentGuid: "rootTagGuid" },
      ]);

    // deleteTag looks for descendants in the settled tree. Going by b's own move, "first" would
    // lie below "second" and be deleted with it.
    await b.kb.tagApi.deleteTag(second!);
    expect(await b.kb.tagApi.getTreeTags()).toMatchObject([{ name: "first", children: [] }, { name: "third" }]);
  });

  // Each side's additions and removals count, not its whole list: b takes "old" off and adds "b",
  // a only adds "a". That a's list still holds "old" must not bring it back.
  test.each([true, false])("joins those that others give the same note (after a download: %s)", async (learns) => {
    const [a, b] = await twoDevices(serverUrl);
    const { docGuid } = await addNote(a, { tags: "old*kept" });
    await carry(a, b);
    await a.kb.docApi.updateDocInfo(docGuid, { tags: "old*kept*a" });
    await b.kb.docApi.updateDocInfo(docGuid, { tags: "kept*b" });
    await upload(a);
    if (learns) await download(b);
    await carry(b, a);
    await download(b);
    for (const { kb } of [a, b]) expect((await kb.docApi.getDoc(docGuid)).tagGuids.sort()).toEqual(["a", "b", "kept"]);
  });

  test("that is renamed during its upload stays unsent, and no download replaces it", async () => {
    const [a, b] = await twoDevices(serverUrl);
    const tag = await a.kb.tagApi.createTag("first");
    // The server has been sent "first" when the name changes here. After the answer, upload finds
    // that the stored name differs from the sent one, and keeps the tag unsent with `["name"]` as
    // its changed fields.
    beforeAnswer(a, "/ks/tag/upload/", () => a.kb.tagApi.updateTag(Object.assign(tag, { name: "second" })));
    await upload(a);
    await download(a);
    // Replacing the whole list is the other way in for server tags, and has to spare the unsent
    // name as well.
    await a.container.get("tag.service").getTags(a.kbGuid, true);
    await carry(a, b);
    expect(await b.kb.tagApi.getTreeTags()).toMatchObject([{ name: "second" }]);
  });

  test("is not an editor's to change", async () => {
    const { kb, kbGuid, userContainer } = await newDevice(serverUrl);
    const tag = await kb.tagApi.createTag("tag");
    // The tag has to be created before this, as createTag is refused afterwards.
    await userContainer.get("kb.service").updateKb(kbGuid, { type: "biz", roleState: 1, userGroup: 50 });
    for (const change of [
      () => kb.tagApi.createTag("x"),
      () => kb.tagApi.updateTag(tag),
      () => kb.tagApi.deleteTag(tag),
    ]) {
      await expect(change()).rejects.toThrow("not super, can not operate tag");
    }
  });
});
