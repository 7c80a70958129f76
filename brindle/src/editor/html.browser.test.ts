import { expect, test } from "vitest";
import { openEditor } from "../../testing/openEditor.ts";
import { convertHtmlClass, isOneImageOnlyHtml } from "./html.ts";

test.each([
  ["style-underline style-strikethrough", "top: 0;text-decoration: underline line-through"],
  ["style-sub style-super", "top: 0;vertical-align: super; font-size: 70%; text-decoration: none !important"],
  ["style-color-0 style-bg-color-1 style-color-2", "top: 0;color: red;background-color: blue"],
])("the classes %s become inline styles", async (classes, style) => {
  const { editor } = await openEditor([""], { colors: ["red", "blue"] });
  expect(convertHtmlClass(editor, `<i class="${classes}" style="top: 0"></i>`)).toContain(`style="${style}"`);
});

test("an item without a marker is no list item", async () => {
  const { editor } = await openEditor([""]);
  const html = convertHtmlClass(editor, '<ol class="editor-list-text-only list-ul"><li class="x">a</li></ol>');
  expect(html).toBe('<div class="editor-list-text-only list-ul"><div class="x">a</div></div>');
});

test("a lone picture is told from other markup", () => {
  expect(["<meta><p><img></p>\n", "<img><img>", "<img>a"].map(isOneImageOnlyHtml)).toEqual([true, false, false]);
});
