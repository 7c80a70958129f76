import { execFile } from "node:child_process";
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { expect, onTestFinished, test, vi } from "vitest";
import { takeInstanceLock } from "../main/shell/chromium/takeInstanceLock.ts";

test("a start that finds an update leaves an open Orvella its files and shows its window", async () => {
  const root = mkdtempSync(join(tmpdir(), "start-"));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const onKnock = vi.fn();
  await takeInstanceLock(root, onKnock);
  // No build is there yet, as if all of it were out of date.
  const env = { ...process.env, ORVELLA_DIST: join(root, "dist"), ORVELLA_USER_DATA: root, DISPLAY: "" };
  const start = join(import.meta.dirname, "start.mjs");
  const { stdout } = await promisify(execFile)(process.execPath, [start], { env, timeout: 60_000 });
  expect(stdout).toMatch(/^Orvella is open\. .+\n$/);
  expect(onKnock).toHaveBeenCalled();
  expect(existsSync(env.ORVELLA_DIST)).toBe(false);
});
