import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import * as electron from "../../testing/electronStandIn.ts";
import { Translator } from "../../menu/Translator.ts";
import { askBeforeClosing, quitWhenSaved } from "../../windows/endPages.ts";
import { ElectronShell } from "./ElectronShell.ts";

vi.mock("electron", () => import("../../testing/electronStandIn.ts"));

const LOGIN = { user: "ann", password: "secret" };

async function launch() {
  const userData = mkdtempSync(join(tmpdir(), "electron-"));
  vi.stubEnv("ORVELLA_USER_DATA", userData);
  onTestFinished(() => {
    rmSync(userData, { recursive: true });
    vi.unstubAllEnvs();
    electron.app.removeAllListeners();
  });
  const shell = new ElectronShell();
  await shell.launch({
    hostPorts: {},
    rewriteHeaders: () => undefined,
    pageCookie: "ours=1",
    proxyCredentials: () => LOGIN,
  });
  const bounds = { x: 0, y: 0, width: 800, height: 600 };
  const open = async (bridge: { switches: string[] } | { loginOrigin: string } = { switches: [] }) => {
    const window = await shell.createWindow({ bounds, frame: "own", bridge });
    const native = electron.BrowserWindow.getAllWindows().at(-1) as electron.BrowserWindow;
    onTestFinished(() => native.destroy());
    return { window, native };
  };
  return { shell, open };
}

test("each way to end a window lets its page save first, and Quit ends them all", async () => {
  const { shell, open } = await launch();
  const scripts: string[] = [];
  electron.pages.evaluate = (script) => void scripts.push(/\.(\w+)\(\)/.exec(script)?.[1] ?? "");
  const [first, second] = [await open(), await open()];
  for (const { window } of [first, second]) askBeforeClosing(shell, window);

  first.native.close();
  expect(first.native.log).toEqual([]);
  await expect.poll(() => first.native.log).toEqual(["closed"]);
  expect(scripts).toEqual(["mayEnd", "end"]);

  // The refused close calls Electron's quitting off, so the end of the last window asks for it again.
  shell.events.on("allWindowsClosed", () => shell.quit());
  const quitted = vi.fn();
  electron.app.on("quit", quitted);
  await quitWhenSaved({ shell, translator: new Translator() });
  await expect.poll(() => quitted.mock.calls.length).toBe(1);
  expect([second.native.log, scripts.slice(2)]).toEqual([["closed"], ["mayEnd", "end"]]);
});

test("a crashed page is loaded again, and a window whose page can't be loaded still shows", async () => {
  const { native } = await (await launch()).open();
  native.webContents.emit("render-process-gone", {}, { reason: "clean-exit" });
  native.webContents.emit("did-fail-load", {}, -3, "", "", true);
  expect(native.log).toEqual([]);
  native.webContents.emit("render-process-gone", {}, { reason: "crashed" });
  native.webContents.emit("did-fail-load", {}, -102, "", "", true);
  expect(native.log).toEqual(["reload", "show"]);
});

test("a sign-in window has no menu of ours, and a file is replaced only after a question", async () => {
  const { shell, open } = await launch();
  const { native } = await open({ loginOrigin: "https://example.com" });
  const { window } = await open();
  shell.setApplicationMenu([]);
  expect(native.log).toEqual(["no menu", "no menu"]);
  await window.showSaveDialog("/", "Plan.pdf", []);
  expect(electron.dialog.saved?.properties).toEqual(["showOverwriteConfirmation"]);
});

test("a proxy that refuses the login doesn't get it again until the settings change", async () => {
  const { shell } = await launch();
  const given: unknown[] = [];
  const ask = () =>
    electron.app.emit(
      "login",
      { preventDefault() {} },
      {},
      {},
      { isProxy: true, host: "proxy", port: 1 },
      (name?: string) => given.push(name),
    );
  ask();
  ask();
  await shell.setProxy("proxy:1");
  ask();
  expect(given).toEqual(["ann", undefined, "ann"]);
});
