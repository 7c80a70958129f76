import { expect, inject, test } from "vitest";
import { addNote, download, newDevice, upload } from "../testing/notes.ts";

test("an earlier version is shown, and after a revert it replaces the stored page", async () => {
  const device = await newDevice(inject("serverUrl"));
  const { docApi, historyApi } = device.kb;
  const { docGuid } = await addNote(device, { html: "one" });
  await upload(device);
  await docApi.saveHtml(docGuid, "two", "", []);
  await upload(device);

  const { versionInfos } = await historyApi.getHistory(docGuid, docGuid, "document");
  const [live = expect.unreachable(), earlier = expect.unreachable()] = versionInfos;
  expect(await historyApi.getVersionData(docGuid, live, true)).toMatchObject({ html: "two" });
  expect(await historyApi.getVersionData(docGuid, earlier)).toMatchObject({ html: "one" });
  await historyApi.revertVersion(docGuid, earlier);
  await download(device);
  expect(await docApi.getHtml(docGuid)).toBe("one");
});
