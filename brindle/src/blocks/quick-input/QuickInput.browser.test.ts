import { expect, test } from "vitest";
import { shown, withSuggestions } from "../../../testing/boxes.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { handleAfterPasteText } from "./QuickInput.ts";

test.each<[before: string, typed: string, after: string[]]>([
  ["‸", "## a", ["## a‸"]],
  ["‸rest", "# ", ["# ‸rest"]],
  ["# ‸a", "# ", ["# ‸a"]],
  ["‸", "- a", ["- a‸"]],
  ["‸", "7. a", ["7. a‸"]],
  ["‸", "0. a", ["1. a‸"]],
  ["‸", "[] a", ["[ ] a‸"]],
  ["‸", "> a", ["> a‸"]],
  ["‸rest", "---", ["<embed:hr>", "‸rest"]],
  ["‸", "**a**b", ["**a**b‸"]],
  ["‸", "x __a__ b", ["x **a** b‸"]],
  ["‸", "*a*b", ["__a__b‸"]],
  ["‸", "~~a~~b", ["~~a~~b‸"]],
  ["‸", "`a`/`b`", ["`a`/`b`‸"]],
  ["‸", "很*好*", ["很__好__‸"]],
  ["`x‸`", "*a*", ["`x*a*`‸"]],
  ["‸", "(www.a.org). b", ["([www.a.org](https://www.a.org)). b‸"]],
  ["‸", "[x] [a](http://b) c", ["\\[x] [a](http://b)c‸"]],
  ["‸", "[a](www.b.org) [c](d.md) ", ["[a](http://www.b.org)[c](d.md)‸"]],
])("in %j, typing %j", async (before, typed, after) => {
  const e = await openEditor([before]);
  await e.type(typed);
  expect(e.lines()).toEqual(after);
});

test.each(["######### a", " # a", "**a*", "1.5 a", "a - b", "![a](b) "])("%j stays as it was typed", async (typed) => {
  const e = await openEditor(["‸"]);
  await e.type(typed);
  expect(e.stored(0)).toMatchObject({ type: "text", text: [{ insert: typed }] });
});

/** Each of them was a trap once: a menu, a formula or emphasis that nobody had asked for. */
const ORDINARY_LINES = [
  "N/A",
  "km/h",
  "1/2",
  "I/O",
  "C++",
  "A+",
  "w/",
  "and/or",
  "see https://x.org/",
  "/usr/",
  "苹果、",
  "1 + 2",
  "5 / 3",
  "2 +",
  "+1",
  "Tel. +4",
  "C#",
  "bob@example.com",
  "meet @ 5",
  "see [[nothing",
  "2 * 3 * 4",
  "2*x + 3*y",
  "my__long__name",
  "x ** y ** z",
  "price $5 or $6",
  "$5-$6",
  "$5或$6",
  "US$5 or US$6",
  "5$, nicht 10$",
  "(5$) oder 10$-20$",
  "$HOME/bin:$PATH",
  "$a+$b",
  "(a+b)*c*d",
  "π*r*r",
  "2**3**4",
  "src/__init__.py",
  "/*x*/",
  "wie geht`s, was gibt`s",
];

test.each(["slowly", "in a rush"])("ordinary lines stay as they are typed %s", async (pace) => {
  const e = await openEditor(["‸"], withSuggestions());
  for (const line of ORDINARY_LINES) {
    await e.type(line);
    if (pace === "slowly" && e.editor.autoSuggest.isVisible()) await shown(".suggest-item");
    await e.press("Enter");
  }
  expect(e.editor.data().blocks.map(({ text }) => text)).toEqual([...ORDINARY_LINES.map((insert) => [{ insert }]), []]);
});

test("three asterisks make bold italic, and one undo gives the typed text back for good", async () => {
  const e = await openEditor(["‸"]);
  await e.type("***a***");
  expect(e.stored(0).text).toEqual([{ insert: "a", attributes: { "style-bold": true, "style-italic": true } }]);
  await e.press("Control+z", "End", "x", "Backspace");
  expect(e.stored(0).text).toEqual([{ insert: "***a***" }]);
});

test("text typed, or pasted, between two backticks becomes code", async () => {
  const e = await openEditor(["‸"]);
  await e.type("``");
  await e.press("ArrowLeft", "a", "b");
  expect(e.lines()).toEqual(["`ab`‸"]);

  await e.press("Enter", "`", "`", "ArrowLeft");
  const state = e.editor.saveSelectionState();
  e.editor.insertBlockText(e.block(1), 1, "word");
  handleAfterPasteText(e.editor, state, "word", []);
  expect(e.lines()).toEqual(["`ab`", "`word`‸"]);
});

test("a number gives a further paragraph of a list its number back", async () => {
  const e = await openEditor(["1. a", "2. ‸b", "3. c"]);
  await e.press("Backspace");
  await e.type("9. ");
  expect(e.lines()).toEqual(["1. a", "2. ‸b", "3. c"]);
});

test("an address becomes a link, also when the user has typed on meanwhile", async () => {
  let answer = (_nothing: null) => {};
  const answered = new Promise<null>((resolve) => (answer = resolve));
  const e = await openEditor(["‸"], { callbacks: { onRecognizeLink: () => answered } });
  await e.type("see ab.com now");
  await e.press("Home", "x", "End");
  answer(null);
  await expect.poll(() => e.lines()).toEqual(["xsee [ab.com](https://ab.com) now‸"]);
});

test("an address becomes a link also behind an e-mail address, whose sign looks for people", async () => {
  const e = await openEditor(["‸"], withSuggestions());
  await e.type("bob@mail.org or www.a.org ");
  await expect.poll(() => e.lines()).toEqual(["bob@mail.org or [www.a.org](https://www.a.org) ‸"]);
});

test("the title and a host that takes the input get no rules", async () => {
  const onQuickInput = (_editor: unknown, _event: unknown, _block: unknown, before: string) => before === "- ";
  const e = await openEditor(["# ‸", ""], { titleInEditor: true, callbacks: { onQuickInput } });
  await e.type("> ");
  await e.press("ArrowDown");
  await e.type("- ");
  expect([e.stored(0).text, e.stored(1).text]).toEqual([[{ insert: "> " }], [{ insert: "- " }]]);
});
