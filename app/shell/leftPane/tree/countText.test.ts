import { expect, test } from "vitest";
import { countText } from "./countText.ts";

test.each([
  { children: [{ noteCount: 5 }, { noteCount: 2 }], showSubfolderNotes: false, text: "(3/10)" },
  { children: [{ noteCount: 7 }], showSubfolderNotes: true, text: "(10)" },
  { children: [], showSubfolderNotes: false, text: "(10)" },
])("$text with sub-folder notes $showSubfolderNotes", ({ children, showSubfolderNotes, text }) => {
  expect(countText({ noteCount: 10, children }, showSubfolderNotes)).toBe(text);
});
