import { expect, inject, test } from "vitest";
import { addNote, carry, twoDevices, upload } from "../../sdk/testing/notes.ts";
import type { AppStore } from "../store/AppStore.ts";
import { bringUpToDate } from "./bringUpToDate.ts";

test("a note that isn't open is handed on as another device has left it, and without the server as it is here", async () => {
  const [here, there] = await twoDevices(inject("serverUrl"));
  const { docGuid } = await addNote(there, { title: "Plan", html: "<p>one</p>" });
  await carry(there, here);
  const store = {
    kbs: { getKb: () => here.kb.kb },
    requireUser: () => ({ getKbService: () => here.kb }),
  } as unknown as AppStore;
  const note = await here.kb.docApi.getDoc(docGuid);
  const readHere = async () => [(await bringUpToDate(store, note)).title, await here.kb.docApi.getHtml(docGuid)];

  const writeThere = async (title: string, html: string) => {
    await there.kb.docApi.saveHtml(docGuid, html, "", []);
    await there.kb.docApi.updateDocInfo(docGuid, { title });
    await upload(there);
  };
  await writeThere("Plan B", "<p>two</p>");
  expect(await readHere()).toEqual(["Plan B", "<p>two</p>"]);

  await writeThere("Plan C", "<p>three</p>");
  here.machine.online = false;
  expect(await readHere()).toEqual(["Plan B", "<p>two</p>"]);
});
