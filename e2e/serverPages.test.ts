import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer, get } from "node:http";
import type { AddressInfo } from "node:net";
import { chromium, type Page } from "playwright-core";
import { afterAll, expect, inject, onTestFinished, test } from "vitest";
import { findChromium } from "../scripts/findChromium.mjs";
import { Client, PASSWORD } from "../server/testing/Client.ts";
import { TestNote } from "../server/testing/TestNote.ts";

const serverUrl = inject("serverUrl");
const PAGE_ORIGIN = "http://orvella.localhost";
const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"/>';

// Pages that a test supplies itself count as public ones, which may not frame a loopback address.
const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ["--disable-features=LocalNetworkAccessChecks"],
});
afterAll(() => browser.close());

/** Shows a page of the server in a frame, as the application does, and collects what the frame posts. */
async function showInFrame(path: string, origin = PAGE_ORIGIN): Promise<{ page: Page; posted: unknown[] }> {
  const page = await browser.newPage({ locale: "en-US" });
  onTestFinished(() => page.close());
  const posted: unknown[] = [];
  await page.exposeFunction("collect", (message: unknown) => posted.push(message));
  const body = `<script>addEventListener("message", (event) => collect(event.data))</script>
    <iframe width="900" height="600" src="${serverUrl}${path}"></iframe>`;
  await page.route(`${origin}/`, (route) => route.fulfill({ contentType: "text/html", body }));
  await page.goto(origin);
  return { page, posted };
}

async function trashPath(user: Client, command: string, more = {}): Promise<string> {
  const a = new URLSearchParams({ frameKey: "key", origin: PAGE_ORIGIN }).toString();
  const tokenId = await user.get<string>("/as/token/token2temp");
  return `/api/?${new URLSearchParams({ c: command, kbGuid: user.kbGuid, tokenId, a, ...more }).toString()}`;
}

const signUp = () => Client.signUp(serverUrl, `${randomUUID()}@example.com`);
const TRASH_CHANGED = { type: "ForceClientSync", frameKey: "key", data: { params: { from: "recycleBin" } } };

test("a deleted note shows with its pictures and without its scripts, and is recovered from there", async () => {
  const user = await signUp();
  const note = new TestNote(user);
  const html = `<p>Still here</p><img src="index_files/a b.svg" onload="top.postMessage('ran', '*')">
    <script>top.postMessage("ran", "*")</script>`;
  const title = "<script>top.postMessage('ran', '*')</script>";
  const { key } = await note.upload({ title, html, resources: [{ name: "a b.svg", size: PICTURE.length }] });
  await note.sendPart(key, "resource", "a b.svg", PICTURE);
  await note.delete();

  const { page, posted } = await showInFrame(await trashPath(user, "recycle_bin_note", { docGuid: note.docGuid }));
  const frame = page.frameLocator("iframe");
  expect(await frame.getByRole("heading").textContent()).toBe(title);
  await expect.poll(() => frame.frameLocator("iframe").locator("img").boundingBox()).toMatchObject({ width: 40 });

  await frame.getByRole("button", { name: "Recover" }).click();
  await expect.poll(() => posted).toEqual([TRASH_CHANGED]);
  expect(await user.changes("note")).toMatchObject([{ docGuid: note.docGuid }]);
});

test("a deleted attachment is deleted for good only after a question", async () => {
  const user = await signUp();
  const note = await TestNote.create(user);
  await note.delete(await note.attach("budget.xlsx"));
  const inTrash = () => user.get<unknown[]>(`/ks/deleted/list/${user.kbGuid}?objType=attachment`);

  const { page, posted } = await showInFrame(`${await trashPath(user, "recycle_bin_attachment")}#dark`);
  const frame = page.frameLocator("iframe");
  await frame.getByRole("button", { name: "Delete permanently" }).click();
  await frame.getByRole("alert").waitFor();
  expect(await frame.locator(":root").evaluate((root) => getComputedStyle(root).colorScheme)).toBe("dark");
  expect(await inTrash()).toHaveLength(1);

  await frame.getByRole("button", { name: "Delete permanently" }).click();
  await expect.poll(() => posted).toEqual([TRASH_CHANGED]);
  expect(await inTrash()).toEqual([]);
});

test("a trash page shows nothing to somebody else", async () => {
  const [owner, other] = await Promise.all([signUp(), signUp()]);
  const { kbGuid, docGuid } = await TestNote.create(owner);
  const path = await trashPath(other, "recycle_bin_note", { kbGuid, docGuid });
  expect((await fetch(serverUrl + path)).status).toBe(403);
});

test("the sign-in page hands a working credential to the application, and to no other site", async () => {
  const user = await signUp();
  const path = (origin: string) => `/login/thirdparty?l=en&st=weibo&post_message=1&post_origin=${origin}`;
  expect((await fetch(serverUrl + path("http://elsewhere.example"))).status).toBe(403);

  const { page, posted } = await showInFrame(path(PAGE_ORIGIN));
  const frame = page.frameLocator("iframe");
  await frame.getByLabel("Email or mobile number").fill(user.userId);
  await frame.getByLabel("Password").fill(PASSWORD);
  await frame.getByRole("button", { name: "Log in" }).click();
  await expect.poll(() => posted).toMatchObject([{ userId: user.userId }]);

  const parameter = atob((posted[0] as { accessToken: string }).accessToken);
  const signedIn = await new Client(serverUrl).get("/as/user/login/auto", { "orv-auto-login-param": parameter });
  expect(signedIn).toMatchObject({ userGuid: user.userGuid });
});

test("another site may frame a note that is open to all, and no page on which somebody signs in or decides", async () => {
  const user = await signUp();
  const note = await TestNote.create(user, { title: "Recipe" });
  const { shareUrl } = await user.post<{ shareUrl: string }>("/share/api/shares", {
    kbGuid: note.kbGuid,
    docGuid: note.docGuid,
  });
  const notePath = `/share-plus/note/${note.path}`;
  const isShown = async (path: string) => {
    const { page } = await showInFrame(path, "http://elsewhere.example");
    return page.frames()[1]?.url().startsWith(serverUrl);
  };
  expect(await isShown(notePath)).toBe(false);
  await note.setParam("DOCUMENT_PUBLIC", "1");
  for (const path of [notePath, new URL(shareUrl).pathname]) expect(await isShown(path)).toBe(true);

  const tokenId = await user.get<string>("/as/token/token2temp");
  const forbidden = ["/login", "/wapp/pages/applyJoinGroup", `${notePath}?signIn=1`, `${notePath}?tokenId=${tokenId}`];
  for (const path of forbidden) expect(await isShown(path)).toBe(false);
});

test("a public page shows an older Markdown note without its signs, and an outline with what is folded away", async () => {
  const user = await signUp();
  const page = await browser.newPage();
  onTestFinished(() => page.close());
  const show = async (fields: { title: string; type: string; html: string }) => {
    const note = new TestNote(user);
    await note.upload(fields);
    await note.setParam("DOCUMENT_PUBLIC", "1");
    await page.goto(`${serverUrl}/share-plus/note/${note.path}`);
  };
  await show({ title: "Soup.md", type: "", html: "<div>## Start</div><div>Boil **water**</div>" });
  await page.getByRole("heading", { name: "Soup", exact: true }).waitFor();
  await page.getByText("Boil water", { exact: true }).waitFor();
  await page.locator("#note:focus").waitFor(); // so that the keys scroll it

  const style = "<style>.orv-hide { display: none !important; }</style>";
  await show({ title: "List.md", type: "outline", html: `${style}<div>Fruit</div><div class="orv-hide">Apple</div>` });
  await page.frameLocator("iframe").getByText("Apple").waitFor();
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe("IFRAME");
});

test("a long public note is printed to its end, and a wide table with all its columns", async () => {
  const user = await signUp();
  const lines = Array.from({ length: 99 }, (_each, index) => `Line ${index}.`).join("\n\n");
  const columns = Array.from({ length: 15 }, (_each, index) => `of column ${index}`).join("|");
  const table = `|${columns}|\n${"|---".repeat(15)}|`;
  const html = `<pre>${table}\n\n${lines}</pre>`;
  const note = await TestNote.create(user, { title: "Novel.md", type: "lite/markdown", html });
  await note.setParam("DOCUMENT_PUBLIC", "1");
  const page = await browser.newPage();
  onTestFinished(() => page.close());
  await page.goto(`${serverUrl}/share-plus/note/${note.path}`);
  await page.getByText("Line 98.").waitFor();
  const sheets = (await page.pdf()).toString("latin1").match(/\/Type \/Page\b/g);
  expect(sheets?.length).toBeGreaterThan(2);

  await page.evaluate(() => dispatchEvent(new Event("beforeprint")));
  await page.emulateMedia({ media: "print" });
  const sheet = { width: 717, height: 1045 };
  await page.setViewportSize(sheet);
  const lastCell = await page.locator("td").last().boundingBox();
  expect(lastCell && lastCell.x + lastCell.width).toBeLessThan(sheet.width);
});

test("the application can be installed from behind a login, and a shared note's page can't", async () => {
  const { port } = new URL(serverUrl);
  const proxy = createServer(({ url, headers }, response) => {
    if (!headers.cookie?.includes("login=done")) return void response.writeHead(401).end();
    get({ host: "127.0.0.1", port, path: url, headers }, (answer) =>
      answer.pipe(response.writeHead(answer.statusCode ?? 500, answer.headers)),
    );
  }).listen(0, "127.0.0.1");
  onTestFinished(() => proxy.close().closeAllConnections());
  await once(proxy, "listening");
  const url = `http://localhost:${(proxy.address() as AddressInfo).port}`;

  // Nothing can be installed from a private window, which other contexts are.
  const context = await chromium.launchPersistentContext("", { executablePath: findChromium() });
  onTestFinished(() => context.close());
  await context.addCookies([{ name: "login", value: "done", url }]);
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  const failures = async (path: string) => {
    await page.goto(url + path);
    const { installabilityErrors } = await session.send("Page.getInstallabilityErrors");
    return installabilityErrors.map(({ errorId }) => errorId);
  };
  expect(await failures("/")).toEqual([]);

  const note = await TestNote.create(await signUp(), { title: "Recipe" });
  await note.setParam("DOCUMENT_PUBLIC", "1");
  expect(await failures(`/share-plus/note/${note.path}`)).toEqual(["no-manifest"]);
});
