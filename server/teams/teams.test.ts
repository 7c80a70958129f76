import { createDecipheriv, createHash } from "node:crypto";
import { expect, test } from "vitest";
import type { Client, Fields } from "../testing/Client.ts";
import { TestNote } from "../testing/TestNote.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";

const server = await serveThisFile();
const NO_RIGHT = { code: 2005 };

async function teamOfTwo() {
  const [owner, member] = await Promise.all([server.signUp(), server.signUp()]);
  const { bizGuid } = await owner.post<{ bizGuid: string }>("/as/biz/create", {
    bizName: "Studio",
    bizTel: "",
    industry: 1,
  });
  const { kbGuid } = await owner.post<{ kbGuid: string }>("/as/groups/create", {
    bizGuid,
    kbName: "Plans",
    offlineRead: true,
  });
  await owner.post("/as/groups/add_users", {
    kbGuid,
    users: [{ userId: member.userId, userGroup: 100, alias: "林晓" }],
  });
  return { owner, member, bizGuid, kbGuid };
}

const userVersion = async (client: Client, kbGuid: string) =>
  (await client.get<{ userVersion: number }>(`/as/user/kb/info/${kbGuid}`)).userVersion;

test("joining a team's group joins the team, and leaving the team leaves its groups", async () => {
  const { owner, member, bizGuid, kbGuid } = await teamOfTwo();
  expect(await member.get("/as/user/bizs")).toMatchObject([
    { bizGuid, name: "Studio", userRole: 1000, isEncrypt: false },
  ]);
  expect(await member.get("/as/user/groups")).toMatchObject([
    { kbGuid, bizName: "Studio", type: "biz", userGroup: 100, roleState: 1, offlineRead: 1, isKbOwner: false },
  ]);
  expect(await owner.get(`/as/biz/users?bizGuid=${bizGuid}&kbGuid=${kbGuid}`)).toContainEqual(
    expect.objectContaining({ userId: member.userId, alias: "林晓", pinyin: "linxiao" }),
  );

  const before = await userVersion(owner, kbGuid);
  await owner.post("/as/biz/delete_users", { bizGuid, users: [member.userGuid] });
  expect(await userVersion(owner, kbGuid)).toBeGreaterThan(before);
  expect(await member.get("/as/user/groups")).toEqual([]);
  expect(await member.get(`/as/user/groups/${kbGuid}`)).toEqual({});
  await expect(member.changes("note", kbGuid)).rejects.toMatchObject(NO_RIGHT);
});

test("somebody's list of groups can be sent however many they are put into", async () => {
  const [ann, bob] = [await server.signUp(), await server.signUp()];
  const note = "a".repeat(10_000);
  for (let count = 0; count < 110; count++) {
    const { kbGuid } = await ann.post<{ kbGuid: string }>("/as/groups/create", { kbName: "Group", note });
    await ann.post("/as/groups/add_users", { kbGuid, users: [{ userId: bob.userId, userGroup: 1000 }] });
  }
  const groups = await bob.get<{ note: string }[]>("/as/user/groups");
  expect([groups.length, groups.filter((group) => group.note === note).length]).toEqual([110, 100]);
});

test("an ordinary member administers nothing, and nobody deposes an owner", async () => {
  const { owner, member, bizGuid, kbGuid } = await teamOfTwo();
  const promotion = (userGuid: string) => ({ bizGuid, bizUsers: [{ userGuid, userGroup: "10" }] });
  const attempts = [
    member.put("/as/biz/update", { bizGuid, bizName: "Mine" }),
    member.put("/as/biz/update_user", promotion(member.userGuid)),
    member.put("/as/biz/user_alias", { bizGuid, userGuid: owner.userGuid, userAlias: "Boss" }),
    member.put("/as/biz/transfer", { receiverUserId: member.userId }),
    member.post("/as/biz/cert", { bizGuid, password: "secret" }),
    member.post("/as/groups/create", { bizGuid, kbName: "Mine" }),
    member.post("/as/groups/add_users", { kbGuid, users: [{ userId: member.userId, userGroup: 0 }] }),
    member.delete(`/as/groups/delete?kbGuid=${kbGuid}`),
    member.put(`/ks/kv/value/${kbGuid}`, { key: "folders", value: "" }),
    member.get(`/as/kv/value/${owner.userGuid}?key=any`),
    owner.put("/as/biz/update_user", promotion(owner.userGuid)),
    owner.put("/as/groups/quit", { kbGuid }),
    owner.post("/as/groups/add_users", { kbGuid: owner.kbGuid, users: [{ userId: member.userId, userGroup: 50 }] }),
    owner.delete(`/as/groups/delete?kbGuid=${owner.kbGuid}`),
  ];
  const outcomes = await Promise.all(attempts.map((attempt) => attempt.catch((error: Fields) => error.code)));
  expect(outcomes).toEqual(attempts.map(() => 2005));
});

test("an invitation names everybody who has no account, and adds nobody", async () => {
  const { owner, bizGuid, kbGuid } = await teamOfTwo();
  const guest = await server.signUp();
  const users = ["zoe@example.com", guest.userId, "bo@example.com"].map((userId) => ({ userId, userGroup: 1000 }));
  const refusal = {
    code: 2004,
    extern: "OrvErrorNoAccount",
    message: expect.stringContaining("zoe@example.com, bo@example.com"),
  };
  await expect(owner.post("/as/biz/add_users", { bizGuid, users })).rejects.toMatchObject(refusal);
  await expect(owner.post("/as/groups/add_users", { kbGuid, users })).rejects.toMatchObject(refusal);
  expect(await guest.get("/as/user/bizs")).toEqual([]);
});

test("a team is handed over, and deleted only when its groups are gone", async () => {
  const { owner, member, bizGuid, kbGuid } = await teamOfTwo();
  await (await TestNote.create(member, {}, kbGuid)).attach("plan.txt");
  await owner.put("/as/biz/transfer", { receiverUserId: member.userId });
  expect(await owner.get(`/as/biz/info?bizGuid=${bizGuid}`)).toMatchObject({
    ownerGuid: member.userGuid,
    userRole: 10,
  });

  await expect(member.delete("/as/biz")).rejects.toMatchObject({ code: 3216 });
  await owner.delete(`/as/groups/delete?kbGuid=${kbGuid}`);
  await member.delete("/as/biz");
  expect(await owner.get("/as/user/bizs")).toEqual([]);
});

test("a team's certificate is a working key pair under the team's password", async () => {
  const { owner, member, bizGuid } = await teamOfTwo();
  const cert = () => member.get<Record<"n" | "e" | "d" | "hint", string>>(`/as/biz/cert/${bizGuid}`);
  expect((await cert()).n).toBe("null");

  await owner.post("/as/biz/cert", { bizGuid, password: "first", hint: "one" });
  await expect(owner.post("/as/biz/cert", { bizGuid, password: "again" })).rejects.toMatchObject({ code: 2000 });
  const change = (oldPassword: string) => owner.put("/as/biz/cert", { bizGuid, oldPassword, newPassword: "second" });
  await expect(change("wrong")).rejects.toMatchObject({ code: 31002 });
  await change("first");

  const { n, e, d, hint } = await cert();
  const decipher = createDecipheriv(
    "aes-256-cbc",
    createHash("md5").update("second").digest("hex"),
    "9e4b7d2a6c1f8e3d",
  );
  const exponent = BigInt(decipher.update(d, "base64", "utf8") + decipher.final("utf8"));
  expect(power(power(42n, BigInt(e), BigInt(n)), exponent, BigInt(n))).toBe(42n);
  expect([BigInt(n).toString(2).length, hint]).toEqual([1024, "one"]);
});

test("lists that travel whole have a version per key", async () => {
  const ann = await server.signUp();
  const path = `/ks/kv/value/${ann.kbGuid}?key=favorites`;
  expect(await ann.get(path)).toMatchObject({ value: "" });
  const first = await ann.put(path, { key: "favorites", value: "a" });
  const version = await ann.put(path, { key: "favorites", value: "a*b" });

  const late = ann.put(path, { key: "favorites", value: "a*c", version: first });
  await expect(late).rejects.toMatchObject({ extern: "OrvErrorValueChanged" });
  expect(await ann.get(path)).toMatchObject({ value: "a*b", version });
  const versions = expect.arrayContaining([{ key: "favorites", version }]) as unknown;
  expect(await ann.get("/as/user/kv/versions")).toEqual([{ kbGuid: ann.kbGuid, versions }]);
  expect(await ann.get(`/ks/user/kv/versions?guid=${ann.kbGuid}`)).toMatchObject({ versions });
});

function power(base: bigint, exponent: bigint, modulus: bigint): bigint {
  if (exponent === 0n) return 1n;
  return (power((base * base) % modulus, exponent / 2n, modulus) * (exponent % 2n ? base : 1n)) % modulus;
}
