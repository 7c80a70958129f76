import { randomUUID } from "node:crypto";
import type { Page } from "playwright-core";
import { inject } from "vitest";

export interface Credentials {
  userId: string;
  password: string;
}

/** Of an account that doesn't exist yet. */
export function newCredentials(): Credentials {
  return { userId: `${randomUUID().slice(0, 8)}@example.com`, password: "correct horse" };
}

/** Posts to the test run's server and gives the answer's result. */
export async function postToServer<Result = unknown>(path: string, body: object): Promise<Result> {
  const response = await fetch(inject("serverUrl") + path, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(body),
  });
  const answer = (await response.json()) as { returnCode: number; returnMessage: string; result: Result };
  if (answer.returnCode !== 200) throw new Error(`${path}: ${answer.returnMessage}`);
  return answer.result;
}

/** An empty account on the test run's server. */
export async function createAccount(): Promise<Credentials> {
  const credentials = newCredentials();
  await postToServer("/as/user/register", credentials);
  return credentials;
}

export function waitForMainLayout(page: Page): Promise<void> {
  return page.locator(".orvella-main-layout").waitFor();
}

export function waitForLoginPage(page: Page): Promise<void> {
  return page.locator(".orvella-login-page").waitFor();
}

/** Fills the login form and submits it. @param privateServer As a person types it; the desktop shell only. */
export async function submitLogin(
  page: Page,
  { userId, password }: Credentials,
  privateServer?: string,
): Promise<void> {
  if (privateServer) {
    await page.getByRole("button", { name: "Change server" }).click();
    await page.getByPlaceholder("Search server").fill(privateServer);
  }
  await page.getByPlaceholder("Email/Phone Number").fill(userId);
  await page.getByPlaceholder("Password", { exact: true }).fill(password);
  await page.keyboard.press("Enter");
}

/** From the login page to the main layout. */
export async function signIn(page: Page, credentials: Credentials, privateServer?: string): Promise<void> {
  await submitLogin(page, credentials, privateServer);
  await waitForMainLayout(page);
}

/** Creates the account at the default server, through the form. In Firefox, React hears only of text that is typed. */
export async function signUp(page: Page, { userId, password }: Credentials): Promise<void> {
  await page.getByRole("tab", { name: "Sign Up" }).click();
  await page.getByPlaceholder("Email/Phone Number").pressSequentially(userId);
  await page.getByPlaceholder("Password", { exact: true }).pressSequentially(password);
  await page.getByPlaceholder("Confirm password").pressSequentially(password);
  await page.keyboard.press("Enter");
  await waitForMainLayout(page);
}

export async function signOut(page: Page): Promise<void> {
  await page.locator(".orvella-user-menu").click();
  await page.getByRole("menuitem", { name: "Logout" }).click();
  await waitForLoginPage(page);
}
