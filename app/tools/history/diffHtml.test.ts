import { expect, test } from "vitest";
import { diffHtml } from "./diffHtml.ts";

test.each([
  ["<p>one two</p>", "<p>one three</p>", "<p>one <del>two</del><ins>three</ins></p>"],
  ["<p>笔记本</p>", "<p>笔记</p>", "<p>笔记<del>本</del></p>"],
  ["a", 'a<b title="x>y">b</b>', 'a<b title="x>y"><ins>b</ins></b>'],
  ["a<div>b</div>", "a", "a<del>b<br></del>"],
  ['<img src="a">&lt;', '<img src="b">&lt;', '<del><img src="a"></del><ins><img src="b"></ins>&lt;'],
  ["<style>a{}</style>x", "<style>b{}</style>x", "<style>b{}</style>x"],
])("%s to %s", (older, newer, marked) => {
  expect(diffHtml(older, newer).replaceAll(/ style="[^"]*"/g, "")).toBe(marked);
});
