import { expect, inject, test, vi } from "vitest";
import { addNote, carry, twoDevices } from "../../../sdk/testing/notes.ts";
import type { TestDevice } from "../../../sdk/testing/TestDevice.ts";
import type { AppStore } from "../../store/AppStore.ts";
import "../../testing/renderPage.tsx";
import { BodyKeeper } from "./BodyKeeper.ts";

const PASSWORD = "open sesame";

function storeOf({ kb, account }: TestDevice, password?: string): AppStore {
  return {
    kbs: { getKb: () => kb.kb, personalKb: kb.kb },
    requireUser: () => ({ account, getKbService: () => kb }),
    getCertPassword: () => password,
  } as unknown as AppStore;
}

test("the view of a protected note gets a newer body that arrives between unlocking and reading", async () => {
  const [here, there] = await twoDevices(inject("serverUrl"));
  await there.kb.certApi.initCert(PASSWORD);
  const { docGuid } = await addNote(there, { html: "<p>old</p>" });
  await there.kb.docApi.updateDocInfo(docGuid, { protected: 1, password: PASSWORD });
  await carry(there, here);
  const store = storeOf(here, PASSWORD);
  const body = new BodyKeeper(store, await here.kb.docApi.getDoc(docGuid), () => undefined);
  expect(await body.loadIfChanged()).toContain("old");

  await there.kb.docApi.saveHtml(docGuid, "<p>new</p>", "", [], { password: PASSWORD });
  vi.spyOn(here.kb.docApi, "decryptDoc").mockImplementationOnce(async () => {
    await carry(there, here);
    // It was unlocked already when it was asked.
    return false;
  });
  expect(await body.loadIfChanged()).toContain("new");
});

test("what is typed into a note that was deleted elsewhere goes on in one note of its own", async () => {
  const [here, there] = await twoDevices(inject("serverUrl"));
  const { docGuid } = await addNote(there, { title: "Plan", html: "<p>old</p>" });
  await carry(there, here);
  const body = new BodyKeeper(storeOf(here), await here.kb.docApi.getDoc(docGuid), () => undefined);
  await there.kb.docApi.deleteDoc(await there.kb.docApi.getDoc(docGuid));
  await carry(there, here);

  const typed = ["1", "2"].map((text) => body.save({ html: `<p>${text}</p>`, text, resourceNames: [] }));
  expect(await Promise.all(typed)).toEqual([true, true]);
  const notes = await here.kb.docApi.getDocByTitle("Plan (unsent text)");
  expect(notes).toHaveLength(1);
  expect(await here.kb.docApi.getHtml(notes[0]?.docGuid ?? "")).toContain("<p>2</p>");
});
