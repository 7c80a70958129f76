import { expect, test } from "vitest";
import { createRendererSdk } from "../rendererSdk.ts";
import { fakeAccount, fakeKb } from "../testing/fakeAccount.ts";
import { TestMachine } from "../testing/TestMachine.ts";
import { WorkerMessageClient } from "./WorkerMessageClient.ts";

const NOT_MATCH = { code: 700, extern: "AccountNotMatch" };
const ann = fakeAccount("ann");
const bob = fakeAccount("bob");
const group = fakeKb("group");

test("a user's services end when another user becomes current, and for good at sign-out", async () => {
  const context = new TestMachine().openPage();
  const sdk = createRendererSdk(context);
  const { settingsApi } = sdk.getUserService(ann);
  await settingsApi.set("colour", "red");

  expect(await sdk.getUserService(bob).settingsApi.get("colour")).toBeUndefined();
  await expect(sdk.getUserService(ann).settingsApi.get("colour")).rejects.toMatchObject(NOT_MATCH);
  context.setAccount(ann);
  expect(await settingsApi.get("colour")).toBe("red");

  context.clear();
  expect(await sdk.getUserService(ann).settingsApi.get("colour")).toBe("red");
  await expect(settingsApi.get("colour")).rejects.toMatchObject(NOT_MATCH);
});

test("two members of one group never share its container, and so its database", () => {
  const context = new TestMachine().openPage();
  const databases = [ann, bob].map((account) => context.getKbContainer(account, group).get("common.repository"));
  expect(databases.map(({ connection }) => connection.name)).toEqual(["orv-ann", "orv-bob"]);
});

test("a notice reaches the listeners of its receiver in every page, whatever the others do", async () => {
  const machine = new TestMachine();
  const heard: string[] = [];
  const pages = [ann, ann, bob].map((account, page) => {
    const user = createRendererSdk(machine.openPage()).getUserService(account);
    const kb = user.getKbService(group);
    kb.messageClient.on("changed", () => Promise.reject(new Error("a broken listener")));
    kb.messageClient.on("changed", ({ data }) => heard.push(`kb ${page} ${data.docGuid}`));
    user.messageClient.on("changed", () => heard.push(`user ${page}`));
    return kb;
  });

  const worker = machine.openPage().getUserContainer(ann).get(WorkerMessageClient);
  await worker.send2renderer("changed", "group", { docGuid: "from worker" });
  await pages[1]?.messageClient.send2renderer("changed", "group", { docGuid: "local" });
  expect(heard).toEqual(["kb 0 from worker", "kb 1 from worker", "kb 1 local"]);
});

test("a request to the worker names the account and carries nothing else of it", async () => {
  const machine = new TestMachine();
  createRendererSdk(machine.openPage()).getUserService(ann).getKbService(group).sync();
  await expect.poll(() => machine.workerRequests).toHaveLength(1);
  expect(machine.workerRequests[0]).toStrictEqual({
    sender: "group",
    receiver: "ann",
    action: "startSyncKb",
    account: { userGuid: "ann", userId: "ann@example.com" },
    data: { kbGuid: "group" },
  });
});

test("settings that are written without waiting end with the last value", async () => {
  const { settingsApi } = createRendererSdk(new TestMachine().openPage()).getUserService(ann);
  await settingsApi.set("width", "1");
  await Promise.all([settingsApi.set("width", "2"), settingsApi.set("width", "1")]);
  expect(await settingsApi.get("width")).toBe("1");
});
