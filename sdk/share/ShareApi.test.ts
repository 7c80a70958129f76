import { expect, inject, test } from "vitest";
import { addNote, newDevice, upload } from "../testing/notes.ts";

async function uploadedNote() {
  const device = await newDevice(inject("serverUrl"));
  const { docGuid } = await addNote(device);
  await upload(device);
  return { shareApi: device.kb.shareApi, docGuid };
}

test("members are invited, given another right and removed", async () => {
  const { shareApi, docGuid } = await uploadedNote();
  const friend = await newDevice(inject("serverUrl"));
  await friend.user.userApi.updateInfo({ displayName: "张三" });
  const { userId } = friend.login;
  await shareApi.createMembers(docGuid, "r", [userId, "nobody@example.com"]);
  await shareApi.updateMembers(docGuid, [userId], "w");
  const members = await shareApi.getMembers(docGuid);
  expect(members.map(({ name, pinyin, permission, active }) => ({ name, pinyin, permission, active }))).toEqual(
    expect.arrayContaining([
      { name: "张三", pinyin: "zhangsan", permission: "w", active: true },
      { name: "nobody@example.com", pinyin: "nobody@example.com", permission: "r", active: false },
    ]),
  );
  await shareApi.deleteMembers(docGuid, [userId]);
  expect(await shareApi.getMemberCount(docGuid)).toBe(1);
});

test("a note has no link until one is made, and none after it is deleted", async () => {
  const { shareApi, docGuid } = await uploadedNote();
  expect(await shareApi.oldShareGet(docGuid)).toBeUndefined();
  const { shareId = "", shareUrl } = await shareApi.oldShareCreateOrUpdate(docGuid);
  expect(await shareApi.oldShareGet(docGuid)).toMatchObject({ shareId, shareUrl, password: "" });
  await shareApi.oldShareDel(shareId);
  expect(await shareApi.oldShareGet(docGuid)).toBeUndefined();
});
