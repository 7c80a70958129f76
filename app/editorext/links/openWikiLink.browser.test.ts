import { expect, inject, test, vi } from "vitest";
import type { Editor } from "../../../brindle/index.ts";
import { addNote, newDevice, upload } from "../../../sdk/testing/notes.ts";
import type { AppStore } from "../../store/AppStore.ts";
import "../../testing/renderPage.tsx";
import { openWikiLink } from "./openWikiLink.ts";
import { createWikiLinkIdByName, toGuid } from "./wikiLinks.ts";

async function setUp() {
  const device = await newDevice(inject("serverUrl"));
  const { bizGuid } = await device.user.bizApi.createBiz("Team", "", "");
  await device.user.bizApi.createKb(bizGuid, "Group", true, false);
  const kbs = await device.userContainer.get("kb.service").getKbs(true);
  const group = device.user.getKbService(kbs.find((kb) => !kb.personal) ?? expect.unreachable());
  const tabs = {
    openedTabs: [],
    openNote: vi.fn(),
    openTab: vi.fn<(tab: { keyword: { linkId: string } }) => void>(),
    openNotesInNewTab: vi.fn(),
  };
  const kbMap = new Map(kbs.map((kb) => [kb.kbGuid, kb]));
  const store = {
    tabs,
    user: device.user,
    kbs: { kbMap, getKb: (kbGuid: string) => kbMap.get(kbGuid) },
    requireUser: () => ({ account: device.account, getKbService: device.user.getKbService.bind(device.user) }),
  } as unknown as AppStore;
  return { device, group, store, tabs };
}

test("a link that was pasted into another knowledge base leads to its note", async () => {
  const { device, group, store, tabs } = await setUp();
  const { docGuid } = await addNote(device, { title: "Plan" });
  await openWikiLink(store, group, { name: "Plan", linkId: docGuid, blockId: "" });
  expect(tabs.openNote).toHaveBeenCalledWith(expect.objectContaining({ docGuid }), expect.anything());
});

test("a name for which no note exists means one of its own in each knowledge base", async () => {
  const { device, group, store, tabs } = await setUp();
  const createId = (services = device.kb, name = "Meeting") => createWikiLinkIdByName(store, services, name);
  const [own, team] = [await createId(), await createId(group)];
  // As in the links that are there already.
  expect(own).toBe(toGuid("Meeting"));
  await addNote(device, { title: "Meeting", docGuid: own });
  await openWikiLink(store, group, { name: "Meeting", linkId: team, blockId: "" });
  expect(tabs.openTab).toHaveBeenCalledExactlyOnceWith(
    { keyword: expect.objectContaining({ kb: group.kb, linkId: team }) },
    expect.anything(),
  );

  // The team's links from before had the private ones' id.
  const open = () => openWikiLink(store, group, { name: "Meeting", linkId: own, blockId: "" });
  await open();
  const fields = { kbGuid: group.kb.kbGuid, category: "", title: "Weekly meeting", html: "<p>one</p>" };
  await group.docApi.createDoc({ ...fields, docGuid: team });
  await open();
  expect(tabs.openNote.mock.calls.map(([note]) => note)).toMatchObject([{ docGuid: own }, { docGuid: team }]);

  // One of them may have made a note, which somebody has renamed.
  await group.docApi.createDoc({ ...fields, title: "Budget 2027", docGuid: toGuid("Budget") });
  expect(await createId(group, "Budget")).toBe(toGuid("Budget"));
  await openWikiLink(store, device.kb, { name: "Budget", linkId: await createId(device.kb, "Budget"), blockId: "" });
  expect(tabs.openTab).toHaveBeenLastCalledWith(
    { keyword: expect.objectContaining({ kb: device.kb.kb, name: "Budget" }) },
    expect.anything(),
  );
});

test("a link without an id leads to the notes of its name, also to a Markdown note", async () => {
  const { device, store, tabs } = await setUp();
  const open = (name: string) => openWikiLink(store, device.kb, { name, linkId: "", blockId: "" });
  await addNote(device, { title: "Soup.md", type: "lite/markdown" });
  await open("Soup");
  await addNote(device, { title: "Soup" });
  await open("Soup");
  expect(tabs.openNotesInNewTab.mock.calls).toMatchObject([[[{ title: "Soup.md" }]], [[{ title: "Soup" }]]]);
});

test("a link as other programs write it leads to its note, and a name with a stroke to no other", async () => {
  const { device, store, tabs } = await setUp();
  const { docGuid } = await addNote(device);
  const editor = { docId: () => docGuid } as unknown as Editor;
  const open = (name: string) => openWikiLink(store, device.kb, { name, linkId: "", blockId: "" }, editor);
  for (const category of ["/docs/", "/docs/api/"])
    await addNote(device, { title: "CD.md", type: "lite/markdown", category });
  await open("api/CD#Usage|how to");
  await open("CI/CD");
  expect(tabs.openNotesInNewTab.mock.calls).toMatchObject([[[{ category: "/docs/api/" }]]]);
  expect(tabs.openTab.mock.calls).toMatchObject([[{ keyword: { name: "CI/CD" } }, {}]]);
});

test("a link from an imported file leads to its note under any title, and a new keyword to none that was once called so", async () => {
  const { device, store, tabs } = await setUp();
  const { docGuid } = await addNote(device, { title: "Ideas.md", type: "lite/markdown" });
  await device.kb.docApi.updateDocInfo(docGuid, { title: "Projects.md" });
  const holder = await addNote(device);
  const editor = { docId: () => holder.docGuid } as unknown as Editor;
  const open = (linkId: string) => openWikiLink(store, device.kb, { name: "Ideas", linkId, blockId: "" }, editor);
  await open("");
  expect(tabs.openNotesInNewTab).toHaveBeenCalledExactlyOnceWith([expect.objectContaining({ docGuid })]);
  await open(toGuid("Ideas"));
  expect(tabs.openTab).toHaveBeenCalledExactlyOnceWith(
    { keyword: expect.objectContaining({ name: "Ideas", linkId: toGuid("Ideas") }) },
    expect.anything(),
  );
});

test("a keyword keeps its id when it is clicked, and all links to it get a new one only after its note was deleted", async () => {
  const { device, store, tabs } = await setUp();
  const holder = await addNote(device);
  const id = toGuid("Delta");
  const boxes = [1, 2].map((number) => ({ id: `box${number}`, linkId: id }));
  const editor = {
    auth: { permission: "w" },
    docId: () => holder.docGuid,
    isValid: () => true,
    getWikiBoxDataByLinkId: (linkId: string) => boxes.find((box) => box.linkId === linkId) ?? null,
    updateBoxData: (boxId: string, data: object) =>
      Object.assign(boxes.find((box) => box.id === boxId) ?? expect.unreachable(), data),
  } as unknown as Editor;
  const click = () =>
    openWikiLink(store, device.kb, { name: "Delta", linkId: boxes[0]?.linkId ?? "", blockId: "" }, editor);
  const shownId = () => tabs.openTab.mock.lastCall?.[0].keyword.linkId;

  await click();
  expect([shownId(), boxes.map(({ linkId }) => linkId)]).toEqual([id, [id, id]]);

  const note = await addNote(device, { docGuid: id, title: "Delta" });
  await upload(device);
  await device.kb.docApi.deleteDoc(note);
  await upload(device);
  await click();
  expect(shownId()).not.toBe(id);
  expect(boxes.map(({ linkId }) => linkId)).toEqual([shownId(), shownId()]);

  // A link in another note still has the old id when a note was made from this one, and renamed.
  const { docGuid } = await addNote(device, { docGuid: shownId(), title: "Renamed" });
  for (const box of boxes) box.linkId = id;
  await click();
  expect(tabs.openNote).toHaveBeenCalledWith(expect.objectContaining({ docGuid }), expect.anything());
});
