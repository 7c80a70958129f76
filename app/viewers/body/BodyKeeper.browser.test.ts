import { describe, expect, inject, test, vi } from "vitest";
import type { Disposer } from "../../../base/index.ts";
import { addNote, carry, twoDevices } from "../../../sdk/testing/notes.ts";
import type { TestDevice } from "../../../sdk/testing/TestDevice.ts";
import type { AppStore } from "../../store/AppStore.ts";
import "../../testing/renderPage.tsx";
import { BodyKeeper } from "./BodyKeeper.ts";
import type { NoteBody } from "./unwrittenBodies.ts";

const PASSWORD = "open sesame";
const toBody = (html: string): NoteBody => ({ html, text: html, resourceNames: [] });

/** A view's keeper, in a window that remembers this password. */
async function openBody(device: TestDevice, docGuid: string, remembered?: string) {
  const view = { password: remembered, unsaved: undefined as NoteBody | undefined };
  const store = {
    personalKbGuid: device.kbGuid,
    kbs: { getKb: () => device.kb.kb, personalKb: device.kb.kb },
    requireUser: () => ({ account: device.account, getKbService: () => device.kb }),
    getCertPassword: () => view.password,
    setCertPassword: () => (view.password = undefined),
  } as unknown as AppStore;
  const body = new BodyKeeper(store, await device.kb.docApi.getDoc(docGuid), () => view.unsaved);
  return { view, body };
}

async function sharedNote() {
  const [here, there] = await twoDevices(inject("serverUrl"));
  await there.kb.certApi.initCert(PASSWORD);
  const { docGuid } = await addNote(there, { html: "<p>old</p>" });
  await carry(there, here);
  const protect = () => there.kb.docApi.updateDocInfo(docGuid, { protected: 1, password: PASSWORD });
  const saveThere = async (html: string) => {
    await there.kb.docApi.saveHtml(docGuid, html, "", [], { password: PASSWORD });
    await carry(there, here);
  };
  return { here, there, docGuid, protect, saveThere };
}

test("the view of a protected note gets a newer body that arrives between unlocking and reading", async () => {
  const { here, there, docGuid, protect, saveThere } = await sharedNote();
  await protect();
  await carry(there, here);
  const { body } = await openBody(here, docGuid, PASSWORD);
  expect(await body.loadIfChanged()).toContain("old");

  vi.spyOn(here.kb.docApi, "decryptDoc").mockImplementationOnce(async () => {
    await saveThere("<p>new</p>");
    // It was unlocked already when it was asked.
    return false;
  });
  expect(await body.loadIfChanged()).toContain("new");
});

test("a view whose note was protected elsewhere saves nothing before it has read that note", async () => {
  const { here, docGuid, protect, saveThere } = await sharedNote();
  const { view, body } = await openBody(here, docGuid);
  expect(await body.loadIfChanged()).toContain("old");
  await protect();
  await saveThere("<p>new</p>");

  await expect(body.loadIfChanged()).rejects.toThrow();
  expect(await body.save(toBody("<p>old, and more</p>"))).toBe(false);
  expect((await here.kb.docApi.getDoc(docGuid)).status).not.toBe("localDataModified");
  view.password = PASSWORD;
  expect(await body.save()).toBe(true);
  await here.kb.docApi.decryptDoc(docGuid, PASSWORD);
  expect(await here.kb.docApi.getHtml(docGuid)).toContain("and more");
});

test("what is typed into a note that was deleted elsewhere goes on in one note of its own, with its pictures", async () => {
  const [here, there] = await twoDevices(inject("serverUrl"));
  const picture = { name: "cake.png", buffer: new TextEncoder().encode("a cake") };
  const { docGuid } = await addNote(there, { html: '<img src="index_files/cake.png">', resources: [picture] });
  await carry(there, here);
  const { body } = await openBody(here, docGuid);
  await there.kb.docApi.deleteDoc(await there.kb.docApi.getDoc(docGuid));
  await carry(there, here);

  const save = (text: string) => body.save({ ...toBody(`<p>${text}</p>`), resourceNames: [picture.name] });
  expect(await Promise.all(["1", "2"].map(save))).toEqual([true, true]);
  const notes = await here.kb.docApi.getDocByTitle("note (unsent text)");
  expect(notes).toHaveLength(1);
  const heir = notes[0]?.docGuid ?? "";
  expect(await here.kb.docApi.getHtml(heir)).toContain("<p>2</p>");
  expect((await here.kb.docApi.getResource(heir, picture.name)).buffer).toEqual(picture.buffer);
});

describe("what a closing window leaves of a protected note", () => {
  const closeWindow = (stop: Disposer) => {
    window.dispatchEvent(new Event("pagehide"));
    // A page that is gone runs nothing more.
    vi.spyOn(BodyKeeper.prototype, "save").mockResolvedValueOnce(true);
    stop();
  };

  test("can't be read on the disk, and is stored although the password has been changed since", async () => {
    const { here, there, docGuid, protect } = await sharedNote();
    await protect();
    await carry(there, here);
    const { view, body } = await openBody(here, docGuid, PASSWORD);
    await body.loadIfChanged();
    const stop = body.watch();
    view.unsaved = toBody("<p>the last words</p>");
    closeWindow(stop);
    expect(JSON.stringify(localStorage)).toContain(docGuid);
    expect(JSON.stringify(localStorage)).not.toContain("last words");

    await here.kb.certApi.updateCertPassword(PASSWORD, "new one");
    expect(await (await openBody(here, docGuid, "new one")).body.loadIfChanged()).toContain("last words");
    expect(JSON.stringify(localStorage)).not.toContain(docGuid);
  });

  test("stays when it was sealed with a password that nobody knows any more", async () => {
    const { here, there, docGuid, protect } = await sharedNote();
    await protect();
    await carry(there, here);
    const sealed = btoa("sealed by an earlier release, with the password before");
    localStorage.setItem(`unwrittenBody:${here.kbGuid}:${docGuid}`, JSON.stringify({ salt: "s", sealed }));
    const { body } = await openBody(here, docGuid, PASSWORD);
    expect(await body.loadIfChanged()).toContain("old");
    expect(await body.save(toBody("<p>newer</p>"))).toBe(true);
    expect(JSON.stringify(localStorage)).toContain(sealed);
  });
});
