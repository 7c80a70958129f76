import { describe, expect, inject, test } from "vitest";
import { MessageType } from "../message/MessageType.ts";
import { addNote, carry, download, newDevice, twoDevices, upload } from "../testing/notes.ts";
import type { TestDevice } from "../testing/TestDevice.ts";
import { INFO_FIELDS } from "./DocEntity.ts";

const serverUrl = inject("serverUrl");

async function noteFromTemplate(device: TestDevice, title?: string) {
  const { kbGuid, kb, user } = device;
  const blocks = [{ id: "_agenda12", type: "text", text: [{ insert: "Agenda of the day" }] }];
  const templateData = JSON.stringify({ blocks, comments: {}, meta: {} });
  const template = await user.templateApi.addCustomizedTemplate({ kbGuid, title: "Minutes", templateData });
  const doc = await addNote(device, { type: "collaboration", html: undefined });
  await kb.docApi.createTemplateDoc(kbGuid, template, doc, title);
  return doc;
}

describe("a co-edited note", () => {
  test.each([
    { given: undefined, title: "Minutes" },
    { given: "", title: "" },
  ])("made from a template has its text, and the title $title", async ({ given, title }) => {
    const [a, b] = await twoDevices(serverUrl);
    const { docGuid } = await noteFromTemplate(a, given);
    await carry(a, b);
    expect(await b.kb.docApi.getDoc(docGuid, "local")).toMatchObject({ title, abstractText: "Agenda of the day" });
  });

  test("that is renamed before its text was ever fetched is still fetched for offline use", async () => {
    const [a, b] = await twoDevices(serverUrl);
    const { kbGuid, docGuid } = await noteFromTemplate(a);
    await carry(a, b);
    await b.kb.docApi.updateDocInfo(docGuid, { title: "renamed" });
    await carry(b, b);
    const progressOf = (device: TestDevice) =>
      device.container.get("doc.service").getDownloadDataProgress(kbGuid, "title");
    expect([await progressOf(a), await progressOf(b)]).toEqual([100, 0]);
  });

  test("is copied by the server, and the copy may be written in", async () => {
    const device = await newDevice(serverUrl);
    const { docApi } = device.kb;
    const source = await noteFromTemplate(device);
    await upload(device);
    const { docGuid } = await docApi.copyCoEditDoc(device.kbGuid, source.docGuid, "Copy", "/A/", "tag", "red");
    expect(docGuid).not.toBe(source.docGuid);
    expect(await docApi.getDoc(docGuid, "local")).toMatchObject({
      title: "Copy",
      category: "/A/",
      tags: "tag",
      markers: "red",
      type: "collaboration",
      abstractText: "Agenda of the day",
    });
    expect(await docApi.getEditorToken(docGuid)).toMatchObject({ editorPermission: "w" });
  });

  test("is copied also before its record has been uploaded", async () => {
    const device = await newDevice(serverUrl);
    const source = await noteFromTemplate(device);
    const copy = await device.kb.docApi.copyCoEditDoc(device.kbGuid, source.docGuid, "Copy", "/A/", "", "");
    expect(copy.abstractText).toBe("Agenda of the day");
  });
});

test("a search finds signs that mean something in an address, and marks the hits, which open like any note", async () => {
  const [a, b] = await twoDevices(serverUrl);
  const { docGuid } = await addNote(a, { html: "<p>Budget of R&amp;D #7</p>" });
  await addNote(a, { html: "<p>Recipes</p>" });
  await upload(a);
  expect(await b.kb.docApi.search("budget")).toMatchObject([
    { docGuid, highlight: { text: expect.stringContaining("<em>Budget</em>") } },
  ]);
  expect(await b.kb.docApi.search("R&D #7")).toMatchObject([{ docGuid }]);
  const [stored] = await b.kb.docApi.getCategoryDocs("/");
  expect([stored?.docGuid, stored?.highlight, await b.kb.docApi.getHtml(docGuid)]).toEqual([
    docGuid,
    undefined,
    "<p>Budget of R&amp;D #7</p>",
  ]);

  // What the server hasn't heard of yet.
  await a.kb.docApi.updateDocInfo(docGuid, { title: "Budget of May" });
  expect(await a.kb.docApi.search("budget")).toMatchObject([{ docGuid, title: "Budget of May" }]);
  await a.kb.docApi.deleteDoc({ kbGuid: a.kbGuid, docGuid });
  expect(await a.kb.docApi.search("budget")).toEqual([]);
});

test("comments are added, answered, counted and deleted", async () => {
  const device = await newDevice(serverUrl);
  const { docApi } = device.kb;
  const { kbGuid, docGuid } = await addNote(device);
  await upload(device);
  await docApi.addComment(kbGuid, docGuid, "question");
  const [{ sn } = expect.unreachable()] = await docApi.getComments(docGuid);
  await docApi.addComment(kbGuid, docGuid, "answer", sn);
  expect(await docApi.getComments(docGuid)).toMatchObject([{ body: "question" }, { body: "answer", parentSN: sn }]);
  await docApi.delComment(kbGuid, docGuid, sn);
  expect(await docApi.getCommentCount(docGuid)).toBe(1);
});

test("a mention reaches its receiver's message centre", async () => {
  const [sender, receiver] = [await newDevice(serverUrl), await newDevice(serverUrl)];
  const { docApi, shareApi } = sender.kb;
  const { kbGuid, docGuid } = await addNote(sender, { title: "Plan" });
  await upload(sender);
  await shareApi.createMembers(docGuid, "r", [receiver.login.userId]);
  const receiverIds = [receiver.account.userGuid];
  await expect(docApi.sendMessage(docGuid, MessageType.EDIT, receiverIds)).rejects.toThrow("support 0,20");
  await docApi.sendMessage(docGuid, MessageType.AT, receiverIds);

  await receiver.userContainer.get("message.service").downloadMessages(0, 200);
  expect(await receiver.user.messageApi.getMessages(0, 200)).toMatchObject([
    { title: "Plan" }, // The invitation.
    { type: MessageType.AT, title: "Plan", kbGuid, docGuid, senderId: sender.login.userId },
  ]);
});

test("each field of a record that users change reaches the other device, whose older record takes none of them back", async () => {
  const [here, there] = await twoDevices(serverUrl);
  const { docGuid } = await addNote(here);
  await carry(here, there);
  const changes = Object.fromEntries(INFO_FIELDS.map((name) => [name, `new ${name}`]));
  await here.kb.docApi.updateDocInfo(docGuid, changes);
  await there.kb.docApi.updateDocInfo(docGuid, {});
  await upload(here);
  await carry(there, here);
  await download(there);
  for (const { kb } of [here, there]) expect(await kb.docApi.getDoc(docGuid, "local")).toMatchObject(changes);
});

test("a Markdown note is found by its first title on every device, also when it comes back from the trash", async () => {
  const [here, there] = await twoDevices(serverUrl);
  const { docGuid } = await addNote(here, { title: "price-list.md", type: "lite/markdown" });
  await carry(here, there);
  await here.kb.docApi.updateDocInfo(docGuid, { title: "Prices 2026.md" });
  await carry(here, there);
  await there.kb.docApi.updateDocInfo(docGuid, { title: "Prices 2027.md" });
  await carry(there, here);
  const find = async (title: string) =>
    (await Promise.all([here, there].map(({ kb }) => kb.docApi.getDocByFirstTitle(title)))).map((docs) => docs.length);
  expect([await find("price-list.md"), await find("Prices 2026.md")]).toEqual([
    [1, 1],
    [0, 0],
  ]);

  await here.kb.docApi.deleteDoc({ kbGuid: here.kbGuid, docGuid });
  await carry(here, there);
  expect(await find("price-list.md")).toEqual([0, 0]);
  await here.kb.deletedApi.recoverDeleted(docGuid);
  for (const device of [here, there]) await download(device);
  expect(await find("price-list.md")).toEqual([1, 1]);
});
