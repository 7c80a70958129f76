import type { Page } from "playwright-core";
import { describe, expect, inject, test } from "vitest";
import { Client } from "../server/testing/Client.ts";
import { expectNoAxeFindingsInBothThemes } from "./testing/expectNoAxeFindings.ts";
import { launchDesktop, reloadPage } from "./testing/launchDesktop.ts";
import { NetworkCable } from "./testing/NetworkCable.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { opened } from "./testing/opened.ts";
import { UntrustedSite } from "./testing/UntrustedSite.ts";
import {
  createAccount,
  newCredentials,
  postToServer,
  signIn,
  signOut,
  signUp,
  submitLogin,
  waitForLoginPage,
  waitForMainLayout,
} from "./testing/signIn.ts";

const serverUrl = inject("serverUrl");

/** The paths that the account has asked for since this was last called. */
async function newRequests(userId: string): Promise<string[]> {
  return (await postToServer<{ path: string }[]>("/test/requests", { userId })).map(({ path }) => path);
}

/** Resolves with the error code of the next full sync that ends, or 0. Call it before the sync can begin. */
function nextSyncEnd(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        navigator.serviceWorker.addEventListener("message", ({ data }) => {
          if (data.action === "syncEnd") resolve(data.data.err?.code ?? 0);
        });
      }),
  );
}

describe("in the desktop shell", () => {
  test("a person signs up, is still signed in after a restart, signs out and comes back", async (context) => {
    const desktop = await opened(context, launchDesktop());
    const ann = newCredentials();
    await signUp(desktop.page, ann);
    await desktop.restart();
    await waitForMainLayout(desktop.page);

    await signOut(desktop.page);
    await desktop.restart();
    const { page } = desktop;
    await page.getByRole("button", { name: "Show choices" }).click();
    await page.getByRole("option", { name: ann.userId }).click();
    await page.getByPlaceholder("Password").fill(ann.password);
    await page.getByRole("button", { name: "Login" }).click();
    await waitForMainLayout(page);
  });

  test("after a sign-in at a private server, a start without network reaches the main window", async (context) => {
    const cable = await opened(context, NetworkCable.to(serverUrl));
    const desktop = await opened(context, launchDesktop());
    const ann = await createAccount();
    await signIn(desktop.page, ann, new URL(cable.url).host);
    // Before the first sync has stored anything.
    cable.cut();
    await desktop.restart();
    await waitForMainLayout(desktop.page);

    await signOut(desktop.page);
    await submitLogin(desktop.page, ann, cable.url);
    expect(await desktop.page.getByRole("alert").textContent()).toBe("Network error");
  });

  test("a password changed elsewhere leads back to the login form of the same server", async (context) => {
    const { page } = await opened(context, launchDesktop());
    const ann = await createAccount();
    await signIn(page, ann, serverUrl);
    expect(await nextSyncEnd(page)).toBe(0);
    await postToServer("/test/set-password", { ...ann, password: "another password" });
    // A start needs no server, so only the sync that follows it finds out.
    await reloadPage(page);
    await waitForMainLayout(page);
    await waitForLoginPage(page);
    await page.locator("input[type=password]:focus").waitFor();
    await page.keyboard.type("another password\n");
    await waitForMainLayout(page);
  });

  test("an expired token is renewed unnoticed", async (context) => {
    const desktop = await opened(context, launchDesktop());
    const ann = await createAccount();
    await signIn(desktop.page, ann, serverUrl);
    await desktop.quit();
    await postToServer("/test/expire-tokens", ann);
    await newRequests(ann.userId);

    await desktop.start();
    expect(await nextSyncEnd(desktop.page)).toBe(0);
    expect((await newRequests(ann.userId)).filter((path) => /^\/as\/user\/login(\/auto)?$/.test(path))).not.toEqual([]);
    await waitForMainLayout(desktop.page);
  });
});

describe("in a browser", () => {
  test("a wrong password is told at its field, which is ready for the next try", async (context) => {
    const { page } = await opened(context, openBrowserClient(serverUrl));
    await expectNoAxeFindingsInBothThemes(page, "signing in");
    const ann = await createAccount();
    await submitLogin(page, { ...ann, password: "wrong one" });
    expect(await page.getByRole("alert").textContent()).toMatch(/password/i);
    await page.keyboard.type(`${ann.password}\n`);
    await waitForMainLayout(page);
    // The next key is heard.
    await page.locator(".orvella-main-layout :focus").waitFor();
  });

  test("a new device is verified by a code, once", async (context) => {
    const { page } = await opened(context, openBrowserClient(serverUrl));
    const ann = await createAccount();
    await postToServer("/test/secure-login", { ...ann, on: true });
    await submitLogin(page, ann);
    await page.getByRole("button", { name: "Get code" }).click();
    await page.getByText(/Resend \(\d+ s\)/).waitFor();
    const code = await postToServer<string>("/test/last-code", ann);

    const codeField = page.getByPlaceholder("6 digit code");
    await codeField.fill(code === "000000" ? "111111" : "000000");
    await page.getByRole("button", { name: "Verify login" }).click();
    expect(await page.getByRole("alert").textContent()).toBe("Invalid code");
    await codeField.fill(`${code}99`);
    await codeField.press("Enter");
    await waitForMainLayout(page);

    await signOut(page);
    await signIn(page, ann);
  });

  test.for([
    { token: "correct horse", waitForScreen: waitForMainLayout },
    { token: "a wrong token", waitForScreen: waitForLoginPage },
  ])(
    "the access token $token in the address is tried and leaves the history",
    async ({ token, waitForScreen }, context) => {
      const { userId } = await createAccount();
      const query = new URLSearchParams({ userId, lang: "en", accessToken: token });
      const { page } = await opened(context, openBrowserClient(`${serverUrl}/?${query.toString()}`));
      await waitForScreen(page);
      expect(page.url()).toBe(`${serverUrl}/?lang=en`);
    },
  );

  test("an address signs another account in only when the user agrees, and the earlier one out in every tab", async (context) => {
    const { page } = await opened(context, openBrowserClient(serverUrl));
    const ann = await createAccount();
    await signIn(page, ann);
    const { userId, orvAutoLoginParams } = await Client.signUp(serverUrl, newCredentials().userId);
    // A link may say anything: what counts is whose account it opens.
    const query = new URLSearchParams({ userId: ann.userId, accessToken: orvAutoLoginParams });
    const address = `${serverUrl}/?${query.toString()}`;
    const isFramed = await page.evaluate(async (src) => {
      const frame = Object.assign(document.createElement("iframe"), { src });
      await new Promise((resolve) => {
        frame.onload = resolve;
        document.body.append(frame);
      });
      return frame.contentDocument !== null;
    }, address);
    expect(isFramed).toBe(false);

    const link = await page.context().newPage();
    await link.goto(address);
    await link.getByRole("dialog").getByText(userId).waitFor();
    // Of whoever holds down a key.
    await link.keyboard.press("Enter");
    await waitForMainLayout(link);
    await waitForMainLayout(page);

    await link.goto(address);
    await link.getByRole("dialog").getByRole("button", { name: "Login" }).click();
    expect(await nextSyncEnd(link)).toBe(0);
    await waitForLoginPage(page);
    await signOut(link);
    await link.reload();
    await waitForLoginPage(link);
  });

  test("a second login form ends the session in another tab when somebody else logs in, not by a slip", async (context) => {
    const { page } = await opened(context, openBrowserClient(serverUrl));
    const [ann, bob] = [await createAccount(), await createAccount()];
    await signIn(page, ann);
    const form = await page.context().newPage();
    await form.goto(`${serverUrl}/?page=login`);
    await submitLogin(form, { ...ann, password: "wrong one" });
    await form.getByRole("alert").waitFor();
    await page.reload();
    await waitForMainLayout(page);
    await signIn(form, bob);
    await waitForLoginPage(page);
    // It may still be the main window, which sends what closed tabs have left.
    await signOut(form);
    await signIn(form, ann);
    await waitForMainLayout(page);
  });

  test("who goes on past the warning of an untrusted certificate is told that nothing is synced", async (context) => {
    const site = await opened(context, UntrustedSite.of(serverUrl));
    const { page } = await opened(context, openBrowserClient("about:blank"));
    await expect(page.goto(site.url)).rejects.toThrow("ERR_CERT");
    await page.locator("#details-button").click();
    await page.locator("#proceed-link").click();
    expect(await page.getByRole("alert").textContent()).toContain("Nothing is synced");
  });

  test("markup that gets into the page runs no script", async (context) => {
    const { page } = await opened(context, openBrowserClient(serverUrl));
    await waitForLoginPage(page);
    const outcome = await page.evaluate(
      () =>
        new Promise((resolve) => {
          Object.assign(window, { attack: () => resolve("ran") });
          document.addEventListener("securitypolicyviolation", (event) => resolve(event.effectiveDirective));
          document.body.insertAdjacentHTML("beforeend", '<img src="data:," onerror="attack()">');
        }),
    );
    expect(outcome).toBe("script-src-attr");
  });
});
