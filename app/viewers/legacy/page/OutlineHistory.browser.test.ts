import { expect, test } from "vitest";
import { levelOf, setRowHeading, shiftRows, tidyOutline, toggleDone } from "./outline.ts";
import { OutlineHistory } from "./OutlineHistory.ts";
import { exec } from "./pageDom.ts";

test("typing, levels, ticks, headings and split rows are taken back in their turn, and come again", () => {
  document.body.contentEditable = "true";
  document.body.innerHTML = "<div>Buy</div><div>boat</div>";
  document.body.focus();
  const rows = () => [...document.body.querySelectorAll<HTMLElement>("body > div")];
  const look = () =>
    rows()
      .map((row) =>
        [levelOf(row), row.textContent, row.className.trim(), row.dataset.heading].filter(Boolean).join(" "),
      )
      .join("|");
  getSelection()?.collapse(rows()[1]?.firstChild ?? null, 0);
  const history = new OutlineHistory();
  const edit = (change: () => unknown, kind = "") => {
    history.begin(kind);
    change();
    tidyOutline();
    history.end();
  };

  const looks = [look()];
  for (const change of [
    () => "the red ".split("").forEach((letter) => edit(() => exec("insertText", letter), "insertText")),
    () => edit(() => shiftRows(1)),
    () => edit(() => exec("insertText", "old "), "insertText"),
    () => edit(toggleDone),
    () => edit(() => setRowHeading(2)),
    () => edit(() => exec("insertParagraph"), "insertParagraph"),
    () => edit(() => exec("delete"), "deleteContentBackward"),
  ]) {
    change();
    looks.push(look());
  }
  // Nothing has room to change here, so there is nothing to take back.
  edit(() => {});
  for (const before of looks.slice(0, -1).toReversed()) {
    expect(history.undo()).toBe(true);
    expect(look()).toBe(before);
  }
  expect(history.undo()).toBe(false);
  for (const after of looks.slice(1)) {
    expect(history.redo()).toBe(true);
    expect(look()).toBe(after);
  }
  expect(history.redo()).toBe(false);
});

test("a box shows whether its tick was taken back", () => {
  document.body.innerHTML = '<div><input type="checkbox">Buy</div>';
  const box = document.querySelector("input");
  const history = new OutlineHistory();
  history.begin();
  box?.click();
  box?.toggleAttribute("checked", box.checked);
  expect([history.undo(), box?.checked]).toEqual([true, false]);
  expect([history.redo(), box?.checked]).toEqual([true, true]);
});

test("what somebody else has written meanwhile isn't taken back, and one's own words beside it are", () => {
  document.body.contentEditable = "true";
  document.body.innerHTML = "<div>one</div><div>two</div>";
  const rows = () => Array.from(document.body.children, (row) => row.textContent).join("|");
  const history = new OutlineHistory();
  const type = (row: number, text: string) => {
    getSelection()?.selectAllChildren(document.body.children[row] ?? document.body);
    getSelection()?.collapseToEnd();
    history.begin("insertText");
    exec("insertText", text);
    history.end();
  };
  const receive = (row: number, text: string) =>
    history.letPass(() => {
      const next = document.createElement("div");
      next.textContent = text;
      document.body.children[row]?.replaceWith(next);
    });
  type(0, " mine");
  type(1, " mine");
  receive(0, "one, theirs");
  type(1, " too");
  expect([history.undo(), rows()]).toEqual([true, "one, theirs|two mine"]);
  expect([history.undo(), rows()]).toEqual([true, "one, theirs|two"]);
  expect([history.undo(), rows()]).toEqual([false, "one, theirs|two"]);
});
