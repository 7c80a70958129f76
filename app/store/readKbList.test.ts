import { expect, test } from "vitest";
import type { UserServices } from "../../sdk/index.ts";
import { readKbList } from "./readKbList.ts";

const personal = { kbGuid: "p", type: "person" };
const group = (name: string, more = {}) => ({ kbGuid: name, name, type: "group", ...more });
const team = (name: string) => ({ bizGuid: name, name });
const names = (kbs: { name?: string }[]) => kbs.map((kb) => kb.name);

interface Lists {
  kbs: object[];
  bizs: object[];
}

/** Without `remote`, the network is down. */
function userWith(stored: Lists, remote?: Lists): UserServices {
  const read = (name: keyof Lists) => async (force?: boolean) => {
    const lists = force ? remote : stored;
    if (!lists) throw new Error("offline");
    return lists[name];
  };
  return { kbApi: { getKbs: read("kbs") }, bizApi: { getBizs: read("bizs") } } as unknown as UserServices;
}

test("knowledge bases are grouped and sorted by name", async () => {
  const kbs = [
    group("b"),
    personal,
    group("a"),
    group("paid", { share: 100 }),
    group("z", { bizGuid: "Y" }),
    group("y", { bizGuid: "Y" }),
  ];
  const list = await readKbList(userWith({ kbs, bizs: [team("Y"), team("X")] }));
  expect(names(list.personalGroups)).toEqual(["a", "b"]);
  expect(names(list.payReadKbs)).toEqual(["paid"]);
  expect(list.bizs.map(({ biz, kbs }) => [biz.name, names(kbs)])).toEqual([
    ["X", []],
    ["Y", ["y", "z"]],
  ]);
  expect(list.groupCount).toBe(5);
});

const orphaned = { kbs: [personal, group("g", { bizGuid: "T" })], bizs: [team("other")] };

test.each([
  { when: "the server knows the team", remote: { ...orphaned, bizs: [team("T")] }, kept: ["p", "g"] },
  { when: "the server doesn't know it either", remote: orphaned, kept: ["p"] },
  { when: "the network is down", remote: undefined, kept: ["p"] },
])("a base whose team is missing doesn't end the sign-in when $when", async ({ remote, kept }) => {
  expect([...(await readKbList(userWith(orphaned, remote))).kbMap.keys()]).toEqual(kept);
});

test("a user without any knowledge base can't be bound", async () => {
  const none = { kbs: [], bizs: [] };
  await expect(readKbList(userWith(none, none))).rejects.toThrow("kb list is empty");
});
