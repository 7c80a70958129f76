import { expect, test } from "vitest";
import { findUsedResources } from "./findUsedResources.ts";

test.each([
  { html: "[report](index_files/q3.pdf)", name: "q3.pdf" },
  { html: '<p>100%ab</p><img src="index_files/my%20%E5%9B%BE.png">', name: "my 图.png" },
  { html: '<img src="index_files/50%25.png">', name: "50%.png" },
  { html: '<img src="index_files/R&amp;D.png">', name: "R&D.png" },
])("$name is kept, and one that the page does not name is not", ({ html, name }) => {
  expect(findUsedResources(html, [name, "unused.png"])).toEqual([name]);
});

test("all are kept beside a style sheet or a framed page, which may name them", () => {
  const names = ["sheet1.htm", "chart.png"];
  expect(findUsedResources('<iframe src="index_files/sheet1.htm"></iframe>', names)).toEqual(names);
});
