import { describe, expect, onTestFinished, test } from "vitest";
import type { DocBlock, TextOp } from "../../../../commons/index.ts";
import { sendToBrowser } from "../../../testing/input.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { clickOn, pointAt } from "../../../testing/pointer.ts";
import { selectBlocks } from "../selection/selectBlocks.ts";

type Case = [name: string, before: (string | DocBlock)[], keys: string, after: string[]];

const rule = (id: string): DocBlock => ({ id, type: "embed", embedType: "hr", embedData: {} });
const mention: TextOp = { insert: " ", attributes: { box: true, id: "_mention0", type: "someday", text: "Ann" } };

/** Every case also has to come back by undo. */
function testKeys(cases: Case[]): void {
  test.each(cases)("%s", async (_name, before, keys, after) => {
    const e = await openEditor(before);
    const original = e.texts();
    await e.press(...keys.split(" "));
    expect(e.lines()).toEqual(after);
    while (e.editor.undoState.canUndo()) e.editor.undo();
    expect(e.texts()).toEqual(original);
  });
}

describe("Enter", () => {
  testKeys([
    ["splits a text and keeps its formats", ["a**b‸c**d"], "Enter", ["a**b**", "‸**c**d"]],
    ["inside a heading gives two headings", ["## a‸b"], "Enter", ["## a", "## ‸b"]],
    ["at the end of a heading starts a paragraph", ["## a‸"], "Enter x", ["## a", "x‸"]],
    ["at the start pushes the block down", ["## ‸a"], "Enter", ["", "## ‸a"]],
    [
      "continues a quotation, and leaves it from an empty line",
      ["> a‸"],
      "Enter b Enter Enter c",
      ["> a", "> b", "c‸"],
    ],
    ["replaces selected text", ["a«b»c"], "Enter", ["a", "‸c"]],
    ["over several blocks leaves a break", ["a«b", "c", "d»e"], "Enter", ["a", "‸e"]],
    ["with Shift breaks the line inside the block", ["a‸"], "Shift+Enter b", ["a⟦br⟧b‸"]],
    ["with Shift works in inline code", ["`a‸b`"], "Shift+Enter", ["`a`⟦br⟧‸`b`"]],
    ["with Shift replaces several blocks", ["a«b", "c»d"], "Shift+Enter", ["a⟦br⟧‸d"]],
    ["with Ctrl adds a paragraph and splits nothing", ["a‸b"], "Control+Enter", ["ab", "‸"]],
  ]);

  test("at the start of the title moves its text into the body", async () => {
    const e = await openEditor(["# ‸Title", "a"], { titleInEditor: true });
    await e.press("Enter");
    expect(e.lines()).toEqual(["# ", "‸Title", "a"]);
  });

  test("over a selection is one undo step", async () => {
    const e = await openEditor(["a«b»c"]);
    await e.press("Enter");
    e.editor.undo();
    expect([e.stored(0).text, e.editor.undoState.canUndo()]).toEqual([[{ insert: "abc" }], false]);
  });
});

describe("Backspace and Delete", () => {
  testKeys([
    ["Backspace joins with the block above", ["# a", "‸**b**"], "Backspace", ["# a‸**b**"]],
    ["Delete pulls the next block in", ["a‸", "# b"], "Delete", ["a‸b"]],
    ["an empty paragraph goes backward", ["a", "‸", "b"], "Backspace", ["a‸", "b"]],
    ["an empty paragraph goes forward", ["‸", "# b"], "Delete", ["# ‸b"]],
    ["the only, empty heading survives", ["# ‸"], "Backspace Delete x", ["# x‸"]],
    ["a run that is deleted leaves no format behind", ["a**b‸**"], "Backspace c", ["ac‸"]],
    ["nor does one deleted forward", ["a‸`b`c"], "Delete x", ["ax‸c"]],
    ["an emoji that is a whole run goes as one", ["a**👨‍👩‍👧‸**"], "Backspace", ["a‸"]],
    ["the caret stays put among equal letters", ["**a‸**aa"], "Backspace", ["‸aa"]],
    ["a text can be emptied and typed into", ["ab‸"], "Backspace Backspace x", ["x‸"]],
    ["a word goes with Ctrl", ["one **two‸**"], "Control+Backspace x", ["one x‸"]],
    ["Ctrl at the start of a block joins", ["a", "‸b"], "Control+Backspace", ["a‸b"]],
    ["Ctrl at the end of a block joins", ["a‸", "b"], "Control+Delete", ["a‸b"]],
    ["Shift+Backspace is Backspace", ["a«b", "c»d"], "Shift+Backspace", ["a‸d"]],
    ["an embed is stepped onto, then replaced", ["a", rule("_rule0000"), "‸b"], "Backspace Backspace", ["a", "‸", "b"]],
  ]);

  test.each([
    ["Backspace", 2],
    ["Delete", 1],
  ])("%s takes a box as one character", async (key, offset) => {
    const e = await openEditor([{ id: "_block000", type: "text", text: [{ insert: "a" }, mention, { insert: "b" }] }]);
    await e.select(0, offset);
    await e.press(key);
    expect(e.lines()).toEqual(["a‸b"]);
  });

  test("Tab indents; Backspace takes three steps down to one, then to none, then joins", async () => {
    const e = await openEditor(["a", "‸b"]);
    const paddings: unknown[] = [];
    for (const key of ["Shift+Tab", "Tab", "Tab", "Tab", "Backspace", "Backspace"]) {
      await e.press(key);
      paddings.push(e.stored(1).padding || 0);
    }
    await e.press("Backspace");
    expect([paddings, e.lines()]).toEqual([[0, 1, 2, 3, 1, 0], ["a‸b"]]);
  });

  test("Tab that only passes the note changes nothing, until another key or a press has been in it", async () => {
    const e = await openEditor(["a", "b"]);
    const host = e.editor.rootElement.parentElement;
    const [before, behind] = [document.createElement("button"), document.createElement("button")];
    host?.before(before);
    host?.after(behind);
    onTestFinished(() => [before, behind].forEach((button) => button.remove()));

    before.focus();
    await e.press("Tab");
    expect(document.activeElement).toBe(e.editor.rootContainer());
    await e.press("Tab");
    expect(document.activeElement).toBe(behind);
    await e.press("Shift+Tab", "Shift+Tab");
    expect([document.activeElement, e.texts()]).toEqual([before, ["a", "b"]]);

    await e.press("Tab", "ArrowDown", "Tab");
    expect([e.stored(0).padding, e.stored(1).padding]).toEqual([undefined, 1]);
    before.focus();
    await e.press("Tab");
    await clickOn(pointAt(e.block(0), 1));
    await e.press("Tab");
    expect(e.stored(0).padding).toBe(1);

    await e.select(0, 0, 1, 1);
    before.focus();
    await e.press("Tab", "x");
    expect(e.texts()).toEqual(["a", "bx"]);
  });

  test("a block that somebody else has locked takes no text and gives none", async () => {
    const lock = { userId: "other", displayName: "Other", locked: 1 };
    const e = await openEditor(["a‸", { id: "_locked00", type: "text", text: [{ insert: "b" }], lock }, "c"]);
    await e.press("Delete");
    await e.select(2, 0);
    await e.press("Backspace");
    await e.select(0, 0, 2, 1);
    await e.press("x", "Backspace", "Control+Backspace");
    expect(e.lines()).toEqual(["«a", "b", "c»"]);
  });
});

test.each<[string, DocBlock | string, string[]]>([
  ["takes the plain text of the next line", "- a **b**", ["# x‸a b", "c"]],
  [
    "keeps a mention in it",
    { id: "_line0000", type: "text", text: [mention, { insert: "b" }] },
    ["# x‸⟦someday⟧b", "c"],
  ],
  ["steps on to a rule", rule("_rule0000"), ["# x‸", "<embed:hr>", "c"]],
])("Delete in an empty title %s", async (_name, next, after) => {
  const e = await openEditor(["# ‸", next, "c"], { titleInEditor: true });
  await e.press("Delete", "x");
  expect(e.lines()).toEqual(after);
});

describe("text typed over a selection looks like the first letter that goes", () => {
  testKeys([
    ["in a styled word", ["a **«two»** b"], "x y", ["a **xy**‸ b"]],
    ["beside a styled word", ["**a**«two» b"], "x y", ["**a**xy‸ b"]],
    ["in inline code", ["a `«two»` b"], "x y", ["a `xy`‸ b"]],
    ["over two blocks", ["a __«b__", "c»d"], "x y", ["a __xy__‸d"]],
    ["which is that before it from the end of a block on", ["**a«**", "b»c"], "x y", ["**axy**‸c"]],
    ["in a link, which the next move leaves", ["[«two»](http://a.b/)"], "x y End z", ["[xy](http://a.b/)z‸"]],
    ["in a link, also behind a typing mistake", ["[«two»](http://a.b/)"], "x y Backspace z", ["[xz](http://a.b/)‸"]],
    ["but not once the link is gone", ["a [«two»](http://a.b/)"], "x Backspace z", ["a z‸"]],
  ]);

  test("but code doesn't stay where it was the whole line, so that this can become a list", async () => {
    const e = await openEditor(["`«two»`"]);
    await e.type("1. x");
    expect(e.lines()).toEqual(["1. x‸"]);
  });

  test.each<[string, string, string, string]>([
    ["another word", "see [«here»](http://a.b/)", "there", "see [there](http://a.b/)‸"],
    ["a name", "ask [«Ann»](http://a.b/)", "Dr. Smith", "ask [Dr. Smith](http://a.b/)‸"],
    ["a part of the label", "[the «plan»](http://a.b/)", "list of tasks", "[the list of tasks](http://a.b/)‸"],
    [
      "any number of words before others",
      "see [«here»](http://a.b/) for more",
      "the minutes of our last meeting",
      "see [the minutes of our last meeting](http://a.b/)‸ for more",
    ],
    [
      "a word, after which the line goes on",
      "see [«here»](http://a.b/).",
      "there and then we go",
      "see [there](http://a.b/) and then we go‸.",
    ],
    ["an address", "[«here»](http://a.b/) f", "http://c.d/ e", "[http://c.d/](http://c.d/) e‸ f"],
    ["an address in a sentence", "[«here»](http://a.b/)", "http://c.d/e, f", "[http://c.d/e](http://c.d/e), f‸"],
    [
      "words and an address",
      "[«here»](http://a.b/)",
      "at http://c.d/ e",
      "[at](http://a.b/) [http://c.d/](http://c.d/) e‸",
    ],
    ["a time", "[«here»](http://a.b/)", "10:30 we meet at the pier", "[10:30](http://a.b/) we meet at the pier‸"],
    ["what begins like an address", "[«here»](http://a.b/)", "x.community", "[x.community](http://a.b/)‸"],
    ["a part of an address", "[http://«a».b/](http://a.b/)", "cd", "[http://cd‸.b/](http://cd.b/)"],
    ["a part of a mail's address", "[ann@«a».org](mailto:ann@a.org)", "b", "[ann@b‸.org](mailto:ann@b.org)"],
    [
      "an address in place of another",
      "[«http://a.b/»](http://a.b/)",
      "http://c.d/ e",
      "[http://c.d/](http://c.d/) e‸",
    ],
    ["a word in place of an address", "[«http://a.b/»](http://a.b/)", "milk", "milk‸"],
    ["a word in place of a link and more", "[«here](http://a.b/) it» is", "milk", "milk‸ is"],
  ])("and a link leads where its new text says: %s", async (_name, before, typed, after) => {
    const e = await openEditor([before]);
    await e.type(typed);
    await expect.poll(() => e.lines()).toEqual([after]);
    while (e.editor.undoState.canUndo()) e.editor.undo();
    expect(e.texts()).toEqual([before.replaceAll(/[«»]/g, "")]);
  });

  test("also when an input method writes it", async () => {
    const e = await openEditor(["[«two»](http://a.b/) c"]);
    await sendToBrowser("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "Process", windowsVirtualKeyCode: 229 });
    await e.compose(["ㄋ", "ㄋㄧ"], "你");
    await e.compose(["ㄏ"], "好");
    expect(e.lines()).toEqual(["[你好](http://a.b/)‸ c"]);
  });
});

describe("a selection over several blocks", () => {
  testKeys([
    ["is replaced by a typed letter", ["a«b", "c", "d»e"], "x", ["ax‸e"]],
    ["from the start of a heading takes the heading away", ["# «a", "b»c"], "Delete", ["‸c"]],
    ["up to the start of the next block takes only the text", ["a«b", "»c"], "Delete", ["a‸", "c"]],
    ["of nothing but the break joins", ["a«", "»c"], "Delete", ["a‸c"]],
    ["of everything leaves the first block, empty", ["# a‸", rule("_rule0000"), "- b"], "Control+a Backspace", ["# ‸"]],
    ["from an embed leaves the text block", [rule("_rule0000"), "a‸"], "Control+a x", ["x‸"]],
    [
      "moves down as one run",
      ["a", "b«b", "c»c", "d", "e"],
      "Alt+ArrowDown Alt+ArrowDown",
      ["a", "d", "e", "b«b", "c»c"],
    ],
    ["moves up as one run", ["a", "b", "1. «c", "2. d»"], "Alt+ArrowUp Alt+ArrowUp", ["1. «c", "2. d»", "a", "b"]],
    ["stays at the end", ["a", "«b", "c»"], "Alt+ArrowDown", ["a", "«b", "c»"]],
    ["is copied as one run", ["a", "«b", "c»", "d"], "Alt+Shift+ArrowDown", ["a", "b", "c", "«b", "c»", "d"]],
  ]);

  test("is replaced by text that arrives without a key", async () => {
    const e = await openEditor(["a«b", "c»d"]);
    await e.type("😀");
    expect(e.lines()).toEqual(["a😀‸d"]);
  });

  test("of two embeds gives way to a paragraph on Enter", async () => {
    const e = await openEditor(["a", rule("_rule0000"), rule("_rule0001"), "b"]);
    await e.select(1, 0, 2, 1);
    await e.press("Enter");
    expect(e.lines()).toEqual(["a", "‸", "b"]);
  });
});

test("a letter typed between two embeds gets a paragraph there", async () => {
  const e = await openEditor([rule("_rule0000"), rule("_rule0001"), "a"]);
  await e.select(1, 0);
  await e.press("x");
  expect(e.lines()).toEqual(["<embed:hr>", "x‸", "<embed:hr>", "a"]);
});

test("a stored text with empty inserts is edited like any other", async () => {
  const text = [{ insert: "" }, { insert: "ab" }, { insert: "" }, { insert: "cd", attributes: { "style-bold": true } }];
  const e = await openEditor([{ id: "_gaps0000", type: "text", text }]);
  await e.select(0, 1, 0, 3);
  await e.press("Delete");
  expect(e.lines()).toEqual(["a‸**d**"]);
  await e.press("Control+z");
  expect(e.texts()).toEqual(["ab**cd**"]);
});

test("a selection over a cell that another user has locked deletes nothing", async () => {
  const line = (id: string): DocBlock => ({ id, type: "text", text: [{ insert: "text" }] });
  const lock = { userId: "bob", displayName: "Bob", locked: 1 };
  const table = { id: "_table000", type: "table", rows: 1, cols: 3, children: ["_cell0000", "_cell0001", "_cell0002"] };
  const e = await openEditor({
    blocks: [line("_above000"), table, line("_below000")],
    _cell0000: [line("_first000")],
    _cell0001: [{ ...line("_locked00"), lock }],
    _cell0002: [line("_last0000")],
    comments: {},
  });
  const before = structuredClone(e.editor.data());
  const block = (id: string) => e.editor.getBlockById(id) ?? expect.unreachable(`no block ${id}`);
  await e.select(0, 0);
  for (const [from, to] of [
    ["_first000", "_last0000"],
    ["_above000", "_below000"],
  ] as const) {
    selectBlocks(block(from), 2, block(to), 2);
    await e.press("Backspace");
    expect(e.editor.data()).toEqual(before);
  }
  e.expectInStep();
});

describe("a folded section loses no hidden text", () => {
  test.each<[string, [number, number, number?, number?], string, string[]]>([
    ["when its heading is joined to the block above", [1, 0], "Backspace", ["a‸b", "c", "# d", "e"]],
    ["when the block below is joined to it", [3, 0], "Backspace", ["a", "# b", "c‸d", "e"]],
    ["when a paragraph is added below its heading", [1, 1], "Control+Enter", ["a", "# b", "‸", "c", "# d", "e"]],
    ["when a selection ends in its heading", [0, 1, 1, 1], "Delete", ["a‸", "c", "# d", "e"]],
    ["and takes none along that lies behind a selection", [0, 1, 3, 1], "Delete", ["a‸", "e"]],
  ])("%s", async (_name, selection, key, after) => {
    const e = await openEditor(["a", "# b", "c", "# d", "e"]);
    e.editor.collapseHeadingBlock(e.block(1));
    await e.select(...selection);
    await e.press(key);
    expect(e.lines()).toEqual(after);
    expect(e.editor.getAllBlocks().filter((block) => !block.checkVisibility())).toEqual([]);
  });
});

test("several Enters at the lower edge keep the caret in view", async () => {
  const e = await openEditor(["a‸"]);
  await e.press(...Array.from({ length: 60 }, () => "Enter"));
  const line = e.block(60);
  await expect.poll(() => line.getBoundingClientRect().bottom).toBeLessThanOrEqual(window.innerHeight);
});

test.each([
  {
    layout: "Russian",
    press: { key: "и", code: "KeyB", modifiers: 2 },
    after: { text: [{ attributes: { "style-bold": true } }] },
  },
  { layout: "French", press: { key: "&", code: "Digit1", modifiers: 2 }, after: { heading: 1 } },
  {
    layout: "German",
    press: { key: "=", code: "Digit0", modifiers: 10 },
    after: { text: [{ attributes: { "style-super": true } }] },
  },
])("a shortcut works on a $layout keyboard", async ({ press, after }) => {
  const e = await openEditor(["«a»"]);
  await sendToBrowser("Input.dispatchKeyEvent", { type: "rawKeyDown", ...press });
  expect(e.stored(0)).toMatchObject(after);
});

test("a German keyboard's dead key is no shortcut", async () => {
  const e = await openEditor(["a‸"]);
  const before = e.stored(0);
  await sendToBrowser("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "Dead", code: "Equal", modifiers: 3 });
  expect(e.stored(0)).toEqual(before);
});
