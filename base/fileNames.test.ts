import { expect, test } from "vitest";
import * as names from "./fileNames.ts";

test.each([
  ["extractFileName", "C:\\notes\\plan.md", "plan.md"],
  ["extractFileName", "/a/b/", "b"],
  ["extractFileTitle", "/a/plan.v2.md", "plan.v2"],
  ["extractFileExtWithDot", "http://h.lan/image.png?size=2.5", ".png"],
  ["extractFileExtWithDot", "/a.b/plain", ""],
  ["extractFilePathWithSlash", "C:\\a\\b.txt", "C:\\a\\"],
  ["extractFilePathWithSlash", "b.txt", ""],
  ["convertToValidFilename", "a:b?", "a b "],
  ["getFileNameFromUrl", "http://h/photo.jpg#x?y", "photo.jpg"],
] as const)("%s of %s", (name, input, expected) => {
  expect(names[name](input)).toBe(expected);
});

test.each([
  ["/a/b/", "../c/./d", "/a/c/d"],
  ["a", "../../b", "../b"],
  ["C:\\a", "b", "C:/a/b"],
])("pathJoin of %s and %s", (first, second, expected) => {
  expect(names.pathJoin(first, second)).toBe(expected);
});
