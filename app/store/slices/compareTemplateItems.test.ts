import { expect, test } from "vitest";
import { compareTemplateItems } from "./compareTemplateItems.ts";

test("starred templates come first by version, then used ones by their last use, then the others by version", () => {
  const ordered = [
    { isStarred: true, version: 3 },
    { isStarred: true, version: 2, lastUsedDate: 900 },
    { isStarred: false, version: 1, lastUsedDate: 500 },
    { isStarred: false, version: 8, lastUsedDate: 100 },
    { isStarred: false, version: 9 },
    { isStarred: false, version: 4 },
  ].map((item) => ({ docId: "", name: "", token: "", thumbnailUrl: "", ...item }));
  expect(ordered.toReversed().sort(compareTemplateItems)).toEqual(ordered);
});
