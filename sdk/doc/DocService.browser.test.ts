import { describe, expect, inject, onTestFinished, test, vi } from "vitest";
import { constants } from "../core/constants.ts";
import {
  addNote,
  beforeAnswer,
  bytesOf,
  cachedIds,
  carry,
  download,
  evictCache,
  newDevice,
  openBytes,
  textOf,
  twoDevices,
  upload,
} from "../testing/notes.ts";
import type { TestDevice } from "../testing/TestDevice.ts";
import { DocEntity } from "./DocEntity.ts";
import { DocRepository } from "./DocRepository.ts";

const serverUrl = inject("serverUrl");
const picture = (name: string, text = name) => ({ name, buffer: bytesOf(text) });
const service = (device: TestDevice) => device.container.get("doc.service");
const read = (device: TestDevice, docGuid: string) => device.kb.docApi.getDoc(docGuid, "local");
const save = (device: TestDevice, docGuid: string, html: string, names: string[] = []) =>
  device.kb.docApi.saveHtml(docGuid, html, "", names);

async function resourcesOf(device: TestDevice, docGuid: string): Promise<Record<string, string>> {
  await device.kb.docApi.getHtml(docGuid);
  const resources = await device.kb.docApi.getAllResources(docGuid);
  return Object.fromEntries(resources.map(({ name, buffer }) => [name, textOf(buffer)]));
}

/** A note that both devices know; only the first has its body. */
async function sharedNote(resources = [picture("a.png")]) {
  const [a, b] = await twoDevices(serverUrl);
  const { docGuid } = await addNote(a, { resources });
  await carry(a, b);
  return { a, b, docGuid };
}

describe("a note", () => {
  test("reaches another device with its resources, whatever their names and sizes", async () => {
    const texts = {
      "图 1.png": "one",
      "a#b.png": "two",
      "a#c.png": "three",
      "empty.txt": "",
      "big.bin": "x".repeat(2_000_001),
    };
    const { a, b, docGuid } = await sharedNote(Object.entries(texts).map(([name, text]) => picture(name, text)));
    expect([(await read(a, docGuid)).status, (await read(b, docGuid)).status]).toEqual([
      "normal",
      "serverDataModified",
    ]);
    expect(await b.kb.docApi.getHtml(docGuid)).toBe("<p>one</p>");
    expect(await resourcesOf(b, docGuid)).toEqual(texts);
    expect((await read(b, docGuid)).status).toBe("normal");
  });

  test("loses the resources that a save doesn't name, and keeps those never fetched or evicted", async () => {
    const { a, b, docGuid } = await sharedNote(["a.png", "b.png", "c.png"].map((name) => picture(name)));
    await b.kb.docApi.getHtml(docGuid);
    await service(b).getResource(b.kbGuid, docGuid, "b.png");
    await evictCache(b);
    await save(b, docGuid, "two", ["a.png", "b.png"]);
    await carry(b, a);
    expect(await resourcesOf(a, docGuid)).toEqual({ "a.png": "a.png", "b.png": "b.png" });
  });

  test.each(["a longer picture", "other", ""])(
    "gets a resource that was replaced under its name by %j",
    async (text) => {
      const { a, b, docGuid } = await sharedNote([picture("a.png", "first"), picture("b.png")]);
      await resourcesOf(b, docGuid);
      await a.kb.docApi.saveResource(docGuid, "a.png", new Blob([text]));
      await save(a, docGuid, "two", ["a.png", "b.png"]);
      await a.control("requests");
      await carry(a, b);
      expect(await resourcesOf(b, docGuid)).toEqual({ "a.png": text, "b.png": "b.png" });
      // The other picture travels neither up nor down.
      const requests = await a.control<{ method: string; path: string }[]>("requests");
      expect(requests.filter(({ path }) => path.startsWith("/ks/object/"))).toMatchObject([
        { method: "POST" },
        { method: "GET" },
      ]);
    },
  );

  test("takes text also when two devices have filled it with pictures", async () => {
    const device = await newDevice(serverUrl);
    const { docGuid } = await addNote(device, { resources: [picture("a.png")] });
    const { SizeLimit } = constants;
    onTestFinished(() => void Object.assign(constants, { SizeLimit }));
    Object.assign(constants, { SizeLimit: 4 });
    await save(device, docGuid, "text", ["a.png"]);
    expect(await device.kb.docApi.getHtml(docGuid)).toBe("text");
  });

  test("that is too large is refused before anything is written", async () => {
    const device = await newDevice(serverUrl);
    const { docGuid, dataMd5 } = await addNote(device, { resources: [picture("a.png")] });
    await expect(save(device, docGuid, "x".repeat(constants.HtmlSizeLimit + 1))).rejects.toMatchObject({
      extern: "TooLarge",
    });
    expect(await read(device, docGuid)).toMatchObject({ dataMd5 });
    expect(await cachedIds(device)).toEqual(["a.png", "index.html"]);
    await save(device, docGuid, "x".repeat(constants.HtmlSizeLimit));
    expect(await cachedIds(device)).toEqual(["index.html"]);
  });

  test("keeps every one of the changes that are made at once, and the last of its saves", async () => {
    const device = await newDevice(serverUrl);
    const { docApi } = device.kb;
    const { docGuid } = await addNote(device);
    await Promise.all([
      save(device, docGuid, "x".repeat(1_000_000)),
      docApi.updateDocInfo(docGuid, { title: "title" }),
      docApi.switchTop(docGuid),
      docApi.updateDocInfo(docGuid, { markers: "red" }),
      save(device, docGuid, "last"),
    ]);
    const doc = await read(device, docGuid);
    expect([doc.title, doc.markers, doc.top, await docApi.getHtml(docGuid)]).toEqual(["title", "red", true, "last"]);
  });

  test("goes to the trash with its attachments and comes back with them and its pin", async () => {
    const { a, b, docGuid } = await sharedNote();
    await a.kb.attachmentApi.saveAttachment({ docGuid }, new File(["file"], "f.txt"));
    await a.kb.docApi.switchTop(docGuid);
    await carry(a, b);
    await a.kb.docApi.deleteDoc(await read(a, docGuid));
    await download(a);
    expect([await cachedIds(a), await a.kb.docApi.getCategoryDocs("/")]).toEqual([[], []]);

    await carry(a, b);
    expect([await b.kb.docApi.getCategoryDocs("/"), await b.kb.attachmentApi.getDocAttachments(docGuid)]).toEqual([
      [],
      [],
    ]);
    expect(await b.kb.deletedApi.getDeletedDocs()).toMatchObject([
      { title: "note", deletedInfo: { deletedGuid: docGuid } },
    ]);

    await b.kb.deletedApi.recoverDeleted(docGuid);
    expect((await b.kb.docApi.getDoc(docGuid, "remote"), await read(b, docGuid)).top).toBe(true);
    await download(b);
    expect(await b.kb.attachmentApi.getDocAttachments(docGuid)).toMatchObject([{ name: "f.txt" }]);
  });

  test("isn't made when the server would refuse it for its size", async () => {
    const device = await newDevice(serverUrl);
    await expect(addNote(device, { html: "x".repeat(constants.HtmlSizeLimit + 1) })).rejects.toThrow("html size");
    expect(await device.kb.docApi.getCategoryDocs("/")).toEqual([]);
  });

  test("reaches the trash with a text that was never sent, and comes back with it", async () => {
    const { a, b, docGuid } = await sharedNote();
    await save(a, docGuid, "written on the train");
    const { docGuid: newGuid } = await addNote(a, { html: "new" });
    await a.kb.docApi.deleteDoc(await read(a, docGuid), await read(a, newGuid));
    expect((await a.kb.docApi.getCategoryDocs("/")).length).toBe(0);
    await carry(a, b);
    expect([await b.kb.docApi.getCategoryDocs("/"), await cachedIds(a)]).toEqual([[], []]);

    await b.kb.deletedApi.recoverDeleted(docGuid, newGuid);
    await download(b);
    const texts = [docGuid, newGuid].map((guid) => b.kb.docApi.getHtml(guid));
    expect(await Promise.all(texts)).toEqual(["written on the train", "new"]);
  });

  test("with unsent text survives a deletion made elsewhere", async () => {
    const { a, b, docGuid } = await sharedNote();
    await save(a, docGuid, "written on the train");
    await b.kb.docApi.deleteDoc(await read(b, docGuid));
    await carry(b, a);
    await carry(a, b);
    expect(await b.kb.docApi.getHtml(docGuid)).toBe("written on the train");
  });

  test("of somebody else can't be changed by an author, and a reader creates none", async () => {
    const device = await newDevice(serverUrl);
    const [own, foreign] = [await addNote(device), await addNote(device)];
    await device.container.get(DocRepository).update(device.kbGuid, foreign.docGuid, { owner: "other@example.com" });
    const setRole = (userGroup: number) =>
      device.userContainer.get("kb.service").updateKb(device.kbGuid, { type: "biz", roleState: 1, userGroup });

    await setRole(100);
    await expect(save(device, foreign.docGuid, "two")).rejects.toThrow("can not edit");
    await expect(device.kb.docApi.deleteDoc(foreign, own)).rejects.toThrow("can not edit");
    expect(await device.kb.docApi.getCategoryDocs("/")).toMatchObject([{ docGuid: foreign.docGuid }]);
    await setRole(1000);
    await expect(addNote(device)).rejects.toThrow("can not create");
  });
});

describe("many notes", () => {
  test.each<{ change: string; run: (device: TestDevice, notes: DocEntity[]) => Promise<unknown> }>([
    { change: "deleted", run: ({ kb }, notes) => kb.docApi.deleteDoc(...notes) },
    {
      change: "moved",
      run: ({ kb }, notes) =>
        kb.docApi.updateDocInfos(
          notes.map(({ docGuid }) => docGuid),
          () => ({ category: "/B/" }),
        ),
    },
  ])("are $change all at once or, on a full disk, not at all; and with one sync", async ({ run }) => {
    const device = await newDevice(serverUrl);
    const notes = [];
    for (const title of ["a", "b", "c"]) notes.push(await addNote(device, { title, category: "/A/" }));
    const countNotes = async () => (await device.kb.docApi.getCategoryDocs("/A/")).length;
    let listRefreshes = 0;
    device.kb.messageClient.on("refreshDocList", () => listRefreshes++);
    device.machine.workerRequests.length = 0;

    let room = 2;
    const { put } = IDBObjectStore.prototype;
    const disk = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, ...row) {
      if (room-- <= 0) throw new DOMException("The disk is full", "QuotaExceededError");
      return put.apply(this, row);
    });
    await expect(run(device, notes)).rejects.toThrow("The disk is full");
    disk.mockRestore();
    expect(await countNotes()).toBe(3);

    await run(device, notes);
    const syncs = device.machine.workerRequests.filter(
      (request) => "action" in request && request.action === "startSyncKb",
    );
    expect([await countNotes(), listRefreshes, syncs.length]).toEqual([0, 1, 1]);
  });

  test("lose their covers together, also when one of them is gone by now", async () => {
    const device = await newDevice(serverUrl);
    const { docApi } = device.kb;
    const guids = [];
    for (const title of ["a", "b", "c"]) {
      const { docGuid } = await addNote(device, { title });
      await docApi.uploadCoverImage(docGuid, new Blob(["cover"]));
      guids.push(docGuid);
    }
    await docApi.deleteDoc(await docApi.getDoc(guids[0] ?? ""));
    const changed = await docApi.deleteCoverImage(...guids);
    expect(changed.map(({ title, coverImage }) => [title, coverImage])).toEqual([
      ["b", 0],
      ["c", 0],
    ]);
  });
});

describe("a body download", () => {
  test("follows a rename of an outdated note, and keeps the rename", async () => {
    const { a, b, docGuid } = await sharedNote();
    await b.kb.docApi.getHtml(docGuid);
    await save(a, docGuid, "two");
    await carry(a, b);
    await b.kb.docApi.updateDocInfo(docGuid, { title: "renamed" });
    expect(await b.kb.docApi.getHtml(docGuid)).toBe("two");
    await carry(b, a);
    expect([(await read(a, docGuid)).title, await a.kb.docApi.getHtml(docGuid)]).toEqual(["renamed", "two"]);
  });

  test("never replaces a body that was saved meanwhile", async () => {
    const { b, docGuid } = await sharedNote();
    beforeAnswer(b, "/ks/note/download/", () => save(b, docGuid, "mine"));
    expect(await b.kb.docApi.getHtml(docGuid)).toBe("mine");
    expect((await read(b, docGuid)).status).toBe("localDataModified");
  });

  test("isn't needed to read a note on a full disk, and a save after that keeps its pictures", async () => {
    const { a, b, docGuid } = await sharedNote();
    const cache = Object.getPrototypeOf(await openBytes(b)) as Cache;
    const full = vi.spyOn(cache, "put").mockRejectedValue(new Error("The disk is full"));
    onTestFinished(() => full.mockRestore());
    expect(await b.kb.docApi.getHtml(docGuid)).toBe("<p>one</p>");
    expect(textOf((await b.kb.docApi.getResource(docGuid, "a.png")).buffer)).toBe("a.png");
    full.mockRestore();
    await save(b, docGuid, "two", ["a.png"]);
    await carry(b, a);
    expect([await a.kb.docApi.getHtml(docGuid), await resourcesOf(a, docGuid)]).toEqual(["two", { "a.png": "a.png" }]);
  });

  test("is repeated when a newer body was announced meanwhile", async () => {
    const { a, b, docGuid } = await sharedNote();
    beforeAnswer(b, "/ks/note/download/", () => save(a, docGuid, "two").then(() => carry(a, b)));
    expect(await b.kb.docApi.getHtml(docGuid)).toBe("two");
  });
});

describe("an upload", () => {
  test.each([
    {
      name: "a rename",
      change: (d: TestDevice, guid: string) => d.kb.docApi.updateDocInfo(guid, { title: "x" }),
      left: { status: "localInfoModified", changedFields: ["title"], basedOn: undefined },
    },
    {
      name: "a save",
      change: (d: TestDevice, guid: string) => save(d, guid, "two"),
      left: { status: "localDataModified", changedFields: [] },
    },
    {
      name: "a new abstract",
      change: (d: TestDevice, guid: string) => d.kb.docApi.updateAbstract(guid, "x"),
      left: { status: "normal", basedOn: undefined },
    },
  ])("keeps $name that was made while it ran", async ({ change, left }) => {
    const device = await newDevice(serverUrl);
    const { docGuid } = await addNote(device);
    let changed = {};
    beforeAnswer(device, "/ks/note/upload/", async () => (changed = (await change(device, docGuid)).toPlain()));
    await upload(device);
    expect((await read(device, docGuid)).toPlain()).toEqual({ ...changed, ...left });
  });

  test("sends the body after all when the server lacks it", async () => {
    const [a, b] = await twoDevices(serverUrl);
    const { docGuid } = await addNote(a);
    await a.container.get(DocRepository).update(a.kbGuid, docGuid, { status: "localInfoModified" });
    await carry(a, b);
    expect(await b.kb.docApi.getHtml(docGuid)).toBe("<p>one</p>");
  });

  test.each([{ code: 2005 }, { status: 413 }, { code: 2004, extern: "OrvErrorUploadNoteData" }, { code: 500 }])(
    "of one note that meets %j doesn't hold up the others",
    async (fault) => {
      const device = await newDevice(serverUrl);
      const stuck = await addNote(device, { docGuid: "00000000-0000-4000-8000-000000000000" });
      for (let count = 0; count < 10; count++) await addNote(device);
      await device.control("fail", { path: `/ks/note/upload/${device.kbGuid}/${stuck.docGuid}`, times: -1, ...fault });

      expect(await upload(device)).toMatchObject([{ docGuid: stuck.docGuid, err: { server: true } }]);
      const unsent = (await device.kb.docApi.getCategoryDocs("/")).filter((doc) => doc.localModified);
      expect(unsent).toMatchObject([{ docGuid: stuck.docGuid }]);
    },
  );

  test("of a co-edited note that the editing service lacks asks the editor, a bounded number of times", async () => {
    const device = await newDevice(serverUrl);
    const doc = await addNote(device, { type: "Collaboration", html: undefined });
    const events: unknown[] = [];
    const relay = async (_server: string, _kb: string, _doc: string, isUpload: boolean) => events.push(isUpload) > 0;
    await service(device).uploadDocument(doc, ({ action }) => void events.push(action), relay);
    expect(events).toEqual([true, true, "syncError"]);
    expect((await read(device, doc.docGuid)).localModified).toBe(true);
  });
});

describe("the offline download", () => {
  const goOn = () => Promise.resolve(false);

  test("brings bodies and resources, also of a note that was opened or renamed before", async () => {
    const { a, b, docGuid: opened } = await sharedNote();
    const { docGuid: renamed } = await addNote(a, { resources: [picture("b.png")] });
    await carry(a, b);
    await b.kb.docApi.getHtml(opened);
    await b.kb.docApi.updateDocInfo(renamed, { title: "renamed" });
    await upload(b);
    expect(await service(b).getDownloadDataProgress(b.kbGuid, "all")).toBe(50);

    await service(b).downloadDocumentsData(b.kbGuid, "all", goOn, goOn);
    b.machine.online = false;
    expect([await resourcesOf(b, opened), await resourcesOf(b, renamed)]).toEqual([
      { "a.png": "a.png" },
      { "b.png": "b.png" },
    ]);
  });

  test("goes on after a note whose picture the server refuses", async () => {
    const { a, b } = await sharedNote();
    await addNote(a, { resources: [picture("b.png")] });
    await carry(a, b);
    await b.control("fail", { path: "/ks/object/download/", status: 404 });
    const { downloadedDocs } = await service(b).downloadDocumentsData(b.kbGuid, "all", goOn, goOn);
    expect(downloadedDocs).toHaveLength(1);
  });

  test.each([
    { name: "fails", answer: false, meanwhile: {}, status: "serverDataModified" },
    { name: "succeeds", answer: true, meanwhile: {}, status: "normal" },
    {
      name: "is overtaken by a newer body",
      answer: true,
      meanwhile: { dataMd5: "newer" },
      status: "serverDataModified",
    },
    {
      name: "is overtaken by a rename",
      answer: true,
      meanwhile: { status: "localInfoModified" as const },
      status: "localInfoModified",
    },
  ])("of a co-edited note $name", async ({ answer, meanwhile, status }) => {
    const device = await newDevice(serverUrl);
    const { kbGuid, docGuid } = await addNote(device, { type: "collaboration", html: undefined });
    const docs = device.container.get(DocRepository);
    await docs.update(kbGuid, docGuid, { status: "serverDataModified" });
    const syncEditorDoc = () => docs.update(kbGuid, docGuid, meanwhile).then(() => answer);
    await service(device).downloadDocumentsData(kbGuid, "title", syncEditorDoc, goOn);
    expect((await read(device, docGuid)).status).toBe(status);
  });
});

describe("a cover", () => {
  const coverOf = async (device: TestDevice, docGuid: string) =>
    textOf((await service(device).getCoverImage(device.kbGuid, docGuid)).data);

  test("survives a download before its upload, and a change during it", async () => {
    const { a, b, docGuid } = await sharedNote();
    await a.kb.docApi.uploadCoverImage(docGuid, new Blob(["first"]));
    await download(a);
    expect((await read(a, docGuid)).coverImage).toBeGreaterThan(0);
    beforeAnswer(a, "/ks/note/cover/", () => a.kb.docApi.uploadCoverImage(docGuid, new Blob(["second"])));
    await carry(a, b);
    expect(await coverOf(b, docGuid)).toBe("first");
    await carry(a, b);
    expect(await coverOf(b, docGuid)).toBe("second");
  });

  test("is fetched anew when its change arrived with a body download", async () => {
    const { a, b, docGuid } = await sharedNote();
    await a.kb.docApi.uploadCoverImage(docGuid, new Blob(["first"]));
    await carry(a, b);
    await coverOf(b, docGuid);
    await a.kb.docApi.uploadCoverImage(docGuid, new Blob(["second"]));
    await upload(a);
    await b.kb.docApi.getHtml(docGuid);
    await download(b);
    expect(await coverOf(b, docGuid)).toBe("second");
  });

  test("can be deleted by a device that never fetched it", async () => {
    const { a, b, docGuid } = await sharedNote();
    await a.kb.docApi.uploadCoverImage(docGuid, new Blob(["first"]));
    await carry(a, b);
    await b.kb.docApi.deleteCoverImage(docGuid);
    await carry(b, a);
    expect((await read(a, docGuid)).coverImage).toBe(0);
    expect(await cachedIds(a)).not.toContain("doc_cover.png");
  });
});

describe("a parameter", () => {
  test("that is switched during its upload stays unsent, and no download replaces it", async () => {
    const { a, b, docGuid } = await sharedNote();
    await a.kb.docApi.switchTop(docGuid);
    beforeAnswer(a, "/ks/param/upload/", () => a.kb.docApi.switchTop(docGuid));
    await carry(a, b);
    await download(a);
    expect([(await read(a, docGuid)).top, (await read(b, docGuid)).top]).toEqual([false, true]);
    await carry(a, b);
    expect((await read(b, docGuid)).top).toBe(false);
  });

  test("shows a note as public only when the server knows", async () => {
    const { a, docGuid } = await sharedNote();
    a.machine.online = false;
    await expect(a.kb.docApi.switchPublic(docGuid)).rejects.toMatchObject({ code: 600 });
    expect((await read(a, docGuid)).public).toBe(false);
    a.machine.online = true;
    await a.kb.docApi.switchPublic(docGuid);
    expect((await read(a, docGuid)).public).toBe(true);
  });
});

test("a co-edited note asks for a sync only when its edits have been confirmed", async () => {
  const device = await newDevice(serverUrl);
  const { docGuid, dataMd5 } = await addNote(device, { type: "collaboration", html: undefined });
  const { workerRequests } = device.machine;
  let refreshes = 0;
  device.kb.messageClient.on("refreshDocList", () => refreshes++);
  workerRequests.length = 0;
  for (const status of ["normal", "localDataModified", "localDataModified"] as const) {
    await device.kb.docApi.updateCollaborationDocStatus(docGuid, status);
  }
  expect([refreshes, workerRequests]).toEqual([1, []]);
  await device.kb.docApi.updateCollaborationDocStatus(docGuid, "normal");
  expect(workerRequests).toMatchObject([{ action: "startSyncKb", data: { docGuid } }]);
  expect((await read(device, docGuid)).dataMd5).not.toBe(dataMd5);
});

test("what was written yesterday and goes up today leaves a co-edited note's date where it is later, though not to come", async () => {
  const device = await newDevice(serverUrl);
  const { docGuid, dataModified } = await addNote(device, { type: "collaboration", html: undefined });
  const dateAfter = async (edited?: number) => {
    await device.kb.docApi.updateCollaborationDocStatus(docGuid, "localDataModified", edited);
    return (await read(device, docGuid)).dataModified;
  };
  expect(await dateAfter(dataModified - 1000)).toBe(dataModified);
  expect(await dateAfter(dataModified + 1)).toBe(dataModified + 1);
  await dateAfter(dataModified + 365 * 86_400_000);
  expect(await dateAfter()).toBeLessThanOrEqual(Date.now());
});

test("the latest notes come with the pinned ones, and all notes come whole however many they are", async () => {
  const { kb, kbGuid, container } = await newDevice(serverUrl);
  const docs = Array.from({ length: 1001 }, (_, index) => {
    const doc = DocEntity.fromParam("owner", { kbGuid, category: "/My Notes/", title: String(index) });
    return Object.assign(doc, { dataModified: index });
  });
  await container.get(DocRepository).putDirect(docs);
  // The second is pinned and released again; the last is among the latest anyway.
  for (const index of [0, 1, 1, 1000]) await kb.docApi.switchTop(docs[index]?.docGuid ?? "");

  const titlesOf = (list: DocEntity[]) => list.map(({ title }) => title).toSorted();
  expect(titlesOf(await kb.docApi.getLatestDocs(2))).toEqual(["0", "1000", "999"]);
  expect(titlesOf(await kb.docApi.getCategoryDocs("/"))).toEqual(titlesOf(docs));
});

test("before the first sync has ended, a list shows what has arrived, and what was made and deleted meanwhile", async () => {
  const elsewhere = await newDevice(serverUrl);
  const note = await addNote(elsewhere, { title: "Deleted here" });
  await addNote(elsewhere, { title: "Untouched" });
  await upload(elsewhere);

  const device = await elsewhere.signInElsewhere();
  const titles = async (start = 0) =>
    (await device.kb.docApi.getCategoryDocs("/", start)).map(({ title }) => title).toSorted();
  expect(await titles()).toEqual(["Deleted here", "Untouched"]);
  await device.kb.docApi.deleteDoc(note);
  await addNote(device, { title: "Made here" });
  expect(await titles()).toEqual(["Made here", "Untouched"]);
  await addNote(elsewhere, { title: "Made since" });
  await carry(elsewhere, device);
  // The server's list is cut at some length, here before its first note.
  expect(await titles(9)).toEqual(["Made here", "Made since", "Untouched"]);
});
