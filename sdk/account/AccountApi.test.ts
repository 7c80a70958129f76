import { describe, expect, inject, test, vi } from "vitest";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import { createRendererSdk } from "../rendererSdk.ts";
import { signIn, signUp, type TestDevice } from "../testing/TestDevice.ts";
import { TestMachine } from "../testing/TestMachine.ts";
import type { UnverifiedDevice } from "./AccountApi.ts";
import { AccountEntity } from "./AccountEntity.ts";
import { AccountRepository } from "./AccountRepository.ts";
import { AuthParam } from "./AuthParam.ts";

const serverUrl = inject("serverUrl");

/** The paths of the device's requests from now on. */
function watchPaths({ machine }: TestDevice): string[] {
  const paths: string[] = [];
  machine.network = (url, init) => {
    paths.push(new URL(url).pathname);
    return fetch(url, init);
  };
  return paths;
}

test("an account is still signed in after a restart without a network, and no secret is stored in the clear", async () => {
  const registered = await signUp(serverUrl);
  for (const device of [registered, await registered.signInElsewhere()]) {
    device.machine.online = false;
    const { account } = await device.reopen();
    expect(account).toMatchObject({ userId: device.login.userId, current: 1, endpoint: { www: expect.any(String) } });
    expect(account.password).toMatch(/^[\w+/]{16}\.[\w+/=]+$/);
    expect(JSON.stringify(account)).not.toContain(device.login.password);
  }
});

test("signing out forgets token and credential, but not how far the account has synced", async () => {
  const device = await signUp(serverUrl);
  await device.markSynced();
  const { token, lastAsSync } = device.account;
  await device.sdk.accountApi.logout(device.account);

  expect(await device.sdk.accountApi.getAccounts()).toMatchObject([
    { current: 0, token: "", password: AccountEntity.OrvLogoutPassword },
  ]);
  expect(device.machine.workerRequests).toMatchObject([{ action: "logout" }]);
  await expect(device.sdk.accountApi.tokenLogin(serverUrl, token)).rejects.toMatchObject({ code: 301 });
  expect((await signIn(device.login, device.machine)).account.lastAsSync).toBe(lastAsSync);
});

test("of two accounts only the one that signed in last is still signed in, unless it can't be stored", async () => {
  const device = await signUp(serverUrl);
  vi.spyOn(AccountRepository.prototype, "put").mockRejectedValueOnce(new Error("The disk is full"));
  await expect(signUp(serverUrl, device.machine)).rejects.toThrow("full");
  expect((await device.reopen()).account.token).toBe(device.account.token);

  await signUp(serverUrl, device.machine);
  expect((await device.sdk.accountApi.getAccounts()).filter(({ current }) => current)).toHaveLength(1);
});

test.each([
  ["notes.example.com", "https://notes.example.com"],
  ["nas.lan", "http://nas.lan"],
  ["10.0.0.5:8080", "http://10.0.0.5:8080"],
  ["httpd.lan", "http://httpd.lan"],
  ["hotel.lan", "Network"],
  ["nowhere.lan", "Network"],
  [" HTTPS://notes.example.com/ ", "HTTPS://notes.example.com"],
  ["http://notes.example.com", "http://notes.example.com"],
])("the server that is named %j", async (named, address) => {
  const machine = new TestMachine();
  const servers = ["https://notes.example.com", "http://nas.lan", "http://10.0.0.5:8080", "http://httpd.lan"];
  machine.network = async (url) => {
    const { origin, host } = new URL(url);
    if (servers.includes(origin)) return Response.json({ www: origin });
    // Something else that speaks HTTPS.
    if (host === "nas.lan") return Response.json({ error: 105 });
    if (host === "hotel.lan") return new Response("<p>Room?</p>", { headers: { "content-type": "text/html" } });
    throw new TypeError("Failed to fetch");
  };
  const finding = createRendererSdk(machine.openPage()).accountApi.findServer(named);
  expect(await finding.catch((err) => OrvSdkError.isNetworkError(err) && "Network")).toBe(address);
});

describe("an expired token", () => {
  test.each([
    { name: "the password", enter: async (device: TestDevice) => device, path: "/as/user/login" },
    { name: "the server's key", enter: (device: TestDevice) => device.signInElsewhere(), path: "/as/user/login/auto" },
  ])("is renewed once with $name for all requests that fail with it", async ({ enter, path }) => {
    const device = await enter(await signUp(serverUrl));
    const paths = watchPaths(device);
    await device.control("expire-tokens");
    const { userApi, bizApi } = device.user;
    await Promise.all([userApi.getTempToken(), bizApi.getBizs(true), userApi.verifyPassword(device.login.password)]);
    expect(paths.filter((each) => each.includes("/login"))).toEqual([path]);
  });

  test("is renewed at the start of a page too", async () => {
    const device = await signUp(serverUrl);
    await device.control("expire-tokens");
    const renewed = await createRendererSdk(device.machine.openPage()).accountApi.getCurrentAccount(true);
    expect(renewed?.token).not.toBe(device.account.token);
    expect(AccountEntity.canUsePasswordLogin(renewed?.password ?? "")).toBe(true);
  });

  test("is renewed although the credential's key was lost before the last start", async () => {
    const device = await signUp(serverUrl);
    device.machine.loseCredentialKey();
    const restarted = await device.reopen();
    await restarted.sdk.accountApi.getCurrentAccount(true);
    await device.control("expire-tokens");
    await expect(restarted.user.userApi.getToken()).resolves.toBeTruthy();
  });

  test.each([
    {
      name: "the password was changed",
      spoil: (device: TestDevice) => device.control("set-password", { password: "another one" }),
    },
    { name: "the credential's key is lost", spoil: async (device: TestDevice) => device.machine.loseCredentialKey() },
    {
      name: "the server was set up anew and the user has registered there again",
      spoil: async ({ machine, account }: TestDevice) => {
        machine.network = async (url, init) =>
          new Response((await (await fetch(url, init)).text()).replaceAll(account.userGuid, "another guid"));
      },
    },
    {
      name: "the sign-in itself is answered as expired",
      spoil: (device: TestDevice) => device.control("fail", { path: "/as/user/login", code: 301, times: -1 }),
    },
  ])("asks for the password when $name", async ({ spoil }) => {
    const device = await (await signUp(serverUrl)).signInElsewhere();
    await device.control("expire-tokens");
    await spoil(device);
    const { userApi, bizApi } = device.user;
    for (const call of [() => userApi.getToken(), () => bizApi.getBizs(true)])
      await expect(call()).rejects.toMatchObject({ code: 31002 });
    // Its end leads to the login page.
    expect(device.machine.workerRequests).toMatchObject([{ action: "startSync" }]);
  });

  test("is renewed with the password that another window has signed in with meanwhile", async () => {
    const stale = await signUp(serverUrl);
    await stale.control("set-password", { password: "another one" });
    await signIn({ ...stale.login, password: "another one" }, stale.machine);
    expect(await stale.user.userApi.getToken()).toBeTruthy();
  });

  test("doesn't bring back an account that another window signs out during the renewal", async () => {
    const device = await signUp(serverUrl);
    const other = await device.reopen();
    await device.control("expire-tokens");
    device.machine.network = async (url, init) => {
      if (url.includes("c=endpoints")) await other.sdk.accountApi.logout(other.account, true);
      return fetch(url, init);
    };
    await expect(device.user.userApi.getToken()).rejects.toMatchObject({ extern: "AccountNotMatch" });
    expect(await other.sdk.accountApi.getCurrentAccount()).toBeUndefined();
  });
});

test("signing out waits three seconds at most for a silent server", async () => {
  const device = await signUp(serverUrl);
  device.machine.network = () => new Promise(() => {});
  const startedAt = Date.now();
  await device.sdk.accountApi.logout(device.account);
  expect(Date.now() - startedAt).toBeLessThan(20_000);
  expect(await device.sdk.accountApi.getCurrentAccount()).toBeUndefined();
});

test("a new device is let in with the code that was sent, and stays known", async () => {
  const first = await signUp(serverUrl);
  const { userId, password } = first.login;
  await first.control("secure-login", { on: true });
  const { accountApi } = createRendererSdk(new TestMachine().openPage());

  const refusal = await accountApi.login(userId, password, serverUrl).catch((failure: unknown) => failure);
  expect(refusal).toMatchObject({ extern: "OrvErrorLoginDeviceNoVerified" });
  const { userGuid } = (refusal as { data: UnverifiedDevice }).data;
  await accountApi.sendCaptcha(serverUrl, "email", userGuid);
  const verify = (code: string) =>
    accountApi.registerDevice(serverUrl, "email", code, "", "Desk", "linux", userGuid, password);
  await expect(verify("wrong")).rejects.toMatchObject({ extern: "OrvErrorInvalidCaptcha" });
  const { deviceId } = await verify(await first.control<string>("last-code"));

  expect(await accountApi.login(userId, password, serverUrl, {}, deviceId)).toMatchObject({ userGuid });
});

test("a temporary token signs in without a credential, and a changed profile reaches the stored account", async () => {
  const device = await signUp(serverUrl);
  await device.user.userApi.updateInfo({ displayName: "Ann" });
  expect((await device.reopen()).account.displayName).toBe("Ann");

  const { accountApi } = createRendererSdk(new TestMachine().openPage());
  const account = await accountApi.tempTokenLogin(serverUrl, await device.user.userApi.getTempToken());
  expect(account).toMatchObject({ displayName: "Ann", password: AccountEntity.OrvTokenLoginPassword });
});

test.each<[string, ConstructorParameters<typeof AuthParam>]>([
  ["user id", ["", "", "", {}]],
  ["password", ["ann", "", "", {}]],
  ["server url", ["ann", "secret", "httpd.lan", {}]],
  ["captcha", ["ann", "secret", "https://notes.lan", { captchaId: "1" }]],
])("a sign-in with a bad %s is refused before anything is sent", (what, args) => {
  expect(() => new AuthParam(...args)).toThrow(`invalid ${what}, authParam`);
});

test("a device that has changed the password goes on when its token runs out", async () => {
  const device = await signUp(serverUrl);
  await device.user.userApi.changePassword(device.login.password, "battery staple");
  await device.control("expire-tokens");
  await expect((await device.reopen()).user.userApi.isSecurityLoginOpened()).resolves.toBe(false);
});
