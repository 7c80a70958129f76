import { expect, test } from "vitest";
import { NotePage } from "./NotePage.ts";
import { listenToPerson } from "./pageEvents.ts";

test.each([
  { name: "ends", event: new CompositionEvent("compositionend") },
  { name: "loses its line and the focus", event: new FocusEvent("blur") },
  {
    name: "is dropped without a report, and the next key types a letter",
    event: new KeyboardEvent("keydown", { key: "a" }),
  },
])("a word counts as being composed until it $name", ({ event }) => {
  const page = new NotePage();
  listenToPerson(page);
  dispatchEvent(new CompositionEvent("compositionstart"));
  dispatchEvent(new KeyboardEvent("keydown", { key: "Process", isComposing: true }));
  expect(page.openWord).toBeDefined();
  dispatchEvent(event);
  expect(page.openWord).toBeUndefined();
});

test("Tab indents, but not the one that chose a suggestion", () => {
  const page = new NotePage();
  page.isReadOnly = false;
  listenToPerson(page);
  const isTaken = (keyCode: number) =>
    !dispatchEvent(new KeyboardEvent("keydown", { key: "Tab", keyCode, cancelable: true }));
  expect([9, 229].map(isTaken)).toEqual([true, false]);
});
