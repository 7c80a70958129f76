import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from "vitest";
import { DataLayerSite } from "./testing/DataLayerSite.ts";
import { NetworkCable } from "./testing/NetworkCable.ts";

const PIXEL = "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

let site: DataLayerSite;
beforeAll(async () => void (site = await DataLayerSite.start()));
afterEach(() => site.closeBrowsers());
afterAll(() => site.dispose());

/** Creates a note whose resources are given in Base64, and gives the folder of its page. */
function createNote(page: Page, title: string, html: string, files: Record<string, string> = {}): Promise<string> {
  return page.evaluate(
    async (note) => {
      const { kbGuid } = client.kb.kb;
      const resources = Object.entries(note.files).map(([name, base64]) => ({
        name,
        buffer: Uint8Array.from(atob(base64), (char) => char.charCodeAt(0)),
      }));
      const fields = { kbGuid, category: "/My Notes/", title: note.title, html: note.html, resources };
      return `/ks/note/view/${kbGuid}/${(await client.kb.docApi.createDoc(fields)).docGuid}`;
    },
    { title, html, files },
  );
}

async function titlesAfterSync(page: Page): Promise<string[]> {
  expect(await page.evaluate(() => client.sync())).toEqual({});
  return page.evaluate(async () => [...(await client.kb.docApi.getDocTitles())]);
}

async function stopWorker(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page);
  await session.send("ServiceWorker.enable");
  await session.send("ServiceWorker.stopAllWorkers");
  await session.detach();
}

/** Shows the address in a frame of the page, as the application does. */
async function showInFrame(page: Page, src: string) {
  const element = await page.evaluateHandle(
    (address) =>
      new Promise<HTMLIFrameElement>((resolve) => {
        const frame = Object.assign(document.createElement("iframe"), { src: address, onload: () => resolve(frame) });
        document.body.append(frame);
      }),
    src,
  );
  const frame = await element.contentFrame();
  if (!frame) throw new Error("no frame");
  return frame;
}

test("a note written without a network shows on another machine with its pictures, and then offline too", async () => {
  const login = await site.seed({ notes: 0 });
  const cable = await NetworkCable.to(site.url);
  onTestFinished(() => cable.dispose());
  const [desk, laptop] = await Promise.all([site.signIn(login, cable.url), site.signIn(login, cable.url)]);
  await desk.evaluate(() => client.sync());

  cable.cut();
  const names = ["plain.png", "my picture.png", "图片.png", "a%20b.png", "100%.png"];
  const html = `<html><body>${names.map((name) => `<img src="index_files/${name}">`).join("")}</body></html>`;
  const folder = await createNote(desk, "Holiday", html, Object.fromEntries(names.map((name) => [name, PIXEL])));
  expect(await desk.evaluate(() => client.nextNotice("syncOneKbEnd"))).toMatchObject({ err: { code: 600 } });
  cable.mend();
  // Nobody asks again: the worker retries by itself.
  await expect.poll(() => titlesAfterSync(laptop)).toEqual(["Holiday"]);

  for (const disturb of [() => {}, () => cable.cut()]) {
    disturb();
    const frame = await showInFrame(laptop, `${folder}/index.html`);
    const widths = await frame.evaluate(() => Array.from(document.images, (image) => image.naturalWidth));
    expect(widths).toEqual(names.map(() => 1));
  }
});

test("a worker that is stopped in a sync wakes up, renews the token with the page's key, and finishes the work", async () => {
  const login = await site.seed({ notes: 0 });
  const { userId } = login;
  const page = await site.signIn(login);
  await page.evaluate(() => client.sync());
  const paths: string[] = [];
  const seenPaths = async () => {
    paths.push(...(await site.control<{ path: string }[]>("requests", { userId })).map(({ path }) => path));
    return paths.join();
  };

  await site.control("delay", { userId, path: "/ks/object/upload", ms: 300_000 });
  const folder = await createNote(page, "Half sent", '<img src="index_files/a.png">', { "a.png": PIXEL });
  await page.evaluate(() => client.user.sync());
  await expect.poll(seenPaths).toContain("/ks/object/upload");
  // First, because a ping may wake the worker at any moment.
  await site.control("expire-tokens", { userId });
  await stopWorker(page);

  // Any event wakes it, here the request for a picture. No page asks for a sync.
  const ended = await page.evaluate(async (picture) => {
    const end = client.nextNotice("syncEnd");
    await fetch(picture);
    return end;
  }, `${folder}/index_files/a.png`);
  expect(ended).toEqual({});
  expect(await seenPaths()).toContain("/as/user/login/auto");
  expect(await titlesAfterSync(await site.signIn(login))).toEqual(["Half sent"]);
});

test("no script of a note runs, neither in its page nor in a resource that is opened as a document", async () => {
  const page = await site.signIn(await site.seed({ notes: 0 }));
  const attack = "top.breached = true";
  const files = {
    "page.html": btoa(`<script>${attack}</script>`),
    "drawing.svg": btoa(`<svg xmlns="http://www.w3.org/2000/svg" onload="${attack}"/>`),
    "script.js": btoa(attack),
  };
  const html = `<html><head><script src="index_files/script.js"></script></head><body><p>Harmless</p>
    <!--><script>${attack}</script>--><img src="missing" onerror="${attack}">
    <iframe src="index_files/page.html"></iframe><iframe srcdoc="<script>${attack}</script>"></iframe></body></html>`;
  const folder = await createNote(page, "Hostile", html, files);

  const query = `resourcesPath=${encodeURIComponent(`${folder}/index_files/script.js?`)}`;
  const note = await showInFrame(page, `${folder}/index.html?${query}`);
  expect(await note.locator("p").textContent()).toBe("Harmless");
  // The policy holds even for what the filter would let through.
  await expect(note.addScriptTag({ url: "index_files/script.js" })).rejects.toThrow();
  for (const name of ["page.html", "drawing.svg"]) await showInFrame(page, `${folder}/index_files/${name}`);
  expect(await page.evaluate(() => "breached" in window)).toBe(false);
});

test("a page that was reloaded past the worker is taken back, and gets its editor token", async () => {
  const page = await site.signIn(await site.seed({ notes: 0 }));
  const session = await page.context().newCDPSession(page);
  await Promise.all([page.waitForEvent("load"), session.send("Page.reload", { ignoreCache: true })]);
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  await page.evaluate(() => client.resume());

  const askForToken = () =>
    page.evaluate(
      () =>
        new Promise((resolve) => {
          const type = "orv-editor-ot-msg";
          navigator.serviceWorker.addEventListener("message", ({ data }) => data.type === type && resolve(data));
          const docId = "12345678-9abc-4ef0-9234-56789abcdef0";
          navigator.serviceWorker.controller?.postMessage({
            type,
            action: "get-token",
            appId: client.kb.kb.kbGuid,
            docId,
            id: 7,
          });
        }),
    );
  expect(await askForToken()).toMatchObject({ id: 7, auth: { permission: "w", token: expect.any(String) } });
  await page.evaluate(() => client.signOut());
  expect(await askForToken()).toEqual({ type: "orv-editor-ot-msg", id: 7 });
});
