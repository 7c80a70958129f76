import { afterEach, expect, test, vi } from "vitest";
import { shortcutToDisplayText } from "./shortcutToDisplayText.ts";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["Linux", "CtrlOrCmd+Shift+V", "Ctrl+Shift+V"],
  ["MacIntel", "CtrlOrCmd+Shift+V", "⇧⌘V"],
  ["MacIntel", "CtrlOrCmd+Alt+Enter", "⌥⌘Enter"],
  ["MacIntel", "Shift+Ctrl+A", "⌃⇧A"],
  ["MacIntel", "CtrlOrCmd++", "⌘+"],
])("on %s, %s shows as %s", (platform, shortcut, shown) => {
  vi.stubGlobal("navigator", { platform });
  expect(shortcutToDisplayText(shortcut)).toBe(shown);
});
