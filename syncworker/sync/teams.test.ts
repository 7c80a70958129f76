import { expect, test } from "vitest";
import { BizUserRole, GroupUserRole, type KbServices, type StrandedNote } from "../../sdk/index.ts";
import { createNote, duringRequest, openClient, type TestClient } from "../testing/testClient.ts";

test("teams, groups, roles and members follow the server, and are at hand offline", async () => {
  const [owner, member] = await Promise.all([openClient(), openClient()]);
  const { userId } = member.page.login;
  const { bizApi, kbApi } = owner.page.user;
  const { bizGuid } = await bizApi.createBiz("Bakers", "", "");
  await bizApi.createKb(bizGuid, "Recipes", true, false);
  await bizApi.addBizUsers(bizGuid, BizUserRole.GROUP_USER, [userId]);
  const [, group] = await kbApi.getKbs(true);
  if (!group) throw new Error("the group is missing");
  const { kbMemberApi } = owner.page.user.getKbService(group);

  /** What a client knows after a sync, read by a new page without a network. */
  const offlineView = async ({ page, worker }: typeof owner) => {
    await worker.syncAll();
    page.machine.online = false;
    const { user } = await page.reopen();
    const [personal, ...groups] = await user.kbApi.getKbs();
    const view = {
      personalFirst: personal?.personal,
      teams: (await user.bizApi.getBizs()).map(({ name }) => name),
      groups: groups.map(({ name, canCreate, canEdit }) => ({ name, canCreate, canEdit })),
      members: groups[0] && (await user.getKbService(groups[0]).kbMemberApi.getKbMembers()).length,
    };
    page.machine.online = true;
    return view;
  };

  await kbMemberApi.addOrPutKbUser(GroupUserRole.AUTHOR, [{ userId }]);
  const groups = [{ name: "Recipes", canCreate: true, canEdit: false }];
  expect(await offlineView(member)).toEqual({ personalFirst: true, teams: ["Bakers"], groups, members: 2 });
  expect(await offlineView(owner)).toMatchObject({ members: 2 });

  await bizApi.deleteBizUsers(bizGuid, [member.page.account.userGuid]);
  expect(await offlineView(member)).toEqual({ personalFirst: true, teams: [], groups: [] });
  expect(await offlineView(owner)).toMatchObject({ members: 1 });
});

const PATIENCE_MS = 60_000;
const PICTURE = [{ name: "old.png", buffer: new TextEncoder().encode("old") }];

/** A note of the owner's in a group where the other client may edit. Both have synced. */
async function noteInGroup() {
  const [owner, member] = await Promise.all([openClient(), openClient()]);
  const { userId } = member.page.login;
  const { bizApi } = owner.page.user;
  const { bizGuid } = await bizApi.createBiz("Bakers", "", "");
  await bizApi.createKb(bizGuid, "Recipes", true, false);
  await bizApi.addBizUsers(bizGuid, BizUserRole.GROUP_USER, [userId]);
  const groupOf = async ({ page }: TestClient) => {
    const [, group] = await page.user.kbApi.getKbs(true);
    if (!group) throw new Error("the group is missing");
    return page.user.getKbService(group);
  };
  const { kb, kbMemberApi } = await groupOf(owner);
  const setRole = (role: number) => kbMemberApi.addOrPutKbUser(role, [{ userId }]);
  await setRole(GroupUserRole.EDITOR);
  const { docGuid } = await createNote(owner, "Plan", { kbGuid: kb.kbGuid, resources: PICTURE });
  for (const { worker } of [owner, member]) await worker.syncAll();
  const remove = () => kbMemberApi.deleteKbUser([member.page.account.userGuid]);
  return { owner, member, group: await groupOf(member), docGuid, setRole, remove };
}

/** After a sync, as the main window does. */
async function adoptStranded({ page, worker }: TestClient, docGuid: string, password?: string) {
  await worker.syncAll();
  const { docApi, kb } = page.kb;
  const [stranded, ...others] = await docApi.findStrandedNotes();
  expect([stranded, others]).toMatchObject([{ docGuid, title: "Plan", hasOwnContent: true }, []]);
  const fields = { kbGuid: kb.kbGuid, title: "Mine", category: "/My Notes/" };
  const heir = await docApi.adoptStrandedNote(stranded as StrandedNote, fields, "", password);
  expect(await docApi.findStrandedNotes()).toEqual([]);
  await worker.syncAll();
  return heir.docGuid;
}

test.each([
  { loss: "the right to write in a group", isReader: true },
  { loss: "a group", isReader: false },
])(
  "who loses $loss keeps the unsent text, pictures and files as another note, and may get it back",
  async ({ isReader }) => {
    const { owner, member, group, docGuid, setRole, remove } = await noteInGroup();
    const { docApi, attachmentApi } = group;
    const owners = owner.page.user.getKbService(group.kb);
    await owners.docApi.switchTop(docGuid);
    await owners.attachmentApi.saveAttachment({ docGuid }, new File(["flour"], "recipe.txt"));
    for (const { worker } of [owner, member]) await worker.syncAll();
    await docApi.getHtml(docGuid);
    await docApi.saveResource(docGuid, "new.png", new Blob(["new"]));
    await docApi.saveHtml(docGuid, "<p>Plan of mine</p>", "", ["old.png", "new.png"]);
    await attachmentApi.saveAttachment({ docGuid }, new File(["figures"], "budget.txt"));
    await (isReader ? setRole(GroupUserRole.READER) : remove());
    const heirGuid = await adoptStranded(member, docGuid);

    const elsewhere = await openClient(member);
    await elsewhere.worker.syncAll();
    const { docApi: copies, attachmentApi: files } = elsewhere.page.kb;
    expect(await copies.getHtml(heirGuid)).toBe("<p>Plan of mine</p>");
    const names = (await copies.getAllResources(heirGuid)).map(({ name }) => name);
    // Who has lost the group can't fetch its pictures any more.
    expect(names.toSorted()).toEqual(isReader ? ["new.png", "old.png"] : ["new.png"]);
    expect(await files.getDocAttachments(heirGuid)).toMatchObject([{ name: "budget.txt" }]);
    if (isReader) expect(await docApi.getHtml(docGuid)).toBe("<p>Plan</p>");
    else await expect(docApi.getDoc(docGuid, "local")).rejects.toThrow();

    await setRole(GroupUserRole.EDITOR);
    await member.worker.syncAll();
    expect(await docApi.getDoc(docGuid, "local")).toMatchObject({ title: "Plan", top: true, attachmentCount: 1 });
    expect(await attachmentApi.getDocAttachments(docGuid)).toMatchObject([{ name: "recipe.txt" }]);
  },
);

test.each<{ sync: string; begin: (client: TestClient, group: KbServices) => unknown }>([
  { sync: "a full sync", begin: ({ page }) => page.user.sync() },
  { sync: "the sync of a group", begin: (_client, { folderApi }) => folderApi.syncKb(0) },
])("one's own new note doesn't wait for $sync that others make long by what they put in", async ({ begin }) => {
  const { owner, member, group, docGuid: planGuid } = await noteInGroup();
  const { kbGuid } = group.kb;
  await createNote(owner, "Flood", { kbGuid });
  await owner.worker.syncAll();
  member.worker.listen();
  let goOn = () => {};
  const isStuck = new Promise<void>((resolve) => {
    duringRequest(member, `/ks/note/list/version/${kbGuid}`, () => {
      resolve();
      return new Promise<void>((end) => (goOn = end));
    });
  });
  begin(member, group);
  await isStuck;

  const expectSent = ({ docApi }: typeof group, docGuid: string) =>
    expect.poll(async () => (await docApi.getDoc(docGuid)).localModified, { timeout: PATIENCE_MS }).toBe(false);
  // What was changed in that group has to wait, but nothing else.
  await group.docApi.updateDocInfo(planGuid, { title: "Plan B" });
  void member.page.user.sendUnsent(PATIENCE_MS);
  const { docGuid } = await createNote(member, "Mine");
  await expectSent(member.page.kb, docGuid);
  goOn();
  await expectSent(group, planGuid);
});

test("who deletes a note with unsent text, and may no longer do either, keeps the text", async () => {
  const { member, group, docGuid, setRole } = await noteInGroup();
  await group.docApi.saveHtml(docGuid, "<p>Plan of mine</p>", "", []);
  await group.docApi.deleteDoc(await group.docApi.getDoc(docGuid));
  await setRole(GroupUserRole.READER);
  const heirGuid = await adoptStranded(member, docGuid);
  expect(await member.page.kb.docApi.getHtml(heirGuid)).toBe("<p>Plan of mine</p>");
  expect(await group.docApi.getHtml(docGuid)).toBe("<p>Plan</p>");
});

test.each([
  { state: "open", isLocked: false, isGroupLost: false },
  { state: "locked", isLocked: true, isGroupLost: false },
  { state: "locked in a lost group", isLocked: true, isGroupLost: true },
])("an unsent text of a protected note that is $state becomes a protected note", async ({ isLocked, isGroupLost }) => {
  const { owner, member, group, docGuid, setRole, remove } = await noteInGroup();
  const { certApi, docApi } = member.page.kb;
  const [own, teams] = ["my own", "the team's"];
  await certApi.initCert(own);
  await owner.page.user.bizApi.createBizCert(group.kb.bizGuid ?? "", teams, "");
  await group.certApi.initCert(teams, "", teams);
  await group.docApi.saveHtml(docGuid, "<p>Secret plan</p>", "", []);
  await setRole(GroupUserRole.READER);
  await group.docApi.updateDocInfo(docGuid, { protected: 1, password: teams });
  if (isLocked) {
    await group.docApi.encryptDoc(docGuid);
    if (isGroupLost) await remove();
    await expect(adoptStranded(member, docGuid)).rejects.toMatchObject({ code: 401 });
  }
  const heirGuid = await adoptStranded(member, docGuid, teams);
  await expect(docApi.getHtml(heirGuid)).rejects.toThrow();
  await docApi.decryptDoc(heirGuid, own);
  expect(await docApi.getHtml(heirGuid)).toBe("<p>Secret plan</p>");
});
