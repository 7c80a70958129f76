import { expect, test } from "vitest";
import { NotePage } from "./NotePage.ts";
import { exec } from "./pageDom.ts";
import { listenToPerson } from "./pageEvents.ts";
import { runCommand } from "./styleCommands.ts";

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

test("Tab indents or goes on to the next cell of a table, but not the one that chose a suggestion", () => {
  const page = new NotePage();
  page.isReadOnly = false;
  listenToPerson(page);
  const isTaken = (keyCode: number) =>
    !dispatchEvent(new KeyboardEvent("keydown", { key: "Tab", keyCode, cancelable: true }));
  expect([9, 229].map(isTaken)).toEqual([true, false]);

  document.body.innerHTML = "<div contenteditable><p>one</p></div>";
  getSelection()?.collapse(document.querySelector("p"), 1);
  runCommand("table", { rows: 1, cols: 2 });
  exec("insertText", "a");
  isTaken(9);
  exec("insertText", "b");
  expect([...document.querySelectorAll("td")].map((cell) => cell.innerHTML)).toEqual(["a", "b"]);

  exec("insertHTML", "<p>c</p><p>d</p>");
  for (const shiftKey of [true, false]) {
    dispatchEvent(new KeyboardEvent("keydown", { key: "Tab", shiftKey, cancelable: true }));
    exec("insertText", "e");
  }
  expect([...document.querySelectorAll("td")].map((cell) => cell.textContent)).toEqual(["ae", "bcde"]);

  document.querySelector("td")?.append(document.createElement("hr"));
  dispatchEvent(new KeyboardEvent("keydown", { key: "Tab", shiftKey: true, cancelable: true }));
  exec("insertText", "f");
  expect(document.querySelector("td")?.textContent).toBe("aef");
});
