import { once } from "node:events";
import { mkdtempSync, readdirSync, rmSync, symlinkSync } from "node:fs";
import { createServer } from "node:net";
import { hostname, tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { removeForeignLock } from "./profileLock.ts";

test.runIf(process.platform === "linux").each([
  { name: "of this computer is left to Chromium", owner: `${hostname()}-77`, isOpen: false, isLeft: true },
  { name: "of its old name goes", owner: "old-name-77", isOpen: false, isLeft: false },
  { name: "of its old name stays while Chromium runs", owner: "old-name-77", isOpen: true, isLeft: true },
])("a lock $name", async ({ owner, isOpen, isLeft }) => {
  const profileDir = mkdtempSync(join(tmpdir(), "profile-"));
  onTestFinished(() => rmSync(profileDir, { recursive: true }));
  symlinkSync(owner, join(profileDir, "SingletonLock"));
  if (isOpen) {
    const chromium = createServer().listen(join(profileDir, "SingletonSocket"));
    onTestFinished(() => void chromium.close());
    await once(chromium, "listening");
  }
  await removeForeignLock(profileDir);
  expect(readdirSync(profileDir).includes("SingletonLock")).toBe(isLeft);
});
