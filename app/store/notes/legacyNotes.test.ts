import { expect, test } from "vitest";
import { parseIncludeResourcesForHtml, parseOrvLink } from "./legacyNotes.ts";

test("resources are found inside tags only, once each and one per tag", () => {
  const html = `"index_files/text.png" <img src=' INDEX_FILES/a b.png ' alt="index_files/second.png">
    <link href="index_files/c.css"><img src="index_files/a b.png">`;
  expect(parseIncludeResourcesForHtml(html)).toEqual(["a b.png", "c.css"]);
});

test.each([
  ["orv://open_attachment?guid=a1&kbguid=k", { isDoc: false, isAttachment: true, guid: "a1" }],
  ["Orvella:OPEN_DOCUMENT?kbguid=k&guid=d1", { isDoc: true, isAttachment: false, guid: "d1" }],
  ["https://example.com/", { isDoc: false, isAttachment: false, guid: "" }],
])("the link %s", (link, parsed) => {
  expect(parseOrvLink(link)).toEqual(parsed);
});
