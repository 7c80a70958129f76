import { expect, test } from "vitest";
import { splitHighlights } from "./splitHighlights.ts";

test.each([
  ["a <em>b</em> c", "a [b] c"],
  ["<em>a</em><em></em><em>b\nc</em>", "[a][b\nc]"],
  ["a <em>b", "a <em>b"],
  ["<img src=x> <em><b>a</b></em>", "<img src=x> [<b>a</b>]"],
])("%j", (marked, pieces) => {
  expect(
    splitHighlights(marked)
      .map(({ text, hit }) => (hit ? `[${text}]` : text))
      .join(""),
  ).toBe(pieces);
});
