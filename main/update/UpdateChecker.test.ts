import { createHash } from "node:crypto";
import { once } from "node:events";
import { mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { Emitter } from "../../base/index.ts";
import { Translator } from "../menu/Translator.ts";
import type { WindowEvents } from "../shell/Shell.ts";
import { FileLog } from "../start/FileLog.ts";
import { askBeforeClosing } from "../windows/endPages.ts";
import { UpdateChecker } from "./UpdateChecker.ts";

const INSTALLER = "#!/bin/sh\n";
const HOUR_MS = 3_600_000;

/** A checker of version 0.1.100, and a feed on loopback whose answers the test can change. */
async function setUp(version: string, env: Record<string, string> = {}) {
  const feed = { version, body: INSTALLER, requests: [] as string[] };
  const sha512 = createHash("sha512").update(INSTALLER).digest("base64");
  const installers = { [`${process.platform}-${process.arch}`]: { url: "setup.sh", sha512 } };
  const server = createServer(({ url = "" }, response) => {
    feed.requests.push(url);
    response.end(url === "/x/latest.json" ? JSON.stringify({ version: feed.version, installers }) : feed.body);
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  const userDataDir = await mkdtemp(join(tmpdir(), "orvella-update-"));
  const variables = { ORV_UPDATE_URL: `http://127.0.0.1:${(server.address() as AddressInfo).port}/x`, ...env };
  for (const [name, value] of Object.entries(variables)) vi.stubEnv(name, value);
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(async () => {
    vi.useRealTimers().unstubAllEnvs();
    server.close();
    await rm(userDataDir, { recursive: true, force: true, maxRetries: 10 });
  });

  const shell = {
    userDataDir,
    showNotification: vi.fn(),
    runOnExit: vi.fn<(path: string, args: string[]) => void>(),
    quit: vi.fn(),
  };
  const window = { sendEvent: vi.fn() };
  const context = { shell, log: new FileLog(userDataDir), translator: new Translator() };
  const readLog = () => readFile(join(userDataDir, "logs", "main.log"), "utf8");
  return { feed, shell, window, readLog, checker: new UpdateChecker(context, () => window, "0.1.100") };
}

test("a newer release is downloaded once, announced, and installed at the exit", async () => {
  const { feed, shell, window, checker } = await setUp("0.2.0");
  checker.start();
  checker.start();
  await expect
    .poll(() => window.sendEvent)
    .toHaveBeenCalledWith("updateAvailable", [expect.stringContaining('"0.2.0"')]);
  expect(shell.showNotification.mock.calls).toEqual([
    [
      "A new update is ready to install",
      "Orvella version 0.2.0 has been downloaded and will be automatically installed on exit",
    ],
  ]);
  const [path = ""] = shell.runOnExit.mock.lastCall ?? [];
  expect(await readFile(path, "utf8")).toBe(INSTALLER);
  expect(vi.getTimerCount()).toBe(0);

  expect(await checker.checkUpdate()).toMatchObject({ version: "0.2.0" });
  expect(feed.requests).toEqual(["/x/latest.json", "/x/setup.sh", "/x/latest.json"]);
  checker.quitAndInstall();
  await expect.poll(() => shell.quit).toHaveBeenCalled();
  expect(shell.runOnExit).toHaveBeenLastCalledWith(path, ["--relaunch"]);

  // A page that asks the person calls it off.
  const events = new Emitter<WindowEvents>();
  const page = { events, evaluate: async () => "asks", focus: () => {}, destroy: () => {} };
  askBeforeClosing({ isQuitting: () => false }, page);
  onTestFinished(() => events.emit("closed"));
  checker.quitAndInstall();
  await expect.poll(() => shell.runOnExit.mock.lastCall).toEqual([path, ["--silent"]]);
  expect(shell.quit).toHaveBeenCalledOnce();
});

test("a download without the feed's digest is thrown away, and tried again an hour later", async () => {
  const { feed, shell, readLog, checker } = await setUp("0.2.0");
  feed.body = "something else";
  checker.start();
  await expect.poll(readLog).toContain("does not have the feed's digest");
  expect(await readdir(join(shell.userDataDir, "updates"))).toEqual([]);
  expect(() => checker.quitAndInstall()).toThrow("no update");
  expect(shell.runOnExit).not.toHaveBeenCalled();

  feed.body = INSTALLER;
  vi.advanceTimersByTime(HOUR_MS);
  await expect.poll(() => shell.runOnExit).toHaveBeenCalled();
});

test.each([
  { offered: "0.1.99", env: { ALLOW_DOWNGRADE: "" }, found: "0.1.100" },
  { offered: "0.1.99", env: { ALLOW_DOWNGRADE: "0" }, found: "0.1.99" },
  { offered: "0.1.1000", env: { ALLOW_DOWNGRADE: "" }, found: "0.1.1000" },
])("with $env, a feed that offers $offered leads to $found", async ({ offered, env, found }) => {
  const { shell, checker } = await setUp(offered, env);
  expect(await checker.checkUpdate()).toMatchObject({ version: found });
  await expect.poll(() => shell.runOnExit).toHaveBeenCalledTimes(found === offered ? 1 : 0);
});

test("a feed that others could alter on its way is refused", async () => {
  const { checker } = await setUp("0.2.0", { ORV_UPDATE_URL: "http://updates.example/x/" });
  await expect(checker.checkUpdate()).rejects.toThrow("https");
});
