import { expect, inject, test } from "vitest";
import { markdownToHtml } from "../../../base/index.ts";
import { addNote, newDevice, upload } from "../../../sdk/testing/notes.ts";
import "../../testing/renderPage.tsx";
import { restoreVersion } from "./restoreVersion.ts";

test("a Markdown note that goes back to a version has that version's title in the lists too", async () => {
  const device = await newDevice(inject("serverUrl"));
  const { docApi, historyApi } = device.kb;
  const html = markdownToHtml("# Soup *of* the day\n\nsalt");
  const { docGuid } = await addNote(device, { title: "Soup of the day.md", type: "lite/markdown", html });
  await upload(device);
  await docApi.saveHtml(docGuid, markdownToHtml("# Stew\n\npepper"), "", []);
  await docApi.updateDocInfo(docGuid, { title: "Stew.md" });
  await upload(device);

  const { versionInfos } = await historyApi.getHistory(docGuid, docGuid, "document");
  const oldest = [...versionInfos, ...versionInfos.flatMap((each) => each.minorVersions ?? [])].at(-1);
  await restoreVersion(device.kb, docGuid, oldest ?? expect.unreachable());
  expect((await docApi.getDoc(docGuid)).title).toBe("Soup of the day.md");
});
