import { expect, inject, test, vi } from "vitest";
import { addNote, newDevice } from "../../../sdk/testing/notes.ts";
import { duplicateNote, needsPasswordToDuplicate } from "./duplicateNote.ts";

const PASSWORD = "open sesame";

test("a protected note stays protected and locked, whether its duplication fails or works", async () => {
  const device = await newDevice(inject("serverUrl"));
  const { docApi, certApi } = device.kb;
  await certApi.initCert(PASSWORD);
  const { docGuid } = await addNote(device, { title: "Diary", html: "<p>secret</p>", markers: "Red" });
  const note = await docApi.updateDocInfo(docGuid, { protected: 1, password: PASSWORD });
  await docApi.encryptDoc(docGuid);
  expect(needsPasswordToDuplicate(device.kb, note)).toBe(true);

  const expectLocked = async () => {
    expect((await docApi.getDoc(docGuid)).protected).toBe(1);
    expect(await docApi.decryptDoc(docGuid, PASSWORD)).toBe(true);
    await docApi.encryptDoc(docGuid);
  };

  await expect(duplicateNote(device.kb, note, "wrong password")).rejects.toMatchObject({
    code: 401,
    extern: "encrypt",
  });
  vi.spyOn(docApi, "getAllResources").mockRejectedValueOnce(new Error("disk full"));
  await expect(duplicateNote(device.kb, note, PASSWORD)).rejects.toThrow("disk full");
  await expectLocked();

  const copy = await duplicateNote(device.kb, note, PASSWORD);
  await expectLocked();
  expect(copy).toMatchObject({ title: "[Duplicate] Diary", protected: 1, markers: "Red", category: note.category });
  await docApi.decryptDoc(copy.docGuid, PASSWORD);
  expect(await docApi.getHtml(copy.docGuid)).toContain("secret");
});
