import { describe, expect, test, vi } from "vitest";
import { delay } from "../../base/index.ts";
import type { FolderEntity } from "../../sdk/index.ts";
import { createNote, duringRequest, openClient, type TestClient, watchRequests } from "../testing/testClient.ts";
import { Watchdog } from "./Watchdog.ts";

/** The notices of the last sync, each with its progress, up to the first one of `last`. */
function noticesUpTo({ worker }: TestClient, last: string): string {
  const notices = worker.notices.map(({ action, data }) => [action, data.progress].join(" ").trim());
  return notices.slice(0, notices.findIndex((notice) => notice.startsWith(last)) + 1).join(", ");
}

/** Two synced clients of one user, who share one note. */
async function twoClients() {
  const desk = await openClient();
  const laptop = await openClient(desk);
  const note = await createNote(desk, "Plan");
  await desk.worker.syncAll();
  await desk.worker.syncAll();
  await laptop.worker.syncAll();
  await laptop.page.kb.docApi.getHtml(note.docGuid);
  return { desk, laptop, note, docGuid: note.docGuid };
}

test("a full sync reports each step in the order that pages rely on, and signs in by token on its first run only", async () => {
  const client = await openClient();
  const requests = watchRequests(client);
  await client.worker.syncAll(0);
  expect(noticesUpTo(client, "syncKbProgress 100")).toBe(
    "syncStart, syncProgress 0, syncProgress 10, refreshBizList, syncProgress 30, refreshKbList, syncProgress 50, " +
      "refreshMessageList, syncProgress 70, syncProgress 90, syncProgress 100, updateAccount, syncAsEnd, syncKbStart, " +
      "syncKbProgress 0, syncKbProgress 10, syncKbProgress 20, syncKbProgress 30, syncKbProgress 40, refreshDocList, " +
      "syncKbProgress 70, refreshAttachmentList, syncKbProgress 90, refreshParamList, updateKb, syncKbProgress 100",
  );
  expect(noticesUpTo(client, "offlineEnd")).toMatch(
    /syncKbEnd 100.*updateAccount.*syncEnd.*refreshFavoriteList.*offlineStart/,
  );
  await expect.poll(() => client.page.account.lastSync).toBeGreaterThan(0);

  await client.worker.syncAll(1);
  expect(requests.filter((request) => request.startsWith("/as/user/login/token"))).toHaveLength(1);
  // With nothing new, no knowledge server is asked for a list.
  expect(requests.slice(requests.lastIndexOf("/as/user/bizs")).join()).not.toContain("/ks/");
});

test("a knowledge base's failure is its own, while the account server's fails the sync", async () => {
  const client = await openClient();
  const endOf = (action: string) => client.worker.notices.find((notice) => notice.action === action)?.data;
  await client.page.kb.tagApi.createTag("Work");
  await client.worker.syncAll();
  await client.page.control("fail", { path: "/ks/tag/list", code: 2006 });
  await client.worker.syncAll();
  expect(endOf("syncKbEnd")).toMatchObject({ progress: 30, err: { code: 2006, server: true } });
  expect(endOf("syncEnd")).toEqual({});

  await client.page.control("set-password", { password: "changed elsewhere" });
  await expect(client.worker.syncAll()).rejects.toMatchObject({ code: 31002 });
  expect(endOf("syncEnd")).toMatchObject({ err: { code: 31002 } });
  expect([endOf("refreshFavoriteList"), endOf("offlineEnd")]).toEqual([undefined, {}]);
});

test("a first sync that is cut off goes on after the last page that it stored", async () => {
  const client = await openClient();
  await client.page.control("seed", { notes: 450, coEdited: 0, teams: false });
  duringRequest(client, "/ks/note/list/version", async () => (client.page.machine.online = false));
  await expect(client.worker.syncKb(client.page.kbGuid)).rejects.toMatchObject({ code: 600 });

  client.page.machine.online = true;
  const requests = watchRequests(client);
  await client.worker.syncKb(client.page.kbGuid);
  const pages = requests.filter((request) => request.startsWith("/ks/note/list"));
  expect(pages.map((request) => request.includes("version=0"))).toEqual([false, false]);
  expect(await client.page.user.kbApi.getPersonalKb()).toMatchObject({ noteCount: 450 });
});

test("read marks and deletions of messages reach the other device, also those made offline or during a sync", async () => {
  const desk = await openClient();
  const laptop = await openClient(desk);
  const { messageApi } = desk.page.user;
  await desk.page.control("send-message", { title: "Hello", count: 203 });
  await desk.worker.syncAll();
  await expect.poll(() => desk.page.account.lastAsSync).toBeGreaterThan(0);
  const [read, deleted, both] = (await messageApi.getMessages(0, 10)).map(({ id }) => id) as [number, number, number];

  desk.page.machine.online = false;
  for (const id of [read, both]) await expect(messageApi.markAsRead(id)).rejects.toMatchObject({ code: 600 });
  await messageApi.deleteMessage(deleted);
  desk.page.machine.online = true;
  duringRequest(desk, "/orvmessage/messages/status", () => messageApi.deleteMessage(both));
  for (const client of [desk, desk, laptop]) await client.worker.syncAll();

  for (const { page } of [desk, laptop]) {
    const messages = await page.userContainer.get("message.service").getLocalMessages();
    expect(messages).toHaveLength(201);
    expect(messages.filter(({ readStatus, status }) => readStatus || status !== "normal")).toMatchObject([
      { id: read, status: "normal" },
    ]);
  }
});

describe("a folder made while the list", () => {
  test.each([
    { moment: "goes up", request: "PUT " },
    { moment: "comes down", request: "key=folders" },
  ])("$moment is kept and sent with the next sync", async ({ moment, request }) => {
    const { desk, laptop } = await twoClients();
    const first = moment === "goes up" ? desk : laptop;
    await first.page.kb.folderApi.createFolder("First", 1);
    if (first === laptop) await laptop.worker.syncAll();

    duringRequest(desk, request, () => desk.page.kb.folderApi.createFolder("Meanwhile", 2));
    for (const client of [desk, desk, laptop]) await client.worker.syncAll();
    expect((await laptop.page.kb.folderApi.getTreeFolders()).map(({ name }) => name)).toContain("Meanwhile");
  });
});

test("a folder that was renamed elsewhere doesn't come back while somebody writes in one of its notes", async () => {
  const { desk, laptop } = await twoClients();
  await desk.page.kb.folderApi.createFolder("Old", 1);
  const { docGuid } = await createNote(desk, "Draft", { category: "/Old/" });
  for (const client of [desk, laptop]) await client.worker.syncAll();
  await laptop.page.kb.folderApi.updateFolder("/Old/", { name: "New" });
  await laptop.worker.syncAll();
  await desk.page.kb.docApi.saveHtml(docGuid, "<p>typed</p>", "typed", []);

  let during: FolderEntity[] = [];
  duringRequest(desk, "/ks/note/upload", async () => {
    desk.worker.listen();
    // As each save does. It also asks for a count.
    await desk.page.kb.folderApi.syncKb(0);
    await delay(500);
    during = await desk.page.container.get("folder.service").getFolders(desk.page.kbGuid);
  });
  await desk.worker.syncAll();
  expect(during.map(({ name }) => name).toSorted()).toEqual(["My Notes", "New"]);
});

test("folders and favorites that were changed on two devices, one of them offline, are merged", async () => {
  const { desk, laptop, note } = await twoClients();
  const favorites = ({ page }: TestClient) => page.user.favoriteApi.getFavorites();
  const folders = async ({ page }: TestClient) =>
    (await page.container.get("folder.service").getFolders(page.kbGuid)).map(({ location }) => location);
  const { folderApi } = desk.page.kb;
  await folderApi.createFolder("Old", 1);
  await folderApi.createFolder("Gone", 2);
  await desk.page.user.favoriteApi.createFavorite(note.kbGuid, "/Gone/", "folder");
  for (const client of [desk, laptop]) await client.worker.syncAll();

  // The laptop is offline.
  await laptop.page.kb.folderApi.createFolder("From the laptop", 3);
  await laptop.page.kb.folderApi.deleteFolder({ kbGuid: note.kbGuid, location: "/Gone/" } as FolderEntity);
  await laptop.page.user.favoriteApi.createFavorite(note.kbGuid, note.docGuid, "doc");
  await folderApi.createFolder("From the desk", 4);
  await folderApi.updateFolder("/Old/", { name: "New" });
  await desk.page.user.favoriteApi.createFavorite(note.kbGuid, "/New/", "folder");
  // The desk's list arrives between the laptop's reading and writing.
  duringRequest(laptop, "key=folders_pos", () => desk.worker.syncAll());
  for (const client of [laptop, desk, laptop]) await client.worker.syncAll();

  for (const client of [desk, laptop]) {
    expect(await folders(client)).toEqual(["/From the desk/", "/From the laptop/", "/My Notes/", "/New/"]);
    expect((await favorites(client)).map(({ guid }) => guid).sort()).toEqual(["/New/", note.docGuid]);
  }
});

test("a favorite that is removed while an upload without an answer carries it doesn't come back", async () => {
  const { desk, note } = await twoClients();
  const { favoriteApi } = desk.page.user;
  const favorite = await favoriteApi.createFavorite(note.kbGuid, note.docGuid, "doc");
  duringRequest(desk, "PUT ", async () => {
    await favoriteApi.deleteFavorite(favorite);
    throw new TypeError("Failed to fetch");
  });
  await expect(desk.worker.syncAll()).rejects.toMatchObject({ code: 600 });
  await desk.worker.syncAll();
  expect(await favoriteApi.getFavorites()).toEqual([]);
});

test("a note that two devices rename, move and tag at the same time keeps all three changes", async () => {
  const { desk, laptop, docGuid } = await twoClients();
  const change = ({ page }: TestClient, changes: object) => page.kb.docApi.updateDocInfo(docGuid, changes);
  await change(laptop, { category: "/Moved/" });
  await laptop.page.kb.docApi.saveHtml(docGuid, "<p>Laptop</p>", "", []);
  await change(desk, { title: "Renamed" });
  await desk.worker.syncAll();
  duringRequest(laptop, "/ks/tag/upload", () => change(desk, { tags: "t" }).then(() => desk.worker.syncAll()));
  await laptop.page.kb.tagApi.createTag("Any");
  for (const client of [laptop, desk]) await client.worker.syncAll();
  for (const { page } of [desk, laptop]) {
    expect(await page.kb.docApi.getDoc(docGuid)).toMatchObject({ title: "Renamed", category: "/Moved/", tags: "t" });
    expect(await page.kb.docApi.getHtml(docGuid)).toBe("<p>Laptop</p>");
  }
});

test("a note written on a new device before its first sync doesn't cost the user's folders", async () => {
  const desk = await openClient();
  await desk.worker.syncAll();
  await desk.page.user.kbApi.getPersonalKb();
  await desk.page.kb.folderApi.createFolder("Precious", 1);
  await desk.worker.syncAll();

  const laptop = await openClient(desk);
  laptop.worker.listen();
  await createNote(laptop, "Early", { category: "/New/Deep/" });
  await expect
    .poll(async () => (await laptop.page.kb.folderApi.getTreeFolders()).map(({ name }) => name))
    .toEqual(expect.arrayContaining(["Precious", "New"]));
});

describe("a note deleted elsewhere", () => {
  test("comes back with the text that was written here and not yet sent, and with its attachments", async () => {
    const { desk, laptop, note, docGuid } = await twoClients();
    await desk.page.kb.attachmentApi.saveAttachment({ docGuid }, new File(["figures"], "budget.txt"));
    for (const client of [desk, desk, laptop]) await client.worker.syncAll();
    await laptop.page.kb.docApi.saveHtml(docGuid, "<p>A day's work</p>", "", []);
    await desk.page.kb.docApi.deleteDoc(note);
    for (const client of [desk, laptop, desk]) await client.worker.syncAll();
    for (const { page } of [desk, laptop]) {
      expect(await page.kb.docApi.getHtml(docGuid)).toBe("<p>A day's work</p>");
      expect(await page.kb.attachmentApi.getDocAttachments(docGuid)).toMatchObject([{ name: "budget.txt" }]);
    }
  });

  test("for good leaves the attachments that were never sent to another note", async () => {
    const { desk, laptop, note, docGuid } = await twoClients();
    const { docApi, attachmentApi } = laptop.page.kb;
    await attachmentApi.saveAttachment({ docGuid }, new File(["figures"], "budget.txt"));
    await desk.page.kb.docApi.deleteDoc(note);
    await desk.worker.syncAll();
    await desk.page.kb.deletedApi.deleteDeleted(docGuid);
    for (const client of [laptop, laptop]) await client.worker.syncAll();
    const [left] = await docApi.findStrandedNotes();
    expect(left).toMatchObject({ docGuid, title: "budget.txt", hasOwnContent: true });
    if (!left) return;
    const fields = { kbGuid: note.kbGuid, title: "Mine", category: "/My Notes/" };
    const heir = await docApi.adoptStrandedNote(left, fields, "<p></p>");
    for (const client of [laptop, desk]) await client.worker.syncAll();
    const attachments = await desk.page.kb.attachmentApi.getDocAttachments(heir.docGuid);
    expect(attachments).toMatchObject([{ name: "budget.txt", dataSize: 7 }]);
  });

  test("goes when it was only renamed here", async () => {
    const { desk, laptop, note, docGuid } = await twoClients();
    await laptop.page.kb.docApi.updateDocInfo(docGuid, { title: "Renamed" });
    await desk.page.kb.docApi.deleteDoc(note);
    for (const client of [desk, laptop]) await client.worker.syncAll();
    expect(await laptop.page.kb.docApi.getCategoryDocs()).toEqual([]);
    expect(laptop.worker.posted).toContainEqual({ type: "orv-ds-delete-doc", appId: note.kbGuid, docId: docGuid });
  });
});

test("a note that is deleted here while the news of its deletion elsewhere arrives lies in the trash with its unsent text", async () => {
  const { desk, laptop, note, docGuid } = await twoClients();
  await desk.page.kb.docApi.updateDocInfo(docGuid, { title: "Renamed" });
  await desk.page.kb.docApi.deleteDoc(await desk.page.kb.docApi.getDoc(docGuid));
  await desk.worker.syncAll();
  await laptop.page.kb.docApi.saveHtml(docGuid, "<p>Last words</p>", "", []);
  duringRequest(laptop, "/ks/deleted/list", () => laptop.page.kb.docApi.deleteDoc(note));
  for (const client of [laptop, laptop]) await client.worker.syncAll();
  await desk.page.kb.deletedApi.recoverDeleted(docGuid);
  await desk.worker.syncAll();
  expect(await desk.page.kb.docApi.getHtml(docGuid)).toBe("<p>Last words</p>");
  expect(await desk.page.kb.docApi.getDoc(docGuid)).toMatchObject({ title: "Renamed" });
});

test("a note that is deleted here takes its unsent attachments to the trash and back", async () => {
  const { desk, laptop, note, docGuid } = await twoClients();
  const { docApi, attachmentApi } = laptop.page.kb;
  const early = await createNote(laptop, "Never sent");
  for (const owner of [note, early])
    await attachmentApi.saveAttachment({ docGuid: owner.docGuid }, new File(["figures"], "budget.txt"));
  const single = await attachmentApi.saveAttachment({ docGuid }, new File(["draft"], "draft.txt"));
  await attachmentApi.deleteAttachment(single);
  await docApi.deleteDoc(note, early);
  await laptop.worker.syncAll();
  expect(await laptop.page.container.get("data.service").dataRepository.rows.all()).toEqual([]);

  const guids = [docGuid, early.docGuid];
  await desk.page.kb.deletedApi.recoverDeleted(...guids);
  await desk.worker.syncAll();
  const read = async (guid: string) => {
    const attachments = await desk.page.kb.attachmentApi.getDocAttachments(guid);
    const files = await Promise.all(
      attachments.map(({ attGuid }) => desk.page.kb.attachmentApi.getAttachmentData(guid, attGuid)),
    );
    return files.map(({ data }) => new TextDecoder().decode(data)).toSorted();
  };
  expect(await Promise.all(guids.map(read))).toEqual([["draft", "figures"], ["figures"]]);
});

test("an attachment that is deleted before its new note was ever sent goes to the trash and back", async () => {
  const client = await openClient();
  const { page, worker } = client;
  const { docGuid } = await createNote(client, "Plan");
  const file = await page.kb.attachmentApi.saveAttachment({ docGuid }, new File(["figures"], "budget.txt"));
  await page.kb.attachmentApi.deleteAttachment(file);
  await worker.syncAll();
  expect(worker.notices.filter(({ action }) => action === "syncError")).toEqual([]);
  expect((await page.kb.docApi.getDoc(docGuid)).version).toBeGreaterThan(0);

  await page.kb.deletedApi.recoverDeleted(file.attGuid);
  await worker.syncAll();
  const { data } = await page.kb.attachmentApi.getAttachmentData(docGuid, file.attGuid);
  expect(new TextDecoder().decode(data)).toBe("figures");
});

test("an attachment that arrives after its note was deleted here goes when that deletion is sent", async () => {
  const { desk, laptop, note, docGuid } = await twoClients();
  await desk.page.kb.attachmentApi.saveAttachment({ docGuid }, new File(["figures"], "budget.txt"));
  await desk.worker.syncAll();
  duringRequest(laptop, "/ks/attachment/list", () => laptop.page.kb.docApi.deleteDoc(note));
  await laptop.worker.syncAll();
  await laptop.worker.syncAll();
  expect(await laptop.page.kb.attachmentApi.getDocAttachments(docGuid)).toEqual([]);
});

describe.each([
  { order: "and sent", isSentFirst: true },
  { order: "and not sent yet", isSentFirst: false },
])("a folder is deleted here after another device has $order", ({ isSentFirst }) => {
  const moveTo = (category: string) => (page: TestClient["page"], docGuid: string) =>
    page.kb.docApi.updateDocInfo(docGuid, { category });
  test.each([
    { change: "taken a note out", act: moveTo("/My Notes/"), stays: "/My Notes/" },
    { change: "moved a note to a folder whose name begins alike", act: moveTo("/Old stuff/"), stays: "/Old stuff/" },
    {
      change: "renamed the folder",
      act: ({ kb }: TestClient["page"]) => kb.folderApi.updateFolder("/Old/", { name: "Archive" }),
      stays: "/Archive/",
    },
    { change: "moved a note to a folder in it", act: moveTo("/Old/Older/"), stays: undefined },
  ])("$change", async ({ act, stays }) => {
    const { desk, laptop, docGuid } = await twoClients();
    const folder = await desk.page.kb.folderApi.createFolder("Old", 1);
    const saved = await createNote(desk, "Saved", { category: folder.location });
    await desk.page.kb.attachmentApi.saveAttachment({ docGuid: saved.docGuid }, new File(["figures"], "budget.txt"));
    for (const client of [desk, laptop]) await client.worker.syncAll();

    await act(laptop.page, saved.docGuid);
    if (isSentFirst) await laptop.worker.syncAll();
    // What was put in a moment ago goes with the folder.
    await desk.page.kb.docApi.updateDocInfo(docGuid, { category: folder.location });
    await desk.page.kb.folderApi.deleteFolder(folder);
    for (const client of [desk, laptop, desk, laptop]) await client.worker.syncAll();

    for (const { page } of [desk, laptop]) {
      const notes = await page.kb.docApi.getCategoryDocs();
      expect(notes.map(({ title, category }) => [title, category])).toEqual(stays ? [["Saved", stays]] : []);
      const files = await page.kb.attachmentApi.getDocAttachments(saved.docGuid);
      expect(files.map(({ name }) => name)).toEqual(stays ? ["budget.txt"] : []);
      const folders = (await page.kb.folderApi.getTreeFolders()).map(({ location }) => location);
      if (stays) expect(folders).toContain(stays);
    }
    const trash = (await desk.page.kb.deletedApi.getDeletedDocs()).map(({ title }) => title);
    expect(trash.toSorted()).toEqual(stays ? ["Plan"] : ["Plan", "Saved"]);
  });
});

test("a note renamed while its text goes up doesn't send that text again over a newer one", async () => {
  const { desk, laptop, docGuid } = await twoClients();
  await desk.page.kb.docApi.saveHtml(docGuid, "<p>Desk</p>", "", []);
  duringRequest(desk, "/note/upload", () => desk.page.kb.docApi.updateDocInfo(docGuid, { title: "Renamed" }));
  for (const client of [desk, laptop]) await client.worker.syncAll();
  await laptop.page.kb.docApi.saveHtml(docGuid, "<p>Desk, then laptop</p>", "", []);
  for (const client of [laptop, desk, laptop]) await client.worker.syncAll();
  for (const { page } of [desk, laptop]) {
    expect(await page.kb.docApi.getHtml(docGuid)).toBe("<p>Desk, then laptop</p>");
    expect(await page.kb.docApi.getDoc(docGuid)).toMatchObject({ title: "Renamed" });
  }
});

test.each([{ place: "the note" }, { place: "the trash" }])(
  "a text from before its note's encryption on another device reaches $place encrypted",
  async ({ place }) => {
    const isDeleted = place === "the trash";
    const { desk, laptop, note, docGuid } = await twoClients();
    const password = "certificate password";
    await desk.page.kb.certApi.initCert(password, "");
    await desk.page.kb.docApi.updateDocInfo(docGuid, { protected: 1, password });
    await laptop.page.kb.docApi.saveResource(docGuid, "a.png", new Blob(["picture"]));
    await laptop.page.kb.docApi.saveHtml(docGuid, "<p>Laptop</p>", "", ["a.png"]);
    if (isDeleted) await laptop.page.kb.docApi.deleteDoc(note);
    for (const client of [desk, laptop, desk]) await client.worker.syncAll();
    if (isDeleted) {
      const [deleted] = await desk.page.kb.deletedApi.getDeletedDocs();
      await desk.page.kb.deletedApi.recoverDeleted(docGuid);
      expect(deleted).toMatchObject({ docGuid, protected: 1 });
      for (const client of [desk, laptop]) await client.worker.syncAll();
    }

    for (const { page } of [desk, laptop]) {
      const { docApi } = page.kb;
      expect(await docApi.getDoc(docGuid)).toMatchObject({ protected: 1, abstractText: "" });
      await expect(docApi.getHtml(docGuid)).rejects.toThrow();
      await docApi.decryptDoc(docGuid, password);
      expect(await docApi.getHtml(docGuid)).toBe("<p>Laptop</p>");
      expect(await docApi.getResources(docGuid)).toEqual(["a.png"]);
    }
    await desk.page.kb.docApi.updateDocInfo(docGuid, { protected: 0, password });
    for (const client of [desk, laptop]) await client.worker.syncAll();
    expect(await laptop.page.kb.docApi.getHtml(docGuid)).toBe("<p>Laptop</p>");
  },
);

test("a note can be encrypted, and decrypted, after another device has done so", async () => {
  const { desk, laptop, docGuid } = await twoClients();
  const password = "certificate password";
  await desk.page.kb.certApi.initCert(password, "");
  const html = await desk.page.kb.docApi.getHtml(docGuid);
  for (const isProtected of [1, 0] as const) {
    const title = `Protected: ${isProtected}`;
    await desk.page.kb.docApi.updateDocInfo(docGuid, { protected: isProtected, password });
    await desk.worker.syncAll();
    await laptop.page.kb.docApi.updateDocInfo(docGuid, { protected: isProtected, password, title });
    for (const client of [laptop, desk]) await client.worker.syncAll();
    for (const { page } of [desk, laptop]) {
      expect(await page.kb.docApi.getDoc(docGuid)).toMatchObject({ protected: isProtected, title });
      if (isProtected) await page.kb.docApi.decryptDoc(docGuid, password);
      expect(await page.kb.docApi.getHtml(docGuid)).toBe(html);
    }
  }
});

test("what can't be sent is named, and holds back neither what others did nor the rest of what was done here", async () => {
  const { desk, laptop, docGuid: planGuid } = await twoClients();
  const { docApi, attachmentApi, tagApi, deletedApi } = laptop.page.kb;
  const { docGuid: oldGuid } = await createNote(desk, "Old");
  await desk.worker.syncAll();
  await laptop.worker.syncAll();
  const { docGuid: newsGuid } = await createNote(desk, "News");
  await desk.page.kb.attachmentApi.saveAttachment({ docGuid: newsGuid }, new File(["figures"], "budget.txt"));
  await desk.page.kb.docApi.switchTop(newsGuid);
  await desk.worker.syncAll();

  const [unlucky, lucky] = [await createNote(laptop, "Unlucky note"), await createNote(laptop, "Lucky note")];
  for (const { docGuid } of [unlucky, lucky]) {
    await docApi.switchTop(docGuid);
    await attachmentApi.saveAttachment({ docGuid }, new File(["figures"], "own.txt"));
  }
  const [unluckyTag] = [await tagApi.createTag("Unlucky tag"), await tagApi.createTag("Lucky tag")];
  await docApi.saveHtml(planGuid, "<p>Last words</p>", "", []);
  for (const docGuid of [planGuid, oldGuid]) await docApi.deleteDoc(await docApi.getDoc(docGuid));
  const { machine } = laptop.page;
  const refused = [unlucky.docGuid, unluckyTag.tagGuid, planGuid];
  machine.network = async (url, init) =>
    init.method === "POST" && refused.some((guid) => JSON.stringify([url, init.body]).includes(guid))
      ? Response.json({ returnCode: 500, returnMessage: "A fault that only this object brings out" })
      : fetch(url, init);
  await laptop.worker.syncAll();
  expect(await docApi.getDoc(newsGuid)).toMatchObject({ title: "News", top: true });
  expect(await attachmentApi.getDocAttachments(newsGuid)).toMatchObject([{ name: "budget.txt" }]);
  const failures = laptop.worker.notices.flatMap(({ action, data }) => (data.err ? `${action} ${data.title}` : []));
  expect([...new Set(failures)].sort()).toEqual(["syncError Plan", "syncError Unlucky note", "syncError Unlucky tag"]);

  const { kb } = desk.page;
  const read = async () => ({
    notes: (await kb.docApi.getCategoryDocs("/")).map(({ title, top }) => `${title}${top ? ", pinned" : ""}`).sort(),
    files: (await kb.attachmentApi.getDocAttachments(lucky.docGuid)).length,
    tags: (await kb.tagApi.getTreeTags()).map(({ name }) => name).sort(),
  });
  await desk.worker.syncAll();
  expect(await read()).toEqual({
    notes: ["Lucky note, pinned", "News, pinned", "Plan"],
    files: 1,
    tags: ["Lucky tag"],
  });

  machine.network = fetch;
  for (const client of [laptop, desk]) await client.worker.syncAll();
  const notes = ["Lucky note, pinned", "News, pinned", "Unlucky note, pinned"];
  expect(await read()).toEqual({ notes, files: 1, tags: ["Lucky tag", "Unlucky tag"] });
  expect(await kb.attachmentApi.getDocAttachments(unlucky.docGuid)).toMatchObject([{ name: "own.txt" }]);
  await deletedApi.recoverDeleted(planGuid);
  await desk.worker.syncAll();
  expect(await kb.docApi.getHtml(planGuid)).toBe("<p>Last words</p>");
});

test("a rename that made a download pass over a note doesn't leave its old page as the current one", async () => {
  const { desk, laptop, docGuid } = await twoClients();
  await desk.page.kb.docApi.saveHtml(docGuid, "<p>New</p>", "", []);
  await desk.worker.syncAll();
  duringRequest(laptop, "/ks/note/list", () => laptop.page.kb.docApi.updateDocInfo(docGuid, { title: "Renamed" }));
  await laptop.worker.syncAll();
  expect(await laptop.page.kb.docApi.getHtml(docGuid)).toBe("<p>New</p>");
  expect(await laptop.page.kb.docApi.getDoc(docGuid)).toMatchObject({ title: "Renamed" });
});

test("the offline download follows the setting, and begins anew when that changes meanwhile", async () => {
  const client = await openClient();
  const { settingsApi, kbApi } = client.page.user;
  const steps = () =>
    client.worker.notices.flatMap(({ action, data }) => (action === "offlineUpdate" ? data.downloadedCount : []));
  await client.page.control("seed", { notes: 4, coEdited: 0, teams: false });
  await client.worker.syncAll();
  expect(steps()).toEqual([0]);

  await settingsApi.setPersonalSyncSettings("all");
  await expect.poll(() => client.page.machine.workerRequests).toMatchObject([{ action: "startSync" }]);
  expect(await kbApi.getPersonalKb()).toMatchObject({ dataProgress: 0 });
  duringRequest(client, "/note/download", () => settingsApi.setPersonalSyncSettings("oneWeek"));
  await client.worker.syncAll();
  // The first note was there when the new setting came.
  expect(steps()).toEqual([2, 3, 4, 4]);

  client.page.machine.online = false;
  expect(await kbApi.getPersonalKb()).toMatchObject({ dataProgress: 100 });
  for (const { docGuid } of await client.page.kb.docApi.getCategoryDocs()) await client.page.kb.docApi.getHtml(docGuid);
});

test("the offline download isn't complete while a note is missing", async () => {
  const client = await openClient();
  const { settingsApi, kbApi } = client.page.user;
  await client.page.control("seed", { notes: 4, coEdited: 0, teams: false });
  await settingsApi.setPersonalSyncSettings("all");
  await client.page.control("fail", { path: "/ks/note/download", code: 2004 });
  for (const dataProgress of [75, 100]) {
    await client.worker.syncAll();
    expect(await kbApi.getPersonalKb()).toMatchObject({ dataProgress });
  }
  await client.page.control("seed", { notes: 4, coEdited: 0, teams: false });
  await client.page.control("fail", { path: "/ks/note/download", status: 502, times: -1 });
  await client.worker.syncAll();
  expect(await kbApi.getPersonalKb()).toMatchObject({ dataProgress: 50 });
});

test("a sync that falls silent for ten minutes is reported as ended, one that ends is not", async () => {
  vi.useFakeTimers();
  const send = vi.fn(async () => {});
  const watchdog = new Watchdog(send, "end", "silent", ({ kbGuid }) => ({ kbGuid }));
  for (const [action, silenceMs] of [
    ["start", 599_999],
    ["end", 700_000],
    ["start", 599_999],
    ["step", 2_000_000],
  ] as const) {
    await watchdog.notify(action, { kbGuid: "kb", progress: 10 });
    await vi.advanceTimersByTimeAsync(silenceMs);
  }
  vi.useRealTimers();
  expect(send.mock.calls.slice(4)).toEqual([
    ["end", { kbGuid: "kb", err: { code: 500, msg: "silent", extern: "", server: false } }],
  ]);
});
