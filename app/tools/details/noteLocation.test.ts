import { expect, test } from "vitest";
import { folderItems, tagChain, tagItems } from "./noteLocation.ts";

test("each level of a folder knows the levels above it", () => {
  expect(folderItems({ category: "/A/B/" })).toMatchObject([
    { name: "A", key: "/A/", path: ["/"] },
    { name: "B", key: "/A/B/", path: ["/", "/A/"] },
  ]);
});

test("a group's note is placed by the chain of its tag, and nowhere by an unknown one", () => {
  const tag = (name: string) => ({ tagGuid: name, name });
  const tags = tagItems([{ ...tag("a"), children: [tag("b"), { ...tag("c"), children: [tag("d")] }] }, tag("e")]);
  expect(tagChain(tags, "d").map(({ key, path }) => [...path, key].join(" "))).toEqual(["- a", "- a c", "- a c d"]);
  expect(tagChain(tags, "gone")).toEqual([]);
});
