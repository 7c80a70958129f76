import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { Client, type Fields, PASSWORD, type SignedIn } from "../testing/Client.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";
import { hashPassword, isPassword } from "./passwords.ts";

const server = await serveThisFile();
const { url, visitor } = server;

const autoLogin = ({ orvAutoLoginParams }: SignedIn) =>
  visitor.get<SignedIn>("/as/user/login/auto", { "orv-auto-login-param": orvAutoLoginParams });
const profile = (client: Client) => client.get("/as/user/info");

describe("signing up", () => {
  test("gives an account with a personal knowledge base that outlasts a restart", async () => {
    const ann = await server.signUp("Ann@example.com");
    await server.restart();

    const again = await visitor.post("/as/user/login", { userId: "ann@EXAMPLE.com", password: PASSWORD });
    expect(again).toMatchObject({
      userGuid: ann.userGuid,
      kbGuid: ann.kbGuid,
      kbServer: url,
      email: "Ann@example.com",
    });
    expect(await ann.get(`/as/user/groups/${ann.kbGuid}`)).toMatchObject({ type: "person", isEncrypt: false });
    expect(await ann.get("/as/user/groups")).toEqual([]);
    await expect(server.signUp("ann@example.com")).rejects.toMatchObject({ code: 31000 });
  });

  test.each([
    { userId: "no address", password: PASSWORD },
    { userId: "short@example.com", password: "12345" },
    { userId: { $ne: "" }, password: PASSWORD },
  ])("refuses %j", async (body) => {
    await expect(visitor.post("/as/user/register", body)).rejects.toMatchObject({ code: 2000 });
  });

  test("is refused, like a login, in the language of the form", async () => {
    const { userId } = await server.signUp();
    const refusal = (path: string, body: Fields) =>
      expect(visitor.post(path, { userId, password: "not this one", frontLang: "zh-CN", ...body })).rejects;
    await refusal("/as/user/register", {}).toThrow("该账号已存在");
    await refusal("/as/user/register", { userId: "ann" }).toThrow("邮箱地址或手机号");
    await refusal("/as/user/login", { frontLang: "zh-TW" }).toThrow("帳號或密碼錯誤");
  });

  test("stores neither the password nor the token", async () => {
    const { token } = await server.signUp();
    for (const name of (await readdir(server.dataDir)).filter((file) => file.includes(".db"))) {
      const stored = await readFile(join(server.dataDir, name));
      expect([stored.includes(PASSWORD), stored.includes(token)]).toEqual([false, false]);
    }
  });
});

describe("a session", () => {
  test("renews an expired token by its parameter or its cookie, until it is signed out", async () => {
    const ann = await server.signUp("林@example.com");
    const response = await visitor.fetch("POST", `/as/user/login/token?token=${ann.token}`);
    const cookie = response.headers.get("set-cookie")?.split(";")[0] ?? "";
    const otherDevice = await Client.signIn(url, ann.userId);

    await server.control("expire-tokens", { userId: ann.userId });
    await expect(profile(ann)).rejects.toMatchObject({ code: 301 });
    const download = await ann.fetch("GET", `/ks/object/download/${ann.kbGuid}/any?objType=resource&objId=a`);
    expect([download.status, download.headers.get("x-orv-code")]).toEqual([404, "301"]);

    ann.token = (await autoLogin(ann)).token;
    expect(await profile(ann)).toMatchObject({ userGuid: ann.userGuid });
    expect(await visitor.get("/as/user/login/auto", { cookie })).toMatchObject({ userGuid: ann.userGuid });

    await visitor.get(`/as/user/logout?token=${ann.token}`);
    await expect(profile(ann)).rejects.toMatchObject({ code: 301 });
    await expect(autoLogin(ann)).rejects.toMatchObject({ code: 31002 });
    await expect(visitor.get("/as/user/login/auto", { cookie })).rejects.toMatchObject({ code: 31002 });
    await expect(autoLogin(otherDevice)).resolves.toMatchObject({ userGuid: ann.userGuid });
  });

  test("ends when the password is changed on another device", async () => {
    const here = await server.signUp();
    const there = await Client.signIn(url, here.userId);
    const change = (oldPwd: string) => there.post("/as/users/change_pwd", { oldPwd, newPwd: "another one" });

    await expect(change("not the one")).rejects.toMatchObject({ code: 31002 });
    await change(PASSWORD);
    await expect(profile(here)).rejects.toMatchObject({ code: 301 });
    await expect(autoLogin(here)).rejects.toMatchObject({ code: 31002 });
    await expect(there.post("/as/users/check_pwd", { password: "another one" })).resolves.toBe(true);
  });

  test("is opened once by a temporary token, which itself signs no call", async () => {
    const ann = await server.signUp();
    const browser = new Client(url);
    const temporary = await ann.get<string>("/as/token/token2temp");
    browser.token = temporary;
    await expect(profile(browser)).rejects.toMatchObject({ code: 301 });

    browser.token = (await visitor.get<SignedIn>(`/as/token/temp2token?tempToken=${browser.token}`)).token;
    expect(await profile(browser)).toMatchObject({ userGuid: ann.userGuid });
    await expect(visitor.get(`/as/token/temp2token?tempToken=${temporary}`)).rejects.toMatchObject({ code: 301 });
    await browser.get("/as/user/logout");
    expect(await profile(ann)).toMatchObject({ userGuid: ann.userGuid });
  });
});

test("only who is signed in may send much", async () => {
  const ann = await server.signUp();
  const tags = Array.from({ length: 1000 }, () => ({ tagGuid: "t1", name: "a".repeat(100) }));
  await ann.post(`/ks/tag/upload/${ann.kbGuid}`, tags);
  await expect(visitor.post(`/ks/tag/upload/${ann.kbGuid}`, tags)).rejects.toMatchObject({ code: 301 });
  await expect(visitor.post("/as/user/register", tags)).rejects.toMatchObject({ code: 301 });
});

test("a flood of sign-ups keeps nobody from signing in", async () => {
  const cost = { N: 2 ** 12, r: 8, p: 1 };
  const hash = await hashPassword(PASSWORD, cost);
  let made = 0;
  const flood = Promise.all(Array.from({ length: 40 }, () => hashPassword(PASSWORD, cost).then(() => made++)));
  expect(await isPassword(PASSWORD, hash)).toBe(true);
  expect(made).toBeLessThan(20);
  await flood;
});

test("guessing a password is stopped, also when the guesses come side by side", async () => {
  const { userId } = await server.signUp();
  const guesses = Array.from({ length: 12 }, () =>
    Client.signIn(url, userId, "a guess").catch((error: Fields) => error),
  );
  const outcomes = await Promise.all(guesses);
  expect(outcomes.filter((outcome) => "extern" in outcome && outcome.extern === "OrvErrorRateLimit")).toHaveLength(2);
  await expect(Client.signIn(url, userId)).rejects.toMatchObject({ extern: "OrvErrorRateLimit" });
  // A proxy in front of the server tells where somebody is.
  const elsewhere = { "x-forwarded-for": "203.0.113.9, 198.51.100.7" };
  await visitor.envelope("POST", "/as/user/login", { userId, password: PASSWORD }, elsewhere);
});

test("safe sign-in lets an unknown device in only with the password and then the code", async () => {
  const ann = await server.signUp("annabel@example.com");
  const { userId, userGuid } = ann;
  const own = await ann.post<{ deviceId: string }>("/as/users/sys_message_switch", {
    securityLogin: true,
    deviceName: "Desk",
  });
  await Client.signIn(url, userId, PASSWORD, own.deviceId);
  const askForCode = () => visitor.post("/as/user/device/captcha", { type: "email", userGuid });
  const verify = (captcha: string) =>
    visitor.post<SignedIn & { deviceId: string }>("/as/user/device", { userGuid, captcha, deviceName: "Laptop" });

  await expect(askForCode()).rejects.toMatchObject({ code: 2005 });
  await expect(Client.signIn(url, userId)).rejects.toMatchObject({
    extern: "OrvErrorLoginDeviceNoVerified",
    result: { userGuid, userFuzzyEmail: "a***@example.com", userFuzzyMobile: "" },
  });
  await askForCode();
  const code = await server.control<string>("last-code", { userId });
  expect(server.output.at(-1)).toContain(code);
  await expect(verify("wrong!")).rejects.toMatchObject({ extern: "OrvErrorInvalidCaptcha" });
  const laptop = await verify(code);
  await expect(verify(code)).rejects.toMatchObject({ extern: "OrvErrorInvalidCaptcha" });
  await Client.signIn(url, userId, PASSWORD, laptop.deviceId);

  const devices = await ann.get<{ id: number }[]>(`/as/user/device?deviceId=${own.deviceId}`);
  expect(devices).toMatchObject([
    { deviceName: "Laptop", isCurrentDevice: false },
    { deviceName: "Desk", isCurrentDevice: true },
  ]);
  const laptopPath = `/as/user/device/${devices[0]?.id}`;
  await expect((await server.signUp()).delete(laptopPath)).rejects.toMatchObject({ code: 2004 });
  await ann.delete(laptopPath);
  await expect(autoLogin(laptop)).rejects.toMatchObject({ code: 31002 });
});

test("every signed-in device is listed, and can be signed out", async () => {
  const ann = await server.signUp();
  const elsewhere = await Client.signIn(url, ann.userId);
  const list = () => ann.get<{ id: string; isCurrentDevice: boolean }[]>("/as/user/device?deviceId=");
  const devices = await list();
  expect(devices.map(({ isCurrentDevice }) => isCurrentDevice)).toEqual([false, true]);
  await ann.put(`/as/user/device/${devices[0]?.id}`, { deviceName: "Old phone" });
  expect(await list()).toMatchObject([{ deviceName: "Old phone" }, {}]);
  await ann.delete(`/as/user/device/${devices[0]?.id}`);
  expect(await list()).toHaveLength(1);
  await expect(profile(elsewhere)).rejects.toMatchObject({ code: 301 });
});

test("an avatar is the user's initials until a real picture is uploaded", async () => {
  const ann = await server.signUp();
  const avatar = () => visitor.fetch("GET", `/as/user/avatar/${ann.userGuid}`);
  const upload = (bytes: Buffer<ArrayBuffer>) => {
    const form = new FormData();
    form.append("avatar", new Blob([bytes], { type: "image/png" }), "me.png");
    return ann.post("/as/users/avatar", form);
  };

  await ann.put("/as/users/update_info", { displayName: "ann <lee>" });
  expect(await (await avatar()).text()).toMatch(/>\s*AL\s*</);

  await expect(upload(Buffer.from("<svg onload=alert(1)>"))).rejects.toMatchObject({ code: 2000 });
  const png = Buffer.from("89504e470d0a1a0a00", "hex");
  await upload(png);
  expect(Buffer.from(await (await avatar()).arrayBuffer())).toEqual(png);
  expect(await profile(ann)).toMatchObject({ avatarVersion: 2 });
});
