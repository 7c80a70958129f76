import { beforeEach, expect, test, vi } from "vitest";
import { openEditor } from "../../../testing/openEditor.ts";

beforeEach(() => {
  const agent = vi.spyOn(navigator, "userAgent", "get").mockReturnValue("Version/26.0 Safari/605.1.15");
  return () => agent.mockRestore();
});

test("a key right behind a composed syllable counts, and one that the input method has used doesn't", async () => {
  const e = await openEditor(["‸"]);
  await e.compose(["하", "한"], "한");
  await e.type(" x");
  const used = new KeyboardEvent("keydown", { key: "Enter", keyCode: 229, bubbles: true, cancelable: true });
  e.editor.rootContainer().dispatchEvent(used);
  expect(e.lines()).toEqual(["한 x‸"]);
});
