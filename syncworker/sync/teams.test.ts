import { expect, test } from "vitest";
import { BizUserRole, GroupUserRole } from "../../sdk/index.ts";
import { createNote, openClient, type TestClient } from "../testing/testClient.ts";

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

test.each([
  { loss: "the right to write in a group", role: GroupUserRole.READER },
  { loss: "a group", role: undefined },
])("who loses $loss keeps the unsent text, pictures and files as another note", async ({ role }) => {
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
  const group = await groupOf(owner);
  const { kbGuid } = group.kb;
  await group.kbMemberApi.addOrPutKbUser(GroupUserRole.EDITOR, [{ userId }]);
  const resources = [{ name: "old.png", buffer: new TextEncoder().encode("old") }];
  const note = await createNote(owner, "Plan", { kbGuid, resources });
  const { docGuid } = note;
  for (const { worker } of [owner, member]) await worker.syncAll();

  const { docApi, attachmentApi } = await groupOf(member);
  await docApi.getHtml(docGuid);
  await docApi.saveResource(docGuid, "new.png", new Blob(["new"]));
  await docApi.saveHtml(docGuid, "<p>Plan of mine</p>", "", ["old.png", "new.png"]);
  await attachmentApi.saveAttachment({ docGuid }, new File(["figures"], "budget.txt"));
  if (role) await group.kbMemberApi.addOrPutKbUser(role, [{ userId }]);
  else await group.kbMemberApi.deleteKbUser([member.page.account.userGuid]);
  await member.worker.syncAll();

  const { kb } = member.page;
  const [stranded, ...others] = await kb.docApi.findStrandedNotes();
  expect([stranded, others]).toMatchObject([{ docGuid, title: "Plan", hasOwnContent: true }, []]);
  if (!stranded) return;
  const fields = { kbGuid: kb.kb.kbGuid, title: "Mine", category: "/My Notes/" };
  const heir = await kb.docApi.adoptStrandedNote(stranded, fields, "");
  expect(await kb.docApi.findStrandedNotes()).toEqual([]);
  await member.worker.syncAll();
  const elsewhere = await openClient(member);
  await elsewhere.worker.syncAll();
  const { docApi: copies, attachmentApi: files } = elsewhere.page.kb;
  expect(await copies.getHtml(heir.docGuid)).toBe("<p>Plan of mine</p>");
  const names = (await copies.getAllResources(heir.docGuid)).map(({ name }) => name);
  // Who has lost the group can't fetch its pictures any more.
  expect(names.toSorted()).toEqual(role ? ["new.png", "old.png"] : ["new.png"]);
  expect(await files.getDocAttachments(heir.docGuid)).toMatchObject([{ name: "budget.txt" }]);
  if (role) expect(await docApi.getHtml(docGuid)).toBe("<p>Plan</p>");
  else await expect(docApi.getDoc(docGuid, "local")).rejects.toThrow();
});
