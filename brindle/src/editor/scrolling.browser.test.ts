import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { openEditor, type TestEditor } from "../../testing/openEditor.ts";

async function search(e: TestEditor, text: string): Promise<void> {
  e.editor.showFindDialog();
  await page.getByPlaceholder("Find text in document").fill(text);
  await expect.element(page.getByText(text, { exact: true })).toBeInViewport();
  await e.press("Escape");
}

test.each([
  { name: "in the first line on show", read: async (e: TestEditor) => e.block(40).scrollIntoView(), written: "!L40" },
  { name: "behind the match of a search", read: (e: TestEditor) => search(e, "L70"), written: "L70!" },
])("who has only read goes on $name", async ({ read, written }) => {
  const lines = Array.from({ length: 100 }, (_, index) => `L${index}`);
  const e = await openEditor(lines, { readonly: true });
  await read(e);
  e.editor.setReadOnly(false);
  e.editor.enterView();
  e.editor.focus();
  await e.type("!");
  expect(e.texts()).toContain(written);
});
