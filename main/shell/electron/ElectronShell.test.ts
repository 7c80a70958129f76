import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import * as electron from "../../testing/electronStandIn.ts";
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
  const ask = (url = "https://a.example/") =>
    electron.app.emit(
      "login",
      { preventDefault() {} },
      {},
      { url },
      { isProxy: true, host: "proxy", port: 1 },
      (name?: string) => given.push(name),
    );
  ask();
  ask("https://b.example/");
  ask();
  await shell.setProxy("proxy:1");
  ask();
  expect(given).toEqual(["ann", "ann", undefined, "ann"]);
});
