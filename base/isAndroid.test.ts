import { expect, test, vi } from "vitest";
import { isAndroid } from "./isAndroid.ts";

const DESKTOP = "Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/154.0.0.0 Safari/537.36";

test.each([
  { device: "a phone", userAgent: "Mozilla/5.0 (Linux; Android 10; K)", platform: "Linux aarch64", expected: true },
  { device: "a tablet that asks for desktop sites", platform: "Linux armv81", expected: true },
  { device: "a computer", platform: "Linux x86_64", expected: false },
  { device: "a small computer", platform: "Linux armv8l", expected: false },
])("$device", ({ userAgent = DESKTOP, platform, expected }) => {
  vi.stubGlobal("navigator", { userAgent, platform });
  expect(isAndroid()).toBe(expected);
  vi.unstubAllGlobals();
});
