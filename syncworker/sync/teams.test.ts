import { expect, test } from "vitest";
import { BizUserRole, GroupUserRole } from "../../sdk/index.ts";
import { openClient } from "../testing/testClient.ts";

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
