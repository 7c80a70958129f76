import { describe, expect, inject, test, vi } from "vitest";
import { BizUserRole, GroupUserRole } from "../core/roles.ts";
import { DocRepository } from "../doc/DocRepository.ts";
import type { KbServices } from "../KbServices.ts";
import { addNote, bytesOf, cachedIds, newDevice, openBytes, upload } from "../testing/notes.ts";
import { signIn, signUp, type TestDevice } from "../testing/TestDevice.ts";

const serverUrl = inject("serverUrl");
const dataOf = (device: TestDevice) => device.container.get("data.service").dataRepository;

describe("a save that fails", () => {
  const failure = new Error("no space");
  async function noteWithPicture() {
    const device = await newDevice(serverUrl);
    const note = await addNote(device, { resources: [{ name: "a.png", buffer: bytesOf("a") }] });
    const save = () => device.kb.docApi.saveHtml(note.docGuid, "two", "two", []);
    const state = async () => [
      await device.kb.docApi.getHtml(note.docGuid),
      (await device.kb.docApi.getDoc(note.docGuid)).dataMd5,
      await cachedIds(device),
    ];
    return { device, cache: await openBytes(device), save, state };
  }

  test.each([
    { step: "in the cache", break: (_: TestDevice, cache: Cache) => vi.spyOn(cache, "put") },
    { step: "in the table", break: (device: TestDevice) => vi.spyOn(device.container.get(DocRepository), "modify") },
  ])("$step leaves page, record and files as they were", async ({ break: breakStep }) => {
    const { device, cache, save, state } = await noteWithPicture();
    const before = await state();
    breakStep(device, cache).mockRejectedValueOnce(failure);
    await expect(save()).rejects.toThrow("no space");
    expect(await state()).toEqual(before);
  });

  test("only to remove the older bytes is a save, and a later start of the worker removes them", async () => {
    const { device, cache, save, state } = await noteWithPicture();
    vi.spyOn(cache, "delete").mockRejectedValueOnce(failure);
    await save();
    expect((await state())[0]).toBe("two");
    expect((await cachedIds(device)).length).toBeGreaterThan(1);
    await dataOf(device).removeOrphans();
    expect((await cachedIds(device)).length, "another window may still be writing").toBeGreaterThan(1);
    vi.useFakeTimers({ now: Date.now() + 100_000, toFake: ["Date"] });
    await dataOf(device).removeOrphans();
    vi.useRealTimers();
    expect(await cachedIds(device)).toEqual(["index.html"]);
  });
});

/** Two members of a group, the first of whom has a note in it. Both use the same computer, one after the other. */
async function twoUsers() {
  const [ann, { login }] = await Promise.all([newDevice(serverUrl), signUp(serverUrl)]);
  const { bizGuid } = await ann.user.bizApi.createBiz("Team", "", "");
  const { kbGuid } = await ann.user.bizApi.createKb(bizGuid, "Group", true, false);
  await ann.user.bizApi.addBizUsers(bizGuid, BizUserRole.GROUP_USER, [login.userId]);
  const groupOf = async ({ user }: TestDevice): Promise<KbServices> => {
    const kb = (await user.kbApi.getKbs()).find((each) => each.kbGuid === kbGuid);
    return user.getKbService(kb ?? expect.unreachable());
  };
  await ann.userContainer.get("kb.service").getKbs(true);
  const group = await groupOf(ann);
  await group.kbMemberApi.addOrPutKbUser(GroupUserRole.SUPER, [{ userId: login.userId }]);
  const { docGuid } = await group.docApi.createDoc({ kbGuid, category: "/", title: "note", html: "sent" });
  const service = ann.context.getKbContainer(ann.account, group.kb).get("doc.service");
  await service.uploadDocuments(
    kbGuid,
    () => {},
    () => Promise.resolve(),
    () => Promise.resolve(false),
  );
  const switchTo = async (device: TestDevice, next: TestDevice["login"]) => {
    await device.sdk.accountApi.logout(device.account);
    const signedIn = await signIn(next, ann.machine);
    return { device: signedIn, docApi: (await groupOf(signedIn)).docApi };
  };
  return { ann, annsDocApi: group.docApi, bobsLogin: login, kbGuid, docGuid, switchTo };
}

test("of two users of a computer, each has the text that he left, and neither reads the other's draft", async () => {
  const { ann, annsDocApi, bobsLogin, docGuid, switchTo } = await twoUsers();
  await annsDocApi.saveHtml(docGuid, "Ann's draft", "", []);
  const bob = await switchTo(ann, bobsLogin);
  expect(await bob.docApi.getHtml(docGuid)).toBe("sent");
  const again = await switchTo(bob.device, ann.login);
  expect(await again.docApi.getHtml(docGuid)).toBe("Ann's draft");
});

describe("a note that an earlier release stored, in the cache of all users,", () => {
  /** Gives the note's page its old form. Its bytes are those that whoever saved it last has left. */
  async function ageNote(device: TestDevice, docGuid: string, html: string): Promise<Cache> {
    const { kbGuid, machine } = device;
    await dataOf(device).rows.update(kbGuid, docGuid, "index.html", { bytes: undefined });
    const shared = await machine.storage.caches.open("orv-note-resource");
    const address = `http://orvella.localhost/note/resources/${kbGuid}/${docGuid}/index.html`;
    await shared.put(address, new Response(html));
    return shared;
  }

  test("is read from there on a computer of one user, and moves with the next save", async () => {
    const device = await newDevice(serverUrl);
    const { docGuid } = await addNote(device);
    const shared = await ageNote(device, docGuid, "old");
    device.machine.online = false;
    expect(await device.kb.docApi.getHtml(docGuid)).toBe("old");
    await device.kb.docApi.saveHtml(docGuid, "new", "", []);
    expect([await device.kb.docApi.getHtml(docGuid), await shared.keys()]).toEqual(["new", []]);
  });

  test("is read there on a computer of several users only when it was never sent", async () => {
    const { login } = await signUp(serverUrl);
    const ann = await newDevice(serverUrl);
    const [sent, unsent] = [await addNote(ann, { html: "sent" }), await addNote(ann)];
    await upload(ann);
    await ann.kb.docApi.saveHtml(unsent.docGuid, "mine", "", []);
    await ann.sdk.accountApi.logout(ann.account);
    const bob = await signIn(login, ann.machine);
    await bob.sdk.accountApi.logout(bob.account);
    const again = await signIn(ann.login, ann.machine);

    await ageNote(again, unsent.docGuid, "mine");
    const shared = await ageNote(again, sent.docGuid, "Bob's draft");
    const read = ({ docGuid }: { docGuid: string }) => again.kb.docApi.getHtml(docGuid);
    expect([await read(sent), await read(unsent)]).toEqual(["sent", "mine"]);
    expect(await shared.keys()).toHaveLength(2);
  });
});
