import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { findChromium, isSnap } from "./findChromium.mjs";

test("a snap is taken only when there is no other Chromium", () => {
  const folder = mkdtempSync(join(tmpdir(), "programs-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv("ORVELLA_CHROMIUM", undefined);
  vi.stubEnv("PATH", folder);

  const snap = join(folder, "chromium-browser");
  writeFileSync(snap, '#!/bin/sh\nexec /snap/bin/chromium "$@"\n');
  expect([findChromium(), isSnap(snap)]).toEqual([snap, true]);
  const other = join(folder, "google-chrome");
  writeFileSync(other, '#!/bin/sh\nexec /opt/google/chrome/chrome "$@"\n');
  expect([findChromium(), isSnap(other)]).toEqual([other, false]);
  // What can't be read is none.
  expect(isSnap(folder)).toBe(false);
});
