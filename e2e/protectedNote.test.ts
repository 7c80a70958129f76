// What a protected note leaves on the disk when nothing can hold up the end of its window. The Chromium of the tests
// has no display, and so outlives its last window.
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, inject, test } from "vitest";
import { signIn as signInDevice } from "../sdk/testing/TestDevice.ts";
import { launchDesktop, reloadPage } from "./testing/launchDesktop.ts";
import { syncNow } from "./testing/leftPane.ts";
import { activePane, noteRow } from "./testing/notes.ts";
import { opened } from "./testing/opened.ts";
import { createAccount, signIn } from "./testing/signIn.ts";
import { waitUntil } from "./testing/waitUntil.ts";

const PASSWORD = "sesame42";
const SECRET = "Under the third stone";

async function findFilesWith(text: string, folder: string): Promise<string[]> {
  const found: string[] = [];
  for (const name of await readdir(folder, { recursive: true })) {
    // A folder, or a file that has gone meanwhile.
    const bytes = await readFile(join(folder, name)).catch(() => undefined);
    if (bytes?.includes(text)) found.push(name);
  }
  return found;
}

test("a note that is encrypted while it is open goes on, takes what another device writes, and leaves nothing readable", async (context) => {
  const serverUrl = inject("serverUrl");
  const account = await createAccount();
  const { kb, kbGuid, container } = await signInDevice({ ...account, serverUrl });
  await kb.certApi.initCert(PASSWORD, "", "");
  const { docGuid } = await kb.docApi.createDoc({ kbGuid, category: "/My Notes/", title: "Diary", html: "<p>Day</p>" });
  const ignore = () => Promise.resolve();
  const docs = container.get("doc.service");
  const upload = () => docs.uploadDocuments(kbGuid, ignore, ignore, async () => false);
  await upload();

  const desktop = await opened(context, launchDesktop());
  const { page } = desktop;
  await signIn(page, account, serverUrl);
  await noteRow(page, "Diary").click();
  const body = activePane(page).frameLocator("iframe").locator("body");
  await activePane(page).getByRole("button", { name: /^Edit/ }).click();
  await activePane(page).getByRole("button", { name: "Info" }).click();
  await page.getByText("Encrypt", { exact: true }).click();
  const prompt = page.getByRole("dialog", { name: "Encryption" });
  await prompt.locator("input").fill(PASSWORD);
  await prompt.getByRole("button", { name: "Encryption" }).click();
  await page.getByText("Encrypted", { exact: true }).waitFor();
  await prompt.waitFor({ state: "detached" });
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await syncNow(page);

  const readElsewhere = async () => {
    await docs.downloadDocuments(kbGuid, 0, 200, ignore);
    await kb.docApi.decryptDoc(docGuid, PASSWORD);
    return kb.docApi.getHtml(docGuid);
  };
  await waitUntil(async () => (await kb.docApi.getDoc(docGuid, "remote")).protected);
  await readElsewhere();
  await kb.docApi.saveHtml(docGuid, "<p>Night</p>", "", [], { password: PASSWORD });
  await upload();
  await syncNow(page);
  await body.getByText("Night").click();
  await page.keyboard.press("End");
  await page.keyboard.type(`. ${SECRET}`);
  await waitUntil(async () => (await syncNow(page).then(readElsewhere)).includes(`Night. ${SECRET}`));

  // The last words are only left behind.
  await page.keyboard.type("!");
  await reloadPage(page);
  await noteRow(page, "Diary").waitFor();
  // Chromium is about to remove the files that it has renamed like this.
  const isReadable = (name: string) => !name.includes("/todelete_");
  await waitUntil(async () => !(await findFilesWith(SECRET, desktop.userDataDir)).some(isReadable));
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(SECRET);
  await page.getByRole("button", { name: "Could not be sent: Diary" }).waitFor();
  await noteRow(page, "Diary").click();
  await page.getByLabel(/^Encryption password/).fill(PASSWORD);
  await page.keyboard.press("Enter");
  await body.getByText(`Night. ${SECRET}!`).waitFor();
});

test("an open protected note is locked again when the system's frame closes the last window", async (context) => {
  const serverUrl = inject("serverUrl");
  const account = await createAccount();
  const { kb, kbGuid, container } = await signInDevice({ ...account, serverUrl });
  await kb.certApi.initCert(PASSWORD, "", "");
  const fields = { kbGuid, category: "/My Notes/", title: "Diary", html: `<p>${SECRET}</p>` };
  await kb.docApi.createProtectedDoc(fields, PASSWORD);
  const ignore = () => Promise.resolve();
  await container.get("doc.service").uploadDocuments(kbGuid, ignore, ignore, async () => false);

  const desktop = await opened(context, launchDesktop());
  const { page } = desktop;
  const stored = join(desktop.userDataDir, "chromium", "Default", "Service Worker", "CacheStorage");
  await signIn(page, account, serverUrl);
  await noteRow(page, "Diary").click();
  await page.getByLabel(/^Encryption password/).fill(PASSWORD);
  await page.keyboard.press("Enter");
  await activePane(page).frameLocator("iframe").getByText(SECRET).waitFor();
  await waitUntil(async () => (await findFilesWith(SECRET, stored)).length);

  // Chromium writes its local storage late, and may end before.
  await page.evaluate(() => localStorage.removeItem("unlockedNotes"));
  await desktop.closeByFrame();
  expect(await findFilesWith(SECRET, desktop.userDataDir)).toEqual([]);
});
