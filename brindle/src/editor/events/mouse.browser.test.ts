import { expect, onTestFinished, test, vi } from "vitest";
import { openEditor } from "../../../testing/openEditor.ts";
import { clickOn } from "../../../testing/pointer.ts";

test.each([
  { way: "a right click", press: (line: Element) => clickOn(line, "right") },
  {
    way: "Ctrl+click",
    press: (line: Element) => line.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, ctrlKey: true })),
  },
])("in Safari $way opens the menu where nothing was selected", async ({ press }) => {
  const agent = vi.spyOn(navigator, "userAgent", "get").mockReturnValue("AppleWebKit/605.1.15 (KHTML, like Gecko)");
  onTestFinished(() => agent.mockRestore());
  const e = await openEditor(["a line"], { readonly: true });
  getSelection()?.removeAllRanges();
  await press(e.block(0));
  await expect.poll(() => e.editor.contextMenu.isVisible?.()).toBe(true);
});
