import { expect, inject, test, vi } from "vitest";
import { addNote, carry, twoDevices } from "../../../sdk/testing/notes.ts";
import type { AppStore } from "../../store/AppStore.ts";
import "../../testing/renderPage.tsx";
import { BodyKeeper } from "./BodyKeeper.ts";

const PASSWORD = "open sesame";

test("the view of a protected note gets a newer body that arrives between unlocking and reading", async () => {
  const [here, there] = await twoDevices(inject("serverUrl"));
  await there.kb.certApi.initCert(PASSWORD);
  const { docGuid } = await addNote(there, { html: "<p>old</p>" });
  await there.kb.docApi.updateDocInfo(docGuid, { protected: 1, password: PASSWORD });
  await carry(there, here);
  const store = {
    kbs: { getKb: () => here.kb.kb },
    requireUser: () => ({ account: here.account, getKbService: () => here.kb }),
    getCertPassword: () => PASSWORD,
  } as unknown as AppStore;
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
