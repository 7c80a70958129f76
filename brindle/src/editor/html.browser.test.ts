import { expect, test } from "vitest";
import { convertHtmlClass, isOneImageOnlyHtml } from "./html.ts";

test.each([
  ["style-underline style-strikethrough", "top: 0;text-decoration: underline line-through"],
  ["style-sub style-super", "top: 0;vertical-align: super; font-size: 70%; text-decoration: none !important"],
  ["style-color-0 style-bg-color-1 style-color-7", "top: 0;color: #d83931;background-color: #ffdcb0"],
])("the classes %s become inline styles", (classes, style) => {
  expect(convertHtmlClass(`<i class="${classes}" style="top: 0"></i>`)).toContain(`style="${style}"`);
});

test("an item without a marker is no list item", () => {
  const html = convertHtmlClass('<ol class="editor-list-text-only list-ul"><li class="x">a</li></ol>');
  expect(html).toBe('<div class="editor-list-text-only list-ul"><div class="x">a</div></div>');
});

test("a lone picture is told from other markup", () => {
  const pictures = ["<meta><p><img></p>\n", "<style>p {}</style><img>"];
  expect([...pictures, "<img><img>", "<img>a"].map(isOneImageOnlyHtml)).toEqual([true, true, false, false]);
});
