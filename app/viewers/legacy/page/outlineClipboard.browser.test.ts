import { beforeEach, expect, test } from "vitest";
import { deleteSelectedRows, levelOf, tidyOutline } from "./outline.ts";
import { copyRows, pasteRows } from "./outlineClipboard.ts";
import { OutlineHistory } from "./OutlineHistory.ts";
import { exec } from "./pageDom.ts";

const rows = () => [...document.body.children].filter((row) => row instanceof HTMLDivElement);
const shown = () => rows().map((row) => "-".repeat(levelOf(row)) + (row.textContent ?? ""));

let history: OutlineHistory;

beforeEach(() => {
  document.body.contentEditable = "true";
  document.body.innerHTML = [
    ["Fruit", 0],
    ["<b>Apple</b>", 1],
    ["Green", 2],
    ["Bread", 0],
  ]
    .map(([html, level]) => `<div style="--level: ${level}">${html}</div>`)
    .join("");
  document.body.focus();
  history = new OutlineHistory();
});

function edit(change: () => void): void {
  history.begin();
  change();
  tidyOutline();
}

const type = (text: string) => edit(() => exec("insertText", text));

function select(first: number, last = first): void {
  const [start, end] = [rows()[first], rows()[last]];
  if (start && end) getSelection()?.setBaseAndExtent(start, 0, end, end.childNodes.length);
}

const paste = (data: DataTransfer) => edit(() => pasteRows(data));

function transfer(content: Record<string, string>): DataTransfer {
  const data = new DataTransfer();
  for (const [type, text] of Object.entries(content)) data.setData(type, text);
  return data;
}

test("a branch that is cut keeps its levels and looks where it is pasted, and each paste is one step back", () => {
  const data = new DataTransfer();
  select(1, 2);
  expect(copyRows(data)).toBe(true);
  expect([data.getData("text/plain"), data.getData("text/html")]).toEqual([
    "Apple\n\tGreen",
    "<ul><li><b>Apple</b><ul><li>Green</li></ul></li></ul>",
  ]);
  edit(() => exec("delete"));
  select(rows().length - 1);
  getSelection()?.collapseToEnd();
  edit(() => exec("insertParagraph"));
  paste(data);
  expect(shown()).toEqual(["Fruit", "-", "Bread", "Apple", "-Green"]);
  expect(rows()[3]?.querySelector("b")).not.toBeNull();
  type("!");
  paste(data);
  expect(shown().slice(3)).toEqual(["Apple", "-Green!Apple", "--Green"]);
  history.undo();
  expect(shown().slice(3)).toEqual(["Apple", "-Green!"]);
  history.undo();
  history.undo();
  type("typed on");
  expect(shown().slice(2)).toEqual(["Bread", "typed on"]);
});

test("a folded row takes along what it hides", () => {
  document.body.insertAdjacentHTML("beforeend", "<style>.orv-hide { display: none }</style>");
  rows()[0]?.classList.add("collapsed");
  tidyOutline();
  select(0);
  const data = new DataTransfer();
  expect(copyRows(data)).toBe(true);
  expect(data.getData("text/plain")).toBe("Fruit\n\tApple\n\t\tGreen");
  select(3);
  getSelection()?.collapseToEnd();
  edit(() => exec("insertParagraph"));
  paste(data);
  expect(shown().slice(3)).toEqual(["Bread", "Fruit", "-Apple", "--Green"]);
  type("!");
  expect(shown().slice(4)).toEqual(["Fruit!", "-Apple", "--Green"]);
  select(3);
  getSelection()?.collapseToStart();
  paste(data);
  expect(shown().slice(3, 6)).toEqual(["Fruit", "-Apple", "--GreenBread"]);
  expect(rows()[5]?.offsetHeight).toBeGreaterThan(0);
});

test("a folded branch is cut without a trace in the next one, and pasted in its place", () => {
  document.body.insertAdjacentHTML("beforeend", "<style>.orv-hide { display: none }</style>");
  rows()[1]?.classList.add("collapsed", "completed");
  tidyOutline();
  const data = new DataTransfer();
  const cut = (start: Node | null | undefined, offset: number) => {
    getSelection()?.setBaseAndExtent(start ?? document.body, offset, rows()[1] ?? document.body, 1);
    copyRows(data);
    edit(deleteSelectedRows);
  };
  cut(rows()[0]?.firstChild, 2);
  type("!");
  expect(shown()).toEqual(["Fr!", "Bread"]);
  history.undo();
  history.undo();
  cut(rows()[1], 0);
  expect(shown()).toEqual(["Fruit", "-", "Bread"]);
  paste(data);
  expect(shown()).toEqual(["Fruit", "-Apple", "--Green", "Bread"]);
});

test("an outline that is cut whole keeps a row to write in, also behind a folded one", () => {
  rows()[3]?.remove();
  rows()[0]?.classList.add("collapsed");
  tidyOutline();
  // As Firefox does for all.
  getSelection()?.selectAllChildren(document.body);
  edit(deleteSelectedRows);
  type("!");
  expect(shown()).toEqual(["!"]);
});

test.each([
  ["tabs", { "text/plain": "A\n\tB\n\t\tC\nD" }],
  [
    "a page's list",
    { "text/plain": "A\nB\nC\nD", "text/html": "<ul><li><p>A</p><ul><li>B<ol><li>C</ol></ul><li>D</ul>" },
  ],
  ["blanks", { "text/plain": "A\n  B\n    C\nD\n" }],
  ["tabs behind empty lines", { "text/plain": "A\n\n\tB\n \n\t\tC\n\n\nD\n" }],
  [
    "Office",
    {
      "text/plain": "·\tA\n·\tB\n·\tC\nD",
      "text/html": `<div>${["A", "B", "C"].map((text, index) => `<p style="mso-list:l0 level${index + 1} lfo1"><span style="mso-list:Ignore">·</span>${text}</p>`).join("")}<p>D</p></div>`,
    },
  ],
  ["lists beside their items", { "text/html": "<ul><li>A</li><ul><li>B</li><ul><li>C</li></ul></ul><li>D</li></ul>" }],
])("levels come from %s", (_name, content) => {
  select(3);
  paste(transfer(content));
  expect(shown().slice(3)).toEqual(["A", "-B", "--C", "D"]);
});

test("a branch keeps its levels in the midst of a row, also in place of some of its words", () => {
  const data = new DataTransfer();
  select(1, 2);
  copyRows(data);
  const text = rows()[3]?.firstChild as Text;
  getSelection()?.setBaseAndExtent(text, 2, text, 3);
  paste(data);
  expect(shown().slice(3)).toEqual(["BrApple", "-Greenad"]);
  type("!");
  expect(shown().slice(3)).toEqual(["BrApple", "-Green!ad"]);
  history.undo();
  history.undo();
  expect(shown()).toEqual(["Fruit", "-Apple", "--Green", "Bread"]);
});

test("rows replace all others, also when these are selected from outside, as Firefox does", () => {
  getSelection()?.selectAllChildren(document.body);
  paste(transfer({ "text/plain": "A\n\tB" }));
  expect(shown()).toEqual(["A", "-B"]);
});

test.each([
  ["A", ["A"]],
  ["A\n\tB", ["A", "-B"]],
])("%j goes also into an outline whose last row was cut", (text, expected) => {
  document.body.innerHTML = "<br>";
  getSelection()?.collapse(document.body, 0);
  paste(transfer({ "text/plain": text }));
  expect(shown()).toEqual(expected);
});
