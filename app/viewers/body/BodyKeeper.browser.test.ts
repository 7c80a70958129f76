import { describe, expect, inject, onTestFinished, test, vi } from "vitest";
import { type Disposer } from "../../../base/index.ts";
import { constants } from "../../../sdk/index.ts";
import { addNote, carry, twoDevices } from "../../../sdk/testing/notes.ts";
import type { TestDevice } from "../../../sdk/testing/TestDevice.ts";
import type { AppStore } from "../../store/AppStore.ts";
import "../../testing/renderPage.tsx";
import { snackbarBus } from "../../uikit/notices/bus.ts";
import { BodyKeeper, type PageToShow } from "./BodyKeeper.ts";
import type { NoteBody } from "./saveBody.ts";
import { storeUnwrittenBody } from "./unwrittenBodies.ts";

const PASSWORD = "open sesame";
const toBody = (html: string): NoteBody => ({ html, text: html, resourceNames: [] });

/** A view's keeper, in a window that remembers this password. */
async function openBody(device: TestDevice, docGuid: string, remembered?: string) {
  const view = {
    password: remembered,
    unsaved: undefined as NoteBody | undefined,
    openWord: undefined as Promise<void> | undefined,
  };
  const store = {
    personalKbGuid: device.kbGuid,
    kbs: { getKb: () => device.kb.kb, personalKb: device.kb.kb },
    requireUser: () => ({ account: device.account, getKbService: () => device.kb }),
    getCertPassword: () => view.password,
    setCertPassword: () => (view.password = undefined),
  } as unknown as AppStore;
  const body: BodyKeeper = new BodyKeeper(store, await device.kb.docApi.getDoc(docGuid), {
    readUnsaved: () => view.unsaved,
    save: () => body.save(view.unsaved),
    get openWord() {
      return view.openWord;
    },
  });
  return { view, body, store };
}

function closeWindow(stop: Disposer): void {
  window.dispatchEvent(new Event("pagehide"));
  // A page that is gone runs nothing more.
  vi.spyOn(BodyKeeper.prototype, "save").mockResolvedValueOnce(true);
  stop();
}

/** @returns What the view would show, if anything. */
async function load(body: BodyKeeper): Promise<PageToShow | undefined> {
  let shown: PageToShow | undefined;
  await body.loadIfChanged((next) => (shown = next));
  return shown;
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
  expect((await load(body))?.html).toContain("old");
  await saveThere("<p>newer</p>");

  vi.spyOn(here.kb.docApi, "decryptDoc").mockImplementationOnce(async () => {
    await saveThere("<p>newest</p>");
    // It was unlocked already when it was asked.
    return false;
  });
  expect((await load(body))?.html).toContain("newest");
});

test("a view whose note was protected elsewhere saves nothing before it has read that note", async () => {
  const { here, docGuid, protect, saveThere } = await sharedNote();
  const { view, body } = await openBody(here, docGuid);
  expect((await load(body))?.html).toContain("old");
  await protect();
  await saveThere("<p>new</p>");

  await expect(load(body)).rejects.toThrow();
  expect(await body.save(toBody("<p>old, and more</p>"))).toBe(false);
  expect((await here.kb.docApi.getDoc(docGuid)).status).not.toBe("localDataModified");
  view.password = PASSWORD;
  expect(await body.save()).toBe(true);
  await here.kb.docApi.decryptDoc(docGuid, PASSWORD);
  expect(await here.kb.docApi.getHtml(docGuid)).toContain("and more");
});

test.each([
  { kind: "readable", longestUnsavedMs: 2500 },
  { kind: "protected", longestUnsavedMs: 5000 },
])(
  "even typing in a $kind note is saved in time, but not held up by slow saves",
  async ({ kind, longestUnsavedMs }) => {
    const { here, there, docGuid, protect } = await sharedNote();
    if (kind === "protected") await protect();
    await carry(there, here);
    const { body } = await openBody(here, docGuid, PASSWORD);
    await load(body);
    const { docApi } = here.kb;
    const saveHtml = docApi.saveHtml.bind(docApi);
    // Only this second counts, however busy the machine is.
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    vi.spyOn(docApi, "saveHtml").mockImplementation((...args) => {
      vi.setSystemTime(Date.now() + 1000);
      return saveHtml(...args);
    });
    await body.save(toBody("<p>old, and more</p>"));

    const save = vi.spyOn(body, "save").mockResolvedValue(true);
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    body.noteChange();
    vi.advanceTimersByTime(longestUnsavedMs - 1);
    expect(save).not.toHaveBeenCalled();
    vi.advanceTimersByTime(longestUnsavedMs);
    expect(save).toHaveBeenCalled();
  },
);

describe("what two windows have written in one note", () => {
  test("is put together in the store, and in the view that saved too late", async () => {
    const { here, docGuid } = await sharedNote();
    const [one, two] = await Promise.all([openBody(here, docGuid), openBody(here, docGuid)]);
    for (const { body } of [one, two]) await load(body);
    expect(await one.body.save(toBody("<p>old</p><p>one</p>"))).toBe(true);
    expect(await two.body.save(toBody("<p>old and two</p>"))).toBe(true);
    expect(await here.kb.docApi.getHtml(docGuid)).toBe("<p>old and two</p><p>one</p>");

    // The next words come before the second view shows the first one's.
    two.view.unsaved = toBody("<p>old and two, or three</p>");
    const merged = "<p>old and two, or three</p><p>one</p>";
    expect(await load(two.body)).toEqual({ html: merged, isStored: false });
    two.view.unsaved = undefined;
    await two.body.save(toBody(merged));
    expect(await load(one.body)).toEqual({ html: merged, isStored: true });
  });

  test("comes into the view behind the word that is being composed, and holds up no save", async () => {
    const { here, docGuid } = await sharedNote();
    const { view, body } = await openBody(here, docGuid);
    await load(body);
    let endWord = () => {};
    view.openWord = new Promise<void>((resolve) => (endWord = resolve)).then(() => (view.openWord = undefined));
    view.unsaved = toBody("<p>old 你哈</p>");
    await here.kb.docApi.saveHtml(docGuid, "<p>very old</p>", "", []);
    const loading = load(body);
    expect(await body.save(view.unsaved)).toBe(true);
    view.unsaved = toBody("<p>old 你好</p>");
    endWord();
    expect((await loading)?.html).toBe("<p>very old 你好</p>");
  });

  test("is stored although one of them closes while it reads what the other has saved", async () => {
    const { here, docGuid } = await sharedNote();
    const { body } = await openBody(here, docGuid);
    await load(body);
    await here.kb.docApi.saveHtml(docGuid, "<p>old</p><p>one</p>", "", []);
    const reading = load(body);
    expect(await body.save(toBody("<p>old and two</p>"))).toBe(true);
    await reading;
    expect(await here.kb.docApi.getHtml(docGuid)).toBe("<p>old and two</p><p>one</p>");
  });

  test("stays in the note when the other cancels its encryption while it is read", async () => {
    const { here, there, docGuid, protect } = await sharedNote();
    await protect();
    await carry(there, here);
    const { body } = await openBody(here, docGuid, PASSWORD);
    await load(body);
    const { docApi } = here.kb;
    await docApi.saveHtml(docGuid, "<p>old</p><p>one</p>", "", [], { password: PASSWORD });
    const decryptDoc = docApi.decryptDoc.bind(docApi);
    vi.spyOn(docApi, "decryptDoc").mockImplementationOnce(async (...args) => {
      await docApi.updateDocInfo(docGuid, { protected: 0, password: PASSWORD });
      return decryptDoc(...args);
    });
    expect(await body.save(toBody("<p>old and two</p>"))).toBe(true);
    expect(await docApi.getHtml(docGuid)).toBe("<p>old and two</p><p>one</p>");
  });

  test("isn't taken for deleted by a view that has failed to show it", async () => {
    const { here, docGuid } = await sharedNote();
    const [one, two] = await Promise.all([openBody(here, docGuid), openBody(here, docGuid)]);
    for (const { body } of [one, two]) await load(body);
    await one.body.save(toBody("<p>old</p><p>one</p>"));
    const fail = () => Promise.reject(new Error("can't show it"));
    await expect(two.body.loadIfChanged(fail)).rejects.toThrow("can't show it");
    await two.body.save(toBody("<p>old and two</p>"));
    expect(await here.kb.docApi.getHtml(docGuid)).toBe("<p>old and two</p><p>one</p>");
  });

  test("stays as a note of its own when the other has made another kind of note of it", async () => {
    const { here, docGuid } = await sharedNote();
    const { body } = await openBody(here, docGuid);
    await load(body);
    const { docApi } = here.kb;
    await docApi.saveHtml(docGuid, "<pre># old</pre>", "", [], { type: "lite/markdown" });
    expect(await body.save(toBody("<p>old, and more</p>"))).toBe(true);
    expect(await docApi.getHtml(docGuid)).toBe("<pre># old</pre>");
    const [heir] = await docApi.getDocByTitle("note (unsent text)");
    expect(await docApi.getHtml(heir?.docGuid ?? "")).toBe("<p>old, and more</p>");
  });

  test("is put together when one of them was closed before it could save", async () => {
    const { here, docGuid } = await sharedNote();
    const closing = await openBody(here, docGuid);
    await load(closing.body);
    const stop = closing.body.watch();
    closing.view.unsaved = toBody("<p>old and last</p>");
    closeWindow(stop);
    await here.kb.docApi.saveHtml(docGuid, "<p>old</p><p>new</p>", "", []);
    const { body } = await openBody(here, docGuid);
    expect((await load(body))?.html).toBe("<p>old and last</p><p>new</p>");
  });
});

test.each([
  { name: "another window saves", isClosed: false },
  { name: "its window closes and another window saves", isClosed: true },
  { name: "another device's text arrives", isClosed: false, isFromElsewhere: true },
  { name: "its window closes and another device's text arrives", isClosed: true, isFromElsewhere: true },
])("a picture that was pasted just before $name stays in the note", async ({ isClosed, isFromElsewhere }) => {
  const { here, docGuid, saveThere } = await sharedNote();
  const { view, body } = await openBody(here, docGuid);
  await load(body);
  const stop = body.watch();
  const path = await body.saveResource(new File(["a cake"], "cake.png"));
  const name = path.replace("index_files/", "");
  view.unsaved = { html: `<p>old</p><img src="${path}">`, text: "", resourceNames: [name] };
  if (isClosed) closeWindow(stop);
  if (isFromElsewhere) await saveThere("<p>old</p><p>theirs</p>");
  else await here.kb.docApi.saveHtml(docGuid, "<p>old</p><p>theirs</p>", "", []);
  const next = isClosed ? await openBody(here, docGuid) : { body };
  const html = (await load(next.body))?.html ?? "";
  expect(html).toContain(path);
  if (!isClosed) expect(await body.save({ ...view.unsaved, html })).toBe(true);
  const { buffer } = await here.kb.docApi.getResource(docGuid, name);
  expect(new TextDecoder().decode(buffer)).toBe("a cake");
  expect(await here.kb.docApi.getHtml(docGuid)).toContain("theirs");
});

test("what is typed without a network survives a crash, also when a newer body was announced but not read", async () => {
  const { here, docGuid, saveThere } = await sharedNote();
  const { body } = await openBody(here, docGuid);
  await load(body);
  await saveThere("<p>old</p><p>theirs</p>");
  here.machine.online = false;
  await expect(load(body)).rejects.toThrow();
  expect(await body.save(toBody("<p>old and mine</p>"))).toBe(true);

  here.machine.online = true;
  const merged = "<p>old and mine</p><p>theirs</p>";
  const next = await openBody(here, docGuid);
  expect((await load(next.body))?.html).toBe(merged);
  expect(await here.kb.docApi.getHtml(docGuid)).toBe(merged);
});

test("what an open view couldn't save without a network is left to that view, and stands once", async () => {
  const { here, docGuid, saveThere } = await sharedNote();
  const { body, store } = await openBody(here, docGuid);
  await load(body);
  onTestFinished(body.watch());
  await saveThere("<p>old theirs</p>");
  here.machine.online = false;
  expect(await body.save(toBody("<p>old mine</p>"))).toBe(true);

  here.machine.online = true;
  await storeUnwrittenBody(store, { kbGuid: here.kbGuid, docGuid });
  const merged = "<p>old theirs mine</p>";
  expect(await load(body)).toEqual({ html: merged, isStored: false });
  expect(await body.save()).toBe(true);
  expect(await here.kb.docApi.getHtml(docGuid)).toBe(merged);
});

test("what was taken back after such a save stays away when the view closes", async () => {
  const { here, docGuid, saveThere } = await sharedNote();
  const { view, body, store } = await openBody(here, docGuid);
  await load(body);
  const stop = body.watch();
  await saveThere("<p>old theirs</p>");
  here.machine.online = false;
  await body.save(toBody("<p>old mine</p>"));
  view.unsaved = toBody("<p>old</p>");

  here.machine.online = true;
  expect(await load(body)).toEqual({ html: "<p>old theirs</p>", isStored: true });
  view.unsaved = undefined;
  closeWindow(stop);
  await storeUnwrittenBody(store, { kbGuid: here.kbGuid, docGuid });
  expect(await here.kb.docApi.getHtml(docGuid)).toBe("<p>old theirs</p>");
});

test("what is typed into a note that was deleted elsewhere goes on in one note of its own, with all its pictures", async () => {
  const [here, there] = await twoDevices(inject("serverUrl"));
  const picture = { name: "cake.png", buffer: new TextEncoder().encode("a cake") };
  const { docGuid } = await addNote(there, { html: '<img src="index_files/cake.png">', resources: [picture] });
  await carry(there, here);
  const { body } = await openBody(here, docGuid);
  await there.kb.docApi.deleteDoc(await there.kb.docApi.getDoc(docGuid));
  await carry(there, here);

  // Two devices may have filled it.
  const { SizeLimit } = constants;
  onTestFinished(() => void Object.assign(constants, { SizeLimit }));
  Object.assign(constants, { SizeLimit: 4 });
  const save = (text: string) => body.save({ ...toBody(`<p>${text}</p>`), resourceNames: [picture.name] });
  expect(await Promise.all(["1", "2"].map(save))).toEqual([true, true]);
  const notes = await here.kb.docApi.getDocByTitle("note (unsent text)");
  expect(notes).toHaveLength(1);
  const heir = notes[0]?.docGuid ?? "";
  expect(await here.kb.docApi.getHtml(heir)).toContain("<p>2</p>");
  expect((await here.kb.docApi.getResource(heir, picture.name)).buffer).toEqual(picture.buffer);
});

test("a picture that would make the note too large is refused with that reason, and the text beside it is stored", async () => {
  const { here, docGuid } = await sharedNote();
  const { body } = await openBody(here, docGuid);
  await load(body);
  const notices: unknown[] = [];
  onTestFinished(snackbarBus.on("showSnackbar", (content) => notices.push(content)));
  const picture = Object.defineProperty(new File(["a cake"], "cake.png"), "size", { value: 2 ** 30 });
  const outcomes = await Promise.allSettled([body.saveResource(picture), body.save(toBody("<p>new</p>"))]);
  expect(outcomes).toMatchObject([{ status: "rejected" }, { value: true }]);
  expect([await here.kb.docApi.getHtml(docGuid), await here.kb.docApi.getResources(docGuid)]).toEqual([
    "<p>new</p>",
    [],
  ]);
  expect(notices).toContain("Failed to save the note: It can't be larger than 100 MB");
});

describe("what a closing window leaves of a protected note", () => {
  test("can't be read on the disk, and is stored although the password has been changed since", async () => {
    const { here, there, docGuid, protect } = await sharedNote();
    await protect();
    await carry(there, here);
    const { view, body } = await openBody(here, docGuid, PASSWORD);
    await load(body);
    const stop = body.watch();
    view.unsaved = toBody("<p>the last words</p>");
    closeWindow(stop);
    expect(JSON.stringify(localStorage)).toContain(docGuid);
    expect(JSON.stringify(localStorage)).not.toContain("last words");

    await here.kb.certApi.updateCertPassword(PASSWORD, "new one");
    expect((await load((await openBody(here, docGuid, "new one")).body))?.html).toContain("last words");
    expect(JSON.stringify(localStorage)).not.toContain(docGuid);
  });

  test("is stored encrypted when another note's password is given", async () => {
    const { here, there, docGuid, protect } = await sharedNote();
    await protect();
    await carry(there, here);
    const { body, view, store } = await openBody(here, docGuid, PASSWORD);
    await load(body);
    const stop = body.watch();
    view.unsaved = toBody("<p>last words</p>");
    closeWindow(stop);
    await here.kb.docApi.encryptDoc(docGuid);

    await storeUnwrittenBody(store, { kbGuid: here.kbGuid, docGuid }, PASSWORD);
    const rows = await here.container.get("data.service").dataRepository.rows.all();
    expect(rows.filter(({ dataType }) => dataType === "html")).toEqual([]);
    await here.kb.docApi.decryptDoc(docGuid, PASSWORD);
    expect(await here.kb.docApi.getHtml(docGuid)).toBe("<p>last words</p>");
  });

  test("waits for the password when another device has cancelled the encryption, also if the note is written on", async () => {
    const { here, there, docGuid, protect } = await sharedNote();
    await protect();
    await carry(there, here);
    const { view, body } = await openBody(here, docGuid, PASSWORD);
    await load(body);
    const stop = body.watch();
    view.unsaved = toBody("<p>old and last</p>");
    closeWindow(stop);
    await here.kb.docApi.encryptDoc(docGuid);

    await there.kb.docApi.updateDocInfo(docGuid, { protected: 0, password: PASSWORD });
    await carry(there, here);
    const next = await openBody(here, docGuid);
    expect((await load(next.body))?.html).toBe("<p>old</p>");
    expect(await next.body.save(toBody("<p>old</p><p>newer</p>"))).toBe(true);
    await storeUnwrittenBody(next.store, { kbGuid: here.kbGuid, docGuid }, PASSWORD);
    expect(await here.kb.docApi.getHtml(docGuid)).toBe("<p>old and last</p><p>newer</p>");
  });

  test("joins what another window has left, and outlives a try with the password from before", async () => {
    const { here, there, docGuid, protect } = await sharedNote();
    await protect();
    await carry(there, here);
    const windows = await Promise.all(["one", "two"].map(() => openBody(here, docGuid, PASSWORD)));
    for (const { body } of windows) await load(body);
    for (const [index, { body, view }] of windows.entries()) {
      const stop = body.watch();
      view.unsaved = toBody(index ? "<p>old</p><p>two</p>" : "<p>one</p><p>old</p>");
      closeWindow(stop);
      view.unsaved = undefined;
    }
    await there.kb.certApi.updateCertPassword(PASSWORD, "new one");
    await here.container.get("cert.service").ensureCert(undefined, true);

    const { store, view } = await openBody(here, docGuid, PASSWORD);
    const note = { kbGuid: here.kbGuid, docGuid };
    await expect(storeUnwrittenBody(store, note, PASSWORD)).rejects.toThrow();
    expect(view.password, "is asked for again").toBeUndefined();
    await storeUnwrittenBody(store, note, "new one");
    await here.kb.docApi.decryptDoc(docGuid, "new one");
    expect(await here.kb.docApi.getHtml(docGuid)).toBe("<p>one</p><p>old</p><p>two</p>");
  });

  test("stays when it was sealed with a password that nobody knows any more", async () => {
    const { here, there, docGuid, protect } = await sharedNote();
    await protect();
    await carry(there, here);
    const sealed = btoa("sealed by an earlier release, with the password before");
    localStorage.setItem(`unwrittenBody:${here.kbGuid}:${docGuid}`, JSON.stringify({ salt: "s", sealed }));
    const { body } = await openBody(here, docGuid, PASSWORD);
    expect((await load(body))?.html).toContain("old");
    expect(await body.save(toBody("<p>newer</p>"))).toBe(true);
    expect(JSON.stringify(localStorage)).toContain(sealed);
  });
});
