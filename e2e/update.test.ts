import { createHash } from "node:crypto";
import { once } from "node:events";
import { readFile, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test, vi } from "vitest";
import { expectSoon } from "./testing/expectSoon.ts";
import { launchDesktop } from "./testing/launchDesktop.ts";
import { opened } from "./testing/opened.ts";

const INSTALLER = `#!/usr/bin/env node
require("node:fs").writeFileSync(process.env.ORVELLA_USER_DATA + "/installed", process.argv[2]);`;

test("a release from the feed is announced, and its installer runs when the user asks for the restart", async (context) => {
  const sha512 = createHash("sha512").update(INSTALLER).digest("base64");
  const release = {
    version: "9.0.0",
    installers: { [`${process.platform}-${process.arch}`]: { url: "setup.cjs", sha512 } },
  };
  const feed = createServer(({ url }, response) =>
    response.end(url === "/latest.json" ? JSON.stringify(release) : INSTALLER),
  );
  await once(feed.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void feed.close());
  vi.stubEnv("ORV_UPDATE_URL", `http://127.0.0.1:${(feed.address() as AddressInfo).port}`);
  onTestFinished(() => void vi.unstubAllEnvs());

  const desktop = await opened(context, launchDesktop());
  await desktop.page.getByText("Orvella version 9.0.0 has been downloaded").waitFor();
  await desktop.page.getByRole("button", { name: "Relaunch Orvella Now" }).dispatchEvent("click");
  await expectSoon(() => readFile(join(desktop.userDataDir, "installed"), "utf8"), "--relaunch");
});

/** Chromium's number for the registration of the page's sync worker. */
async function workerRegistration(page: Page): Promise<string> {
  await page.evaluate(() => navigator.serviceWorker.ready);
  const session = await page.context().newCDPSession(page);
  return new Promise((resolve, reject) => {
    session.on("ServiceWorker.workerRegistrationUpdated", ({ registrations }) => {
      const registration = registrations.find(({ isDeleted }) => !isDeleted);
      if (registration) resolve(registration.registrationId);
    });
    session.send("ServiceWorker.enable").catch(reject);
  });
}

test("the sync worker of another build is gone before the page loads, and the same build's stays", async (context) => {
  const desktop = await opened(context, launchDesktop());
  const first = await workerRegistration(desktop.page);
  await desktop.restart();
  expect(await workerRegistration(desktop.page)).toBe(first);
  await writeFile(join(desktop.userDataDir, "syncWorker"), "another build");
  await desktop.restart();
  expect(await workerRegistration(desktop.page)).not.toBe(first);
});
