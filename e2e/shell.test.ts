import { once } from "node:events";
import { readFile, stat } from "node:fs/promises";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, inject, onTestFinished, test } from "vitest";
import { LARGE_BODY_MARK } from "../base/index.ts";
import type { MainEventMessage } from "../main/bridge/index.ts";
import { type Desktop, launchDesktop, reloadPage } from "./testing/launchDesktop.ts";

let desktop: Desktop;
beforeAll(async () => {
  desktop = await launchDesktop({ locale: "en_GB" });
});
afterAll(() => desktop.dispose());

/** A server outside the application; gives its address. */
async function serve(answer: (request: IncomingMessage, response: ServerResponse) => void): Promise<string> {
  const server = createServer(answer).listen(0, "127.0.0.1");
  onTestFinished(() => server.close().closeAllConnections());
  await once(server, "listening");
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/** The main process's events that the page gets from now on. */
async function recordEvents(page: Page): Promise<() => Promise<unknown[][]>> {
  const events = await page.evaluateHandle(() => {
    const seen: unknown[][] = [];
    window.addEventListener("message", ({ data }: MessageEvent<MainEventMessage>) => {
      if (data.type === "MESSAGE_FROM_MAIN") seen.push([data.event, ...data.args]);
    });
    return seen;
  });
  return () => events.jsonValue();
}

async function windowOf(page: Page) {
  const session = await desktop.context.newCDPSession(page);
  return { session, ...(await session.send("Browser.getWindowForTarget")) };
}

test("the main window is a secure page of the page host with a bridge that cannot be changed", async () => {
  const facts = await desktop.page.evaluate(() => {
    Reflect.set(window.orvApp.settings, "get", () => "forged");
    const { isDesktopApp, isMainWindow, localhostPort, settings } = window.orvApp;
    return { origin, isSecureContext, isDesktopApp, isMainWindow, localhostPort, unknown: settings.get("never.set") };
  });
  expect(facts).toMatchObject({ origin: "http://orvella.localhost", isSecureContext: true, unknown: undefined });
  expect(facts).toMatchObject({ isDesktopApp: true, isMainWindow: true });
  expect(facts.localhostPort).toBeGreaterThanOrEqual(31579);
});

test("dates are written as the system's language has them, also where Chromium lacks that", async () => {
  expect(await desktop.page.evaluate(() => new Date(2027, 0, 11).toLocaleDateString())).toBe("11/01/2027");
});

test("failures of the main process arrive as errors with their fields", async () => {
  const url = await serve((_request, response) => response.writeHead(404).end());
  const [missing, noFile, empty] = await desktop.page.evaluate((url) => {
    const { utils } = window.orvApp;
    const describe = (error: Error) => ({ ...Object.fromEntries(Object.entries(error)), message: error.message });
    return Promise.all([
      utils.corsFetch({ url: `${url}/?token=secret` }).catch(describe),
      utils.shell.readFile("/no/such/file").catch(describe),
      utils.corsFetch({ url: "" }),
    ]);
  }, url);
  expect(missing).toMatchObject({ isNetworkError: true, networkStatus: 404 });
  expect(noFile).toMatchObject({ code: "ENOENT" });
  expect(empty).toMatchObject({ error: { code: "Assert", message: "" } });
  const log = await readFile(join(desktop.userDataDir, "logs", "main.log"), "utf8");
  expect(log).toContain("status code 404");
  expect(log).not.toContain("token=secret");
});

test("bytes cross the bridge in both directions", async () => {
  const bytes = await desktop.page.evaluate(async () => {
    const { rsaGenerate, rsaEncrypt, rsaDecrypt } = window.orvApp.crypto;
    const key = await rsaGenerate();
    return [...(await rsaDecrypt(await rsaEncrypt(Uint8Array.of(0, 255, 7), key), key))];
  });
  expect(bytes).toEqual([0, 255, 7]);
});

test("pages read the answers of a server that sends no cross-origin headers", async () => {
  const url = await serve((request, response) => response.end(request.headers["x-orv-token"]));
  const answer = await desktop.page.evaluate(async (url) => {
    const options = { method: "PUT", credentials: "include", headers: { "x-orv-token": "seen" } } as const;
    return (await fetch(url, options)).text();
  }, url);
  expect(answer).toBe("seen");
});

test("pages learn which part of a film a server has sent", async () => {
  const readPart = async (url: string) =>
    (await fetch(url, { headers: { Range: "bytes=0-1" } })).headers.get("content-range");
  expect(await desktop.page.evaluate(readPart, `${inject("serverUrl")}/bridge.js`)).toMatch(/^bytes 0-1\//);
});

test("a large body goes past the shell once its server has shown that it sends those headers itself", async () => {
  const url = await serve((request, response) => {
    if (request.url?.startsWith("/own")) response.setHeader("access-control-allow-origin", "http://orvella.localhost");
    response.end();
  });
  // An answer without the headers can be read only if the shell has had it in its hands.
  const post = (path: string) =>
    desktop.page.evaluate(
      (to) =>
        fetch(to, { method: "POST" }).then(
          () => "read",
          () => "blocked",
        ),
      url + path,
    );
  expect(await post(`/bare?a${LARGE_BODY_MARK}`)).toBe("read");
  await post(`/own?a${LARGE_BODY_MARK}`);
  expect([await post(`/bare?a${LARGE_BODY_MARK}`), await post("/bare?a")]).toEqual(["blocked", "read"]);
});

test("the main process reaches the local server under the address that pages know", async () => {
  const { data } = await desktop.page.evaluate(() => {
    const { utils, defaultServerUrl } = window.orvApp;
    return utils.corsFetch({ url: `${defaultServerUrl}/api/?c=help` });
  });
  expect(data).toContain("About Orvella");
});

test("pages may read the clipboard without a prompt", async () => {
  const permission = { name: "clipboard-read" as PermissionName };
  const state = await desktop.page.evaluate(
    async (name) => (await navigator.permissions.query(name)).state,
    permission,
  );
  expect(state).toBe("granted");
});

test("the proxy settings take effect at once, with their login", async () => {
  const url = await serve((request, response) =>
    response.end(`${request.url} ${request.headers["proxy-authorization"]}`),
  );
  const fetchOutside = (enabled: string) =>
    desktop.page.evaluate(
      async ([server, enabled]) => {
        const { settings, windowManager } = window.orvApp;
        for (const [key, value] of Object.entries({ server, enabled, user: "ann", password: "open sesame" })) {
          settings.set(`proxy.${key}`, value);
        }
        windowManager.executeCommand("applyProxySettings");
        await windowManager.isMaximized();
        return fetch("http://notes.invalid/a").then(
          (response) => response.text(),
          () => "unreachable",
        );
      },
      [url, enabled],
    );
  await expect.poll(() => fetchOutside("1")).toBe(`http://notes.invalid/a Basic ${btoa("ann:open sesame")}`);
  await expect.poll(() => fetchOutside("")).toBe("unreachable");
  expect(await readFile(join(desktop.userDataDir, "settings.json"), "utf8")).not.toContain("sesame");
  expect((await stat(join(desktop.userDataDir, "secret.json"))).mode & 0o077).toBe(0);
});

test("the menu is drawn in the page, speaks the chosen language and answers to its keys", async () => {
  const { page } = desktop;
  const events = await recordEvents(page);
  await page.keyboard.press("Control+Alt+2");
  await expect.poll(events).toEqual([["menuItemClicked", "menu.viewEditorAndNotes"]]);
  // Chromium keeps the blank page's window for a frame that has the focus before its own page is there.
  for (const { early, key, item } of [
    { early: false, key: "Control+,", item: "menu.preferences" },
    { early: true, key: "Control+Alt+1", item: "menu.viewEditorOnly" },
  ]) {
    const frame = await page.evaluateHandle((early) => {
      const element = Object.assign(document.createElement("iframe"), { src: "/packages/reveal.js/dist/reveal.css" });
      return new Promise<HTMLIFrameElement>((resolve) => {
        element.addEventListener("load", () => resolve(element));
        document.body.append(element);
        if (early) element.contentWindow?.focus();
      });
    }, early);
    await frame.evaluate((element) => element.contentWindow?.focus());
    await page.keyboard.press(key);
    await expect.poll(events).toContainEqual(["menuItemClicked", item]);
    await frame.evaluate((element) => element.remove());
  }

  await page.evaluate(() => window.orvApp.settings.setLanguage("zh-TW"));
  await page.keyboard.press("F10");
  const menu = page.getByRole("menu").first();
  // The build rewrites its colours.
  expect(await menu.evaluate((list) => getComputedStyle(list).backgroundColor)).toBe("rgb(255, 255, 255)");
  await page.getByRole("menuitem", { name: "查看" }).click();
  await page.getByRole("menuitem", { name: "顯示全部" }).click();
  await expect.poll(events).toContainEqual(["menuItemClicked", "menu.viewAll"]);
  await page.evaluate(() => window.orvApp.settings.setLanguage("en"));
});

test("a link in a PDF opens outside, and its script shows no message", async () => {
  const { page } = desktop;
  const dialogs: string[] = [];
  // Or Playwright would answer in the shell's place.
  page.on("dialog", (dialog) => dialogs.push(dialog.type()));
  const url = "http://notes.invalid/from-a-pdf";
  const pdf = `%PDF-1.7
    1 0 obj<</Type/Catalog/Pages 2 0 R/OpenAction<</S/JavaScript/JS(app.alert\\("Locked"\\))>>>>endobj
    2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
    3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 600]/Annots[4 0 R 5 0 R]>>endobj
    4 0 obj<</Type/Annot/Subtype/Link/Rect[0 0 300 600]/A<</S/URI/URI(${url})>>>>endobj
    5 0 obj<</Type/Annot/Subtype/Link/Rect[300 0 600 600]/A<</S/URI/URI(${url}/beside)>>>>endobj
    trailer<</Root 1 0 R>>`;
  const frame = await page.evaluateHandle((content) => {
    const element = document.body.appendChild(document.createElement("iframe"));
    element.style.cssText = "position: fixed; inset: 0; z-index: 9999; width: 100%; height: 100%";
    element.src = URL.createObjectURL(new Blob([content], { type: "application/pdf" }));
    return element;
  }, pdf);
  const click = async () => {
    await page.mouse.click(500, 400);
    return desktop.openedOutside();
  };
  await expect.poll(click, { interval: 500 }).toContain(url);
  await page.mouse.click(1000, 400, { button: "middle" });
  await expect.poll(() => desktop.openedOutside()).toContain(`${url}/beside`);
  await frame.evaluate((element) => element.remove());
  expect([dialogs.includes("alert"), (await windowOf(page)).bounds.windowState]).toEqual([false, "normal"]);
});

test("a sign-in window has no bridge, hands its result to the page and closes", async () => {
  const url = await serve((_request, response) => {
    const script = `postMessage({ userId: "ann", accessToken: "t", sawBridge: "orvApp" in window }, "*")`;
    response.writeHead(200, { "content-type": "text/html" }).end(`<script>${script}</script>`);
  });
  const result = await desktop.page.evaluate(
    (url) =>
      new Promise((onSignedIn) => {
        Object.assign(window, { onSignedIn });
        window.orvApp.windowManager.gotoThirdpartyAuth(url, { successCallback: "onSignedIn" });
      }),
    url,
  );
  expect(result).toEqual({ userId: "ann", accessToken: "t", sawBridge: false });
  await expect.poll(() => desktop.context.pages().length).toBe(1);
});

test("a sign-in window closes by its frame's button also when its page objects", async () => {
  const url = await serve((_request, response) => {
    const script = `addEventListener("beforeunload", (event) => event.preventDefault())`;
    response.writeHead(200, { "content-type": "text/html" }).end(`<script>${script}</script>`);
  });
  const opened = desktop.context.waitForEvent("page");
  await desktop.page.evaluate((to) => window.orvApp.windowManager.gotoThirdpartyAuth(to, {}), url);
  const page = await opened;
  await page.waitForURL(`${url}/`);
  // Chromium asks only a page that has been used.
  await page.mouse.click(0, 0);
  page.on("dialog", () => {}); // Playwright would answer in the shell's place.
  const closed = page.waitForEvent("close");
  await page.close({ runBeforeUnload: true });
  await closed;
});

test("no browser window opens on the application's profile, whatever asks for it", async () => {
  for (const url of ["chrome://settings/clearBrowserData", pathToFileURL(desktop.userDataDir).href]) {
    const page = await desktop.context.newPage();
    const closed = page.waitForEvent("close");
    page.goto(url).catch(() => {
      // It may be closed before it has loaded.
    });
    await closed;
  }
});

test("a foreign page that takes the place of ours gives it back", async () => {
  const url = await serve((_request, response) => response.end("Your session has ended. Password?"));
  const { page } = desktop;
  const shown: string[] = [];
  page.on("framenavigated", (frame) => frame === page.mainFrame() && shown.push(frame.url()));
  await page.evaluate((to) => void setTimeout(() => (location.href = to)), `${url}/instead`);
  await expect.poll(() => shown).toEqual([`${url}/instead`, "http://orvella.localhost/index.html"]);
});

test("a note window is a page of ours, but not the main window, which shows the preferences", async () => {
  const opened = desktop.context.waitForEvent("page");
  await desktop.page.evaluate(() => window.orvApp.windowManager.openInNewWindow("/My Notes/", "kb", "doc"));
  const page = await opened;
  await page.waitForURL("**/index.html?page=note&category=%2FMy%20Notes%2F&docGuid=doc&kbGuid=kb&activeNoteGuid=doc");
  expect(await page.evaluate(() => [window.orvApp.isMainWindow, "localhostPort" in window.orvApp])).toEqual([
    false,
    false,
  ]);

  const state = async () => (await windowOf(desktop.page)).bounds.windowState;
  const events = await recordEvents(desktop.page);
  await desktop.page.evaluate(() => window.orvApp.windowManager.minimizeWindow());
  await expect.poll(state).toBe("minimized");
  await page.keyboard.press("Control+,");
  await expect.poll(events).toContainEqual(["menuItemClicked", "menu.preferences"]);
  await expect.poll(state).toBe("normal");

  // As by a key of the browser's, which must not close the window. Chromium asks only a page that has been used.
  await page.mouse.click(0, 0);
  page.on("dialog", () => {}); // Playwright would answer in the shell's place.
  await expect(page.reload({ timeout: 1000 })).rejects.toThrow("Timeout");

  const closed = page.waitForEvent("close");
  await page.evaluate(() => void setTimeout(() => window.orvApp.windowManager.closeWindow()));
  await closed;
});

test("closing hides the main window, also while its page loads, and a second start brings it back", async () => {
  const { page } = desktop;
  const state = async () => (await windowOf(page)).bounds.windowState;
  await page.evaluate(() => window.orvApp.windowManager.closeWindow());
  await expect.poll(state).toBe("minimized");
  await reloadPage(page);
  // Answered only after the shell has dealt with the load.
  await page.evaluate(() => window.orvApp.windowManager.isMaximized());
  expect(await state()).toBe("minimized");

  const events = await recordEvents(page);
  await once(desktop.spawnProgram(), "exit");
  await expect.poll(state).toBe("normal");
  await expect.poll(events).toEqual([["shouldCheckAppLock"]]);
});

test("the close button of the system's frame hides the main window, too", async () => {
  const { page } = desktop;
  // Chromium asks only a page that has been used.
  await page.mouse.click(0, 0);
  await page.close({ runBeforeUnload: true });
  await expect.poll(async () => (await windowOf(page)).bounds.windowState).toBe("minimized");
});

test("a second start opens the main window anew when only a note window is left", async () => {
  const noteWindow = desktop.context.waitForEvent("page");
  await desktop.page.evaluate(() => window.orvApp.windowManager.openInNewWindow("/My Notes/", "kb", "doc"));
  await (await noteWindow).waitForURL("**/index.html?page=note*");
  // As the close button of the system's frame does.
  await desktop.page.close();

  const mainWindow = desktop.context.waitForEvent("page");
  await once(desktop.spawnProgram(), "exit");
  desktop.page = await mainWindow;
  await desktop.page.waitForURL("**/index.html");
  expect(await desktop.page.evaluate(() => window.orvApp.isMainWindow)).toBe(true);
});

test("place, settings and the credential key survive a restart", async () => {
  const read = () =>
    desktop.page.evaluate(async () => ({
      theme: window.orvApp.settings.get("theme"),
      password: window.orvApp.settings.get("proxy.password"),
      key: [...((await window.orvApp.crypto.getCredentialKey()) as Uint8Array)],
    }));
  const { session, windowId } = await windowOf(desktop.page);
  const bounds = { left: 40, top: 60, width: 900, height: 700 };
  await session.send("Browser.setWindowBounds", { windowId, bounds });
  await desktop.page.evaluate(() => {
    window.orvApp.settings.set("theme", "green");
    window.orvApp.settings.set("proxy.password", "kept");
  });
  const { key } = await read();

  await desktop.restart();
  expect(await read()).toEqual({ theme: "green", password: "kept", key });
  expect((await windowOf(desktop.page)).bounds).toMatchObject(bounds);
});
