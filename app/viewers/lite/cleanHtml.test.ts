import { expect, test } from "vitest";
import { processHtmlForMarkdown } from "./cleanHtml.ts";

test.each([
  ["<TITLE>a</TITLE><title>b</title>", "<title>b</title>"],
  ["a<br /></p>b<br /></h6>c<br></p>d<br /></li>", "a</p>b</h6>c<br></p>d<br /></li>"],
  ["orv-editor-doc::e30::orv-editor-doc", "e30"],
])("%s is cleaned to %s", (html, cleaned) => {
  expect(processHtmlForMarkdown(html)).toBe(cleaned);
});
