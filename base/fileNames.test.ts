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
  ["convertToValidFilename", "a:b?\n", "a b  "],
  ["convertToValidFilename", "Aux", "Aux_"],
  ["convertToValidFilename", "?", "_"],
  ["convertToValidFilename", ".config", "_.config"],
  ["convertToValidFilename", "Auxiliary", "Auxiliary"],
  ["convertToValidFilename", "a" + "会".repeat(100), "a" + "会".repeat(66)],
  ["cutFileName", `${"会".repeat(100)}.pdf`, `${"会".repeat(65)}.pdf`],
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

test("a click opens documents, and nothing that a system might run", () => {
  const opened = [
    "Plan 2.0.PDF",
    "a.docx",
    "photo.jpeg",
    "song.flac",
    "film.mkv",
    "all.tar.gz",
    "notes.txt",
    "main.cpp",
  ];
  const others =
    "js jse wsf vbs jar desktop command reg exe bat ps1 lnk url scf hta msi app sh py html svg xlsm iso chm docx. exe.";
  expect(opened.filter((name) => !names.isDocumentFile(name))).toEqual([]);
  expect(others.split(" ").filter((ending) => names.isDocumentFile(`a.pdf.${ending}`))).toEqual([]);
  expect(["pdf", "a.pdf ", "a.pdf:b.exe", "invoice\u202efdp.exe"].filter(names.isDocumentFile)).toEqual([]);
});
