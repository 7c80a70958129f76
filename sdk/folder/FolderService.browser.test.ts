import { describe, expect, inject, test, vi } from "vitest";
import { DocRepository } from "../doc/DocRepository.ts";
import { FolderEntity } from "./FolderEntity.ts";
import { addNote, beforeAnswer, cachedIds, carry, download, newDevice, upload } from "../testing/notes.ts";
import type { TestDevice } from "../testing/TestDevice.ts";

const service = (device: TestDevice) => device.container.get("folder.service");
const locations = async (device: TestDevice) =>
  (await service(device).getFolders(device.kbGuid)).map(({ location }) => location);
const categories = async (device: TestDevice) =>
  (await device.kb.docApi.getCategoryDocs("/")).map((doc) => doc.category).sort();
const cursor = async (device: TestDevice) =>
  (await device.container.get("kb.version.service").getLocalKbVersion(device.kbGuid)).folderVersion;

const ALL = ["/A/", "/A/B/", "/A0/", "/My Notes/"];

/** One note in each folder; the folders are made by the count. */
async function deviceWithFolders(): Promise<TestDevice> {
  const device = await newDevice(inject("serverUrl"));
  for (const category of ALL) await addNote(device, { category });
  await service(device).recount(device.kbGuid, true);
  return device;
}

describe("a folder", () => {
  test("that is renamed during a count doesn't come back under its old name", async () => {
    const device = await deviceWithFolders();
    const docs = device.container.get(DocRepository);
    const counts = await docs.countByCategory(device.kbGuid);
    await device.kb.folderApi.updateFolder("/A/", { name: "X" });
    vi.spyOn(docs, "countByCategory").mockResolvedValueOnce(counts);
    await service(device).recount(device.kbGuid, true);
    expect(await locations(device)).toEqual(["/A0/", "/My Notes/", "/X/", "/X/B/"]);
  });

  test("isn't made for a note that names far too many levels, and those that were made go with the next sync", async () => {
    const device = await deviceWithFolders();
    const category = `${"/a".repeat(200)}/`;
    await addNote(device, { category });
    expect(await service(device).recount(device.kbGuid, true)).toEqual([]);

    await service(device).createFolderP(device.kbGuid, category);
    const tree = JSON.stringify(await device.kb.folderApi.getTreeFolders());
    expect(tree.match(/"name":"a"/g)).toHaveLength(100);
    await service(device).uploadFolders(device.kbGuid);
    expect(await locations(device)).toHaveLength(ALL.length + 100);
    expect(await cursor(device)).toBeGreaterThan(0);
  });

  test("is renamed with its subtree, its notes and its counts, and not with its neighbour", async () => {
    const device = await deviceWithFolders();
    await upload(device);
    await service(device).uploadFolders(device.kbGuid);
    await device.kb.folderApi.updateFolder("/A/", { name: "X", position: 0 });

    const moved = ["/A0/", "/My Notes/", "/X/", "/X/B/"];
    expect([await locations(device), await categories(device), await cursor(device)]).toEqual([moved, moved, -1]);
    expect(await device.kb.docApi.getCategoryDocs("/X/B/")).toMatchObject([{ status: "localInfoModified" }]);
    expect((await device.kb.folderApi.getTreeFolders())[0]).toMatchObject({
      name: "X",
      noteCount: 2,
      children: [{ location: "/X/B/" }],
    });
    expect(device.machine.workerRequests.at(-1)).toMatchObject({ action: "startSyncKb", data: { delay: 10_000 } });
  });

  test.each([
    ["/My Notes/", { name: "X" }, "can operate default folder"],
    ["/A/", { parentLocation: "A0/" }, "invalid parent location: A0/"],
    ["/A/", { parentLocation: "/A/B/" }, "invalid parent location: /A/B/"],
    ["/A/", { name: "My Notes" }, "already exits"],
    ["/A/", { name: "a*" }, "invalid folder name"],
    ["/Nowhere/", { position: 1 }, "no folder"],
  ])("%s refuses %j, and the changes before it are undone", async (location, params, message) => {
    const device = await deviceWithFolders();
    const updates = [
      { location: "/A0/", params: { name: "Y" } },
      { location, params },
    ];
    await expect(device.kb.folderApi.updateFolders(updates)).rejects.toThrow(message);
    expect([await locations(device), await categories(device)]).toEqual([ALL, ALL]);
  });

  test("is deleted with all its notes, or not at all", async () => {
    const device = await deviceWithFolders();
    const { kbGuid, kb, container } = device;
    const folder = await service(device).ensureFolder(kbGuid, "/A/");
    const [{ docGuid } = expect.unreachable()] = await kb.docApi.getCategoryDocs("/A/B/");
    await container.get(DocRepository).update(kbGuid, docGuid, { owner: "other@example.com" });
    const kbs = device.userContainer.get("kb.service");

    await kbs.updateKb(kbGuid, { type: "biz", roleState: 1, userGroup: 100 });
    await expect(kb.folderApi.deleteFolder(folder)).rejects.toThrow("can not edit");
    expect([await locations(device), await categories(device), (await cachedIds(device)).length]).toEqual([
      ALL,
      ALL,
      4,
    ]);

    await kbs.updateKb(kbGuid, { type: "person" });
    await kb.folderApi.deleteFolder(folder);
    const rest = ["/A0/", "/My Notes/"];
    expect([await locations(device), await categories(device)]).toEqual([rest, rest]);
    // Texts that the server lacks stay until its trash has them.
    await upload(device);
    expect(await cachedIds(device)).toHaveLength(2);
  });
});

describe("a folder that another device has renamed", () => {
  /** The list reaches the second device, and the notes don't yet. */
  async function afterTheList(): Promise<[TestDevice, TestDevice]> {
    const a = await deviceWithFolders();
    await upload(a);
    await service(a).uploadFolders(a.kbGuid);
    const b = await a.signInElsewhere();
    await b.markSynced();
    await download(b);
    await a.kb.folderApi.updateFolder("/A/", { name: "X" });
    await service(a).uploadFolders(a.kbGuid);
    await service(b).getFolders(b.kbGuid, true);
    return [a, b];
  }

  test("doesn't come back when the sync was cut off before the notes", async () => {
    const [, b] = await afterTheList();
    expect(await service(b).recount(b.kbGuid, false)).toEqual([]);
    await addNote(b, { category: "/A/" });
    expect(await service(b).recount(b.kbGuid, false)).toEqual(["/A/"]);
  });

  test("comes back only for as long as that device keeps the notes to itself", async () => {
    const [a, b] = await afterTheList();
    expect((await service(b).recount(b.kbGuid, true)).sort()).toEqual(["/A/", "/A/B/"]);
    await service(b).uploadFolders(b.kbGuid);
    await carry(a, b);
    await service(b).recount(b.kbGuid, true);
    await service(b).uploadFolders(b.kbGuid);
    await service(a).getFolders(a.kbGuid, true);
    for (const device of [a, b]) expect(await locations(device)).toEqual(["/A0/", "/My Notes/", "/X/", "/X/B/"]);
  });
});

describe("a folder that the count has made stays when it was emptied", () => {
  const docsOf = (device: TestDevice, category: string) => device.kb.docApi.getCategoryDocs(category);

  test.each<{ by: string; empty: (device: TestDevice) => Promise<unknown> }>([
    {
      by: "by a deletion",
      async empty(device) {
        for (const doc of await docsOf(device, "/A0/")) await device.kb.docApi.deleteDoc(doc);
      },
    },
    {
      by: "by a move",
      async empty(device) {
        for (const { docGuid } of await docsOf(device, "/A0/"))
          await device.kb.docApi.updateDocInfo(docGuid, { category: "/A/" });
      },
    },
    {
      by: "of its subfolder",
      empty: (device) => device.kb.folderApi.deleteFolder(FolderEntity.at(device.kbGuid, "/Parent/Child/", 1)),
    },
  ])("$by", async ({ empty }) => {
    const device = await deviceWithFolders();
    await addNote(device, { category: "/Parent/Child/" });
    await service(device).recount(device.kbGuid, true);
    await empty(device);
    await service(device).recount(device.kbGuid, true);
    expect(await locations(device)).toEqual(expect.arrayContaining(["/A0/", "/Parent/"]));
  });

  test("of the notes that another device had moved before, but for one that was put in since", async () => {
    const a = await deviceWithFolders();
    const b = await a.signInElsewhere();
    await b.markSynced();
    await carry(a, b);
    for (const { docGuid } of await docsOf(a, "/A0/")) await a.kb.docApi.updateDocInfo(docGuid, { category: "/A/" });
    await service(b).recount(b.kbGuid, true);
    const added = await addNote(b, { category: "/A0/" });
    await service(b).recount(b.kbGuid, true);
    await b.kb.docApi.deleteDoc(added);
    await carry(a, b);
    await service(b).recount(b.kbGuid, true);
    expect(await locations(b)).toContain("/A0/");
  });
});

describe("the folder list", () => {
  test("comes from the server before the first sync, when no count may add to it", async () => {
    const device = await deviceWithFolders();
    await addNote(device, { category: "/Unlisted/" });
    await upload(device);
    await service(device).createFolderP(device.kbGuid, "/Deleted Items/Old/");
    await service(device).uploadFolders(device.kbGuid);

    const fresh = await device.signInElsewhere();
    expect(await fresh.kb.docApi.getCategoryDocs("/")).toHaveLength(5);
    expect([await service(fresh).recount(fresh.kbGuid, true), await cursor(fresh)]).toEqual([[], 0]);
    expect((await fresh.kb.folderApi.getTreeFolders()).map(({ name }) => name)).toEqual(["A", "A0", "My Notes"]);
    await expect(fresh.kb.folderApi.createFolder("New", 1)).rejects.toThrow("syncing");
  });

  test.each([
    { method: "PUT", transfer: (device: TestDevice) => service(device).uploadFolders(device.kbGuid) },
    { method: "GET", transfer: (device: TestDevice) => service(device).getFolders(device.kbGuid, true) },
  ])("keeps what was changed during a $method, and stays unsent", async ({ method, transfer }) => {
    const device = await deviceWithFolders();
    await service(device).uploadFolders(device.kbGuid);
    expect(await cursor(device)).toBeGreaterThan(0);
    await device.kb.folderApi.createFolder("Earlier", 1);
    beforeAnswer(device, `${method} `, async () => {
      await device.kb.folderApi.createFolder("New", 1);
      await device.kb.folderApi.updateFolder("/A/", { name: "X" });
    });
    await transfer(device);
    const all = ["/A0/", "/Earlier/", "/My Notes/", "/New/", "/X/", "/X/B/"];
    expect([await locations(device), await cursor(device)]).toEqual([all, -1]);
  });
});
