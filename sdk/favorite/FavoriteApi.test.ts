import { describe, expect, inject, test } from "vitest";
import { SYNCING_KEY } from "../core/syncFlags.ts";
import { addNote, beforeAnswer, download, newDevice, upload } from "../testing/notes.ts";
import type { TestDevice } from "../testing/TestDevice.ts";
import { createFavoriteValue, parseFavoriteValue } from "./favoriteValue.ts";

const service = (device: TestDevice) => device.userContainer.get("favorite.service");
const stored = (device: TestDevice) => service(device).getFavorites(device.kbGuid);

test.each([
  ["/Type=document /KbGUID=k /DocumentGUID=d", "doc", "d"],
  ["/Type=folder /KbGUID=k /Location=/A b/C/", "folder", "/A b/C/"],
  ["/Type=tag /KbGUID=k /TagGUID=t", "tag", "t"],
  ["/Type=kb /KbGUID=k", "kb", "k"],
] as const)("%s", (value, type, guid) => {
  expect(createFavoriteValue("k", guid, type)).toBe(value);
  expect(parseFavoriteValue(value, "personal")).toEqual({ value, type, guid, kbGuid: "k" });
});

test("a value without a knowledge base takes the default, one without a known type is refused", () => {
  expect(parseFavoriteValue("/Type=folder /Location=/A/", "personal")).toMatchObject({
    kbGuid: "personal",
    guid: "/A/",
  });
  expect(() => parseFavoriteValue("/Type=style", "personal")).toThrow("unknown favorite type");
});

describe("a favorite note", () => {
  async function favoriteNote() {
    const device = await newDevice(inject("serverUrl"));
    const doc = await addNote(device);
    await device.user.favoriteApi.createFavorite(doc.kbGuid, doc.docGuid, "doc");
    return { device, doc };
  }

  test("survives on a new device until its note has arrived", async () => {
    const { device, doc } = await favoriteNote();
    await upload(device);
    await service(device).uploadFavorites(device.kbGuid);

    const fresh = await device.signInElsewhere();
    expect(await fresh.user.favoriteApi.getFavorites()).toEqual([]);
    await fresh.context.getAccountService().updateAccount(fresh.account.userGuid, { lastAsSync: Date.now() });
    expect(await fresh.user.favoriteApi.getFavorites()).toEqual([]);
    await download(fresh);
    expect(await fresh.user.favoriteApi.getFavorites()).toMatchObject([{ obj: { docGuid: doc.docGuid } }]);
  });

  test("is deleted with its note or its knowledge base, but not while a sync runs", async () => {
    const { device, doc } = await favoriteNote();
    await service(device).createFavorite("left-long-ago", "note", "doc");
    await device.kb.docApi.deleteDoc(doc);
    const flags = device.context.getAccountSettings();
    await flags.saveSettings(SYNCING_KEY, "true", "sdk", 0);
    expect([await device.user.favoriteApi.getFavorites(), (await stored(device)).length]).toEqual([[], 2]);
    await flags.delSettings(SYNCING_KEY);
    expect([await device.user.favoriteApi.getFavorites(), await stored(device)]).toEqual([[], []]);
  });

  test("that is added during the list's upload is not wiped by the next download", async () => {
    const { device } = await favoriteNote();
    beforeAnswer(device, "PUT ", () => device.user.favoriteApi.createFavorite(device.kbGuid, device.kbGuid, "kb"));
    await service(device).uploadFavorites(device.kbGuid);
    expect(await service(device).getFavorites(device.kbGuid, true)).toHaveLength(2);
  });
});
