// Two people who use one computer, each with an account of the system and data of their own.
import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { expectSoon } from "./testing/expectSoon.ts";
import { type Desktop, launchDesktop } from "./testing/launchDesktop.ts";
import { opened } from "./testing/opened.ts";
import { newCredentials } from "./testing/signIn.ts";

/** The answer to a sign-up by the server that the window reaches: 200 unless the address has an account there. */
function signUpThere({ page }: Desktop, account = newCredentials()): Promise<number | undefined> {
  return page.evaluate(async (body) => {
    const address = `${window.orvApp.defaultServerUrl}/as/user/register`;
    const headers = { "content-type": "application/json" };
    const response = await fetch(address, { method: "POST", headers, body }).catch(() => undefined);
    return ((await response?.json()) as { returnCode: number } | undefined)?.returnCode;
  }, JSON.stringify(account));
}

test("windows that open at the same moment each reach their own server, also after it was killed", async (context) => {
  const people = await Promise.all([1, 2, 3].map(() => opened(context, launchDesktop())));
  const account = newCredentials();
  expect(await Promise.all(people.map((desktop) => signUpThere(desktop, account)))).toEqual([200, 200, 200]);

  const [first] = people;
  execFileSync("pkill", ["-KILL", "-P", String(first?.pid), "-f", "server/main.js"]);
  const late = await opened(context, launchDesktop());
  expect(await signUpThere(late, account)).toBe(200);
  // Its own server is back, and knows the account.
  await expectSoon(async () => first && (await signUpThere(first, account)), 31000);
});
