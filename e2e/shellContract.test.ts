// Both shells have the same duties: the one over Chromium, and the one over Electron on a stand-in for its program.
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { PAGE_HOST, PAGE_ORIGIN } from "../main/bridge/addresses.ts";
import { Translator } from "../main/menu/Translator.ts";
import { ChromiumShell } from "../main/shell/chromium/ChromiumShell.ts";
import { ElectronShell } from "../main/shell/electron/ElectronShell.ts";
import type { Shell } from "../main/shell/Shell.ts";
import { askBeforeClosing, quitWhenSaved } from "../main/windows/endPages.ts";
import { findChromium } from "../scripts/findChromium.mjs";
import { distDir } from "../scripts/folders.mjs";

vi.mock("electron", () => import("../main/testing/electronStandIn.ts"));

const chromium = findChromium() ?? "chromium";
const pageScript = join(distDir, "main", "chromiumPage.js");
const shells = [
  { name: "Chromium", create: (): Shell => new ChromiumShell(chromium, pageScript) },
  { name: "Electron", create: (): Shell => new ElectronShell() },
];

/** The end of a shell's program ends the process, or this does a little later. */
const exit = vi.spyOn(process, "exit").mockImplementation(() => undefined as never);

async function launch<Created extends Shell>(create: () => Created, hostPorts: Record<string, number> = {}) {
  const userData = mkdtempSync(join(tmpdir(), "shell-"));
  vi.stubEnv("ORVELLA_USER_DATA", userData);
  vi.stubEnv("ORVELLA_CHROMIUM_ARGS", "--headless --screen-info={1920x1200}");
  exit.mockClear();
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(userData, { recursive: true, maxRetries: 5 });
  });
  const shell = create();
  await shell.launch({
    hostPorts,
    rewriteHeaders: () => undefined,
    pageCookie: "ours=1",
    proxyCredentials: () => undefined,
  });
  const log: string[] = [];
  const open = async (name: string) => {
    const bounds = { x: 0, y: 0, width: 800, height: 600 };
    const window = await shell.createWindow({ bounds, frame: "own", bridge: { switches: [] } });
    window.events.on("closed", () => log.push(`${name} closed`));
    const evaluate = window.evaluate.bind(window);
    vi.spyOn(window, "evaluate").mockImplementation((script) => {
      log.push(`${name} ${/mayEnd|end|pagehide/.exec(script)?.[0]}`);
      return evaluate(script);
    });
    return window;
  };
  return { shell, open, log };
}

test.each(shells)("$name lets listeners and pages have their say before a window closes", async ({ create }) => {
  const { shell, open, log } = await launch(create);
  const [first, second, third] = [await open("first"), await open("second"), await open("third")];
  const object = vi.fn((cancel: () => void) => cancel());
  first.events.on("closeRequested", object);
  first.close();
  expect([object.mock.calls.length, log]).toEqual([1, []]);
  first.destroy();
  await expect.poll(() => log).toEqual(["first closed"]);
  expect(object).toHaveBeenCalledTimes(1);

  for (const window of [second, third]) askBeforeClosing(shell, window);
  second.close();
  await expect.poll(() => log.slice(1)).toEqual(["second mayEnd", "second end", "second pagehide", "second closed"]);
  shell.events.on("allWindowsClosed", () => shell.quit());
  await quitWhenSaved({ shell, translator: new Translator() });
  await expect.poll(() => log.slice(5)).toEqual(["third mayEnd", "third end", "third pagehide", "third closed"]);
  expect(shell.isQuitting()).toBe(true);
  await expect.poll(() => exit.mock.calls.length).toBe(1);
});

test.runIf(process.platform === "linux")(
  "a Mac's links go on to the person's own browser, never back to it",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "browser-"));
    const program = join(folder, "browser");
    const ours = `case "$*" in *--user-data-dir=*) exec ${chromium} "$@";; esac`;
    writeFileSync(program, `#!/bin/sh\n${ours}\necho "$*" >>${folder}/opened\n`, { mode: 0o755 });
    const { platform } = process;
    Object.defineProperty(process, "platform", { value: "darwin" });
    const visit = vi.fn((_request: IncomingMessage, response: ServerResponse) => void response.end());
    const site = createServer(visit).listen(0, "127.0.0.1");
    await once(site, "listening");
    onTestFinished(() => {
      Object.defineProperty(process, "platform", { value: platform });
      site.close();
      rmSync(folder, { recursive: true });
    });
    const { shell, open } = await launch(() => new ChromiumShell(program, pageScript));
    const window = await open("window");

    const openRequested = vi.fn();
    window.events.on("openRequested", openRequested);
    const url = `http://127.0.0.1:${(site.address() as AddressInfo).port}/from-mail`;
    const openAsMac = (asked: string) => shell["chromium"].pipe.browser.post("Target.createTarget", { url: asked });
    openAsMac(url);
    await expect.poll(() => readFileSync(join(folder, "opened"), "utf8")).toBe(`${url}\n`);
    expect(openRequested).not.toHaveBeenCalled();

    const activate = vi.fn();
    shell.events.on("activate", activate);
    // A click on the icon in the Dock.
    openAsMac("chrome://newtab/");
    await expect.poll(() => activate.mock.calls.length).toBe(1);
    // A link to sign in with opens only once.
    expect(visit).not.toHaveBeenCalled();

    shell.quit();
    await expect.poll(() => exit.mock.calls.length).toBe(1);
  },
);

test("Chromium has written the text that a page leaves behind before it closes the page's window", async () => {
  const site = createServer((_request, response) => {
    response.setHeader("Content-Type", "text/html").end("<title>Note</title>");
  }).listen(0, "127.0.0.1");
  await once(site, "listening");
  onTestFinished(() => void site.close());
  const createShell = () => new ChromiumShell(chromium, pageScript);
  const { shell, open } = await launch(createShell, { [PAGE_HOST]: (site.address() as AddressInfo).port });
  const window = await open("window");
  await window.load(`${PAGE_ORIGIN}/`);
  await window.evaluate(`window.pageEnding = { mayEnd: async () => "yes", end: async () => {} };
    addEventListener("pagehide", () => localStorage.setItem("left", "last words"));`);
  askBeforeClosing(shell, window);

  // Chromium ends the process that writes it without waiting for that, so it may not be written later.
  const folder = join(shell.userDataDir, "chromium", "Default", "Local Storage", "leveldb");
  const destroy = window.destroy.bind(window);
  let written = "";
  vi.spyOn(window, "destroy").mockImplementation(() => {
    written = readdirSync(folder, "utf8")
      .map((name) => readFileSync(join(folder, name), "latin1"))
      .join("");
    destroy();
  });
  // Only this shell's: those of the tests before may still come.
  const ownExit = vi.spyOn(shell, "exit");
  shell.quit();
  await expect.poll(() => ownExit.mock.calls.length).toBe(1);
  expect(written).toContain("last words");
});
