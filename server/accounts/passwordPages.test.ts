import { afterEach, expect, test, vi } from "vitest";
import { Client, PASSWORD } from "../testing/Client.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";

const server = await serveThisFile();
const { visitor } = server;
afterEach(() => vi.useRealTimers());

const profile = (client: Client) => client.get("/as/user/info");
const post = (address: string, form: Record<string, string>, headers = {}) =>
  visitor.fetch("POST", address.replace(server.url, ""), new URLSearchParams(form), headers);
const ask = async (userId: string, headers = {}) =>
  (await post("/login?forgotPassword=true", { userId }, headers)).text();
const setPassword = (link: string, password: string, repeated = password) => post(link, { password, repeated });

/** As whoever runs the server reads it. */
async function askForLink(userId: string, headers = {}): Promise<string> {
  const linesBefore = server.output.length;
  await ask(userId, headers);
  const line = () => server.output.slice(linesBefore).find((text) => text.includes(` for ${userId}: `));
  await expect.poll(line, { timeout: 5000 }).toBeDefined();
  return /http\S+/.exec(line() ?? "")?.[0] ?? "";
}

test("a forgotten password is replaced by a link, which is good once and logs every device out", async () => {
  const [here, other] = [await server.signUp("ann@example.com"), await server.signUp()];
  const there = await Client.signIn(server.url, here.userId);
  const links = [await askForLink(here.userId), await askForLink(here.userId)];
  const [link = ""] = links;
  expect(await (await fetch(link)).text()).toContain(`value="ann@example.com"`);
  expect(await (await setPassword(link, "short")).text()).toContain("at least 6 characters");
  expect(await (await setPassword(link, "a new one", "another one")).text()).toContain("not the same");
  expect(await profile(there)).toMatchObject({ userId: here.userId });

  // The second of two clicks on the button.
  const outcomes = await Promise.all([setPassword(link, "a new one"), setPassword(link, "a new one")]);
  expect(new Set(outcomes.map(({ status }) => status))).toEqual(new Set([200, 403]));
  for (const device of [here, there]) await expect(profile(device)).rejects.toMatchObject({ code: 301 });
  await expect(Client.signIn(server.url, here.userId)).rejects.toMatchObject({ code: 31002 });
  await Client.signIn(server.url, here.userId, "a new one");
  for (const old of links) expect((await setPassword(old, "a third one")).status).toBe(403);
  expect(await profile(other)).toMatchObject({ userId: other.userId });
});

test.each([
  {
    end: "another password",
    change: (user: Client) => user.post("/as/users/change_pwd", { oldPwd: PASSWORD, newPwd: "another one" }),
  },
  {
    end: "another address",
    change: (user: Client) =>
      user.post("/as/users/change_account", { newUserId: `new-${user.userId}`, password: PASSWORD }),
  },
  {
    end: "an hour",
    change: () => vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 3_601_000 }),
  },
])("$end ends a link", async ({ change }) => {
  const user = await server.signUp();
  const link = await askForLink(user.userId);
  expect((await fetch(`${link}x`)).status).toBe(403);
  expect((await fetch(link)).status).toBe(200);
  await change(user);
  expect((await setPassword(link, "a new one")).status).toBe(403);
});

test("nobody learns who has an account, nor has a link lead elsewhere", async () => {
  const { userId } = await server.signUp("林<b>@example.com");
  const stranger = "李<b>@example.com";
  const answer = await ask(userId);
  expect(answer).not.toContain("<b>");
  expect((await ask(stranger)).replaceAll(/nonce[-=]\S+/g, "")).toBe(
    answer.replace("林", "李").replaceAll(/nonce[-=]\S+/g, ""),
  );
  expect(await ask("not an address")).toContain("must be an email address");

  const asElsewhere = { origin: "https://evil.example", "sec-fetch-site": "same-origin" };
  expect(await askForLink(userId, asElsewhere)).toMatch(`${server.url}/login/password?key=`);
  expect((await post("/login", { userId }, { origin: "https://evil.example" })).status).toBe(403);
});

test("links can be asked for only so often, for one account and from one place", async () => {
  const from = (ip: string) => ({ "x-forwarded-for": ip, "accept-language": "zh-TW" });
  const asked = (userId: string, ip: string) => ask(userId, from(ip));
  for (const userId of [(await server.signUp()).userId, "nobody@example.com"]) {
    for (const ip of ["198.51.100.1", "198.51.100.2", "198.51.100.3"])
      expect(await asked(userId, ip)).not.toContain("嘗試次數過多");
    expect(await asked(userId.toUpperCase(), "198.51.100.4")).toContain("嘗試次數過多");
  }
  const flood = await Promise.all(Array.from({ length: 25 }, (_, i) => asked(`${i}@example.com`, "198.51.100.5")));
  expect(flood.filter((answer) => answer.includes("嘗試次數過多"))).toHaveLength(5);
});
