import { describe, expect, test } from "vitest";
import { RichTextType, type TextOp } from "../../../commons/index.ts";
import { type CaretRecord, InvalidDocumentError, RichTextDocument } from "./RichTextDocument.ts";
import { RichTextOperations } from "./RichTextOperations.ts";
import { withStyle } from "./textStyles.ts";

const BOLD = { "style-bold": true };
const run = (insert: string, attributes?: TextOp["attributes"]): TextOp => ({
  insert,
  ...(attributes && { attributes }),
});
const box = (id = "_box") => run(" ", { box: true, type: "mention", id });
const text = (...runs: (TextOp | string)[]) =>
  new RichTextDocument(runs.map((part) => (typeof part === "string" ? run(part) : part)));

describe("units", () => {
  test("a box counts one, an emoji two", () => {
    const doc = text("ab", box(), "😀");
    expect(doc.getLength()).toBe(5);
    expect(doc.toPlainTextWithFillChar()).toBe("ab\u200b😀");
    expect([1, 2, 5].map((offset) => doc.getCharAt(offset))).toEqual(["b", -1, ""]);
    expect([text(), text(""), text(box())].map((each) => RichTextDocument.isEmpty(each))).toEqual([true, true, false]);
  });

  test("on a boundary the attributes are those of the run that begins there", () => {
    const doc = text(run("ab", BOLD), "c", run("d", BOLD));
    expect([0, 2, 4, 5].map((offset) => doc.getAttributesAt(offset))).toEqual([BOLD, undefined, BOLD, undefined]);
    expect(doc.getOpRangeAt(2)).toEqual({ start: 0, end: 2 });
    expect([1, 2].map((offset) => doc.expandRange(offset).end)).toEqual([2, -1]);
  });

  test("a link grows over its differently styled runs, and no further", () => {
    const doc = text(run("foo", { link: "x" }), run("bar", { link: "x", ...BOLD }), " ", run("baz", { link: "x" }));
    expect(doc.expandRangeToSameAttributes(1, { link: "x" })).toEqual({ start: 0, end: 6 });
    expect(doc.expandRangeToSameAttributes(8, { link: "x" })).toEqual({ start: 7, end: 10 });
    expect(doc.expandRangeToSameAttributes(3, { link: "x" })).toEqual({ start: -1, end: -1 });
  });
});

describe("of equal letters side by side", () => {
  test.each([
    { name: "the one before the caret is new", from: "aab", to: "aaab", caret: 1, change: [{ insert: "a" }] },
    { name: "the one behind the caret is gone", from: "aab", to: "ab", caret: 0, change: [{ delete: 1 }] },
    { name: "the last is taken without a caret", from: "aab", to: "aaab", change: [{ retain: 2 }, { insert: "a" }] },
    {
      name: "those typed over others are new",
      from: "a cat",
      to: "a cow",
      caret: 5,
      typed: 3,
      change: [{ retain: 2 }, { insert: "cow" }, { delete: 3 }],
    },
  ])("$name", ({ from, to, caret, typed, change }) => {
    expect(text(from).diff(text(to), caret, typed).toOps()).toEqual(change);
  });
});

describe("split", () => {
  test.each([
    [0, "", "abcd"],
    [1, "a", "bcd"],
    [2, "ab", "cd"],
    [4, "abcd", ""],
    [-1, "abcd", ""],
  ])("at %i", (offset, left, right) => {
    const parts = text(run("ab", BOLD), "cd").split(offset);
    expect(parts.map((part) => part.toPlainText())).toEqual([left, right]);
  });

  test("refuses an offset beyond the end", () => {
    expect(() => text("ab").split(3)).toThrow('invalid split offset: 3, [{"insert":"ab"}]');
  });

  test("lays carets into the text, the local one first and in the look of the run that it cuts", () => {
    const caret = (offset: number, userId?: string): CaretRecord => ({ containerId: "", blockId: "", offset, userId });
    const pieces = text(run("abc", BOLD), "d").splitByCarets([caret(3, "ann"), caret(3, "bob"), caret(1)]);
    const shown = pieces.map((piece) =>
      piece instanceof RichTextDocument ? piece.toPlainText() : (piece.userId ?? piece.attributes),
    );
    expect(shown).toEqual(["a", BOLD, "bc", "bob", "ann", "d"]);
  });
});

describe("changes", () => {
  test("one that reaches past the end is refused and leaves the text alone", () => {
    const doc = text("ab");
    expect(() => doc.compose(RichTextOperations.createDeleteOp(1, 5))).toThrow(InvalidDocumentError);
    expect(doc.toOps()).toEqual([run("ab")]);
  });

  test("a caret moves behind an insertion at it, and to the start of a deletion around it", () => {
    expect(text("abcdef").composeWithCaret(RichTextOperations.createInsertOp(3, "xy"), 3)).toBe(5);
    expect(text("abcdef").composeWithCarets(RichTextOperations.createDeleteOp(1, 3), [3, 6, -1])).toEqual([1, 3, -1]);
  });

  test("a box put next to a space is inserted, not made of that space", () => {
    expect(
      text("a b")
        .diff(text("a", box(), " b"))
        .toOps(),
    ).toEqual([{ retain: 1 }, box()]);
  });

  test("empty runs of a stored text don't derail a change", () => {
    const stored = text("", run("ab", BOLD), "", "cd");
    const wanted = text(run("ab", BOLD), "cxd");
    expect(stored.compose(stored.diff(wanted)).toOps()).toEqual(wanted.toOps());
  });

  test("single steps do what the whole change does", () => {
    const change = new RichTextOperations([{ retain: 2 }, { delete: 1 }, { retain: 3 }, { insert: "x" }]);
    const steps = change.splitToSingleOpOps();
    expect(steps.map((step) => [step.getOffset(), step.isDeleteOpOnly(), step.isInsertOpOnly()])).toEqual([
      [2, true, false],
      [5, false, true],
    ]);
    expect(steps.reduce((doc, step) => doc.compose(step), text("abcdefgh")).toPlainText()).toBe("abdefxgh");
  });

  test("the shared document's type gets from a difference to the same text, and no input is written to", () => {
    let seed = 7;
    const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
    const pieces = [run("a"), run(" "), run("😀"), run("😁", BOLD), run("bc", { link: "x" }), box("_1"), box("_2")];
    const randomRuns = () => Object.freeze(pieces.filter(() => random(2)).sort(() => random(3) - 1));
    for (const piece of pieces) Object.freeze(Object.freeze(piece).attributes);
    for (let round = 0; round < 300; round++) {
      const [from, to] = [text(...randomRuns()), text(...randomRuns())];
      const result = new RichTextDocument(RichTextType.apply(from.toOps(), from.diff(to).toOps()));
      expect(result.autoMerge().toOps()).toEqual(to.autoMerge().toOps());
    }
  });
});

describe("styles", () => {
  test("leave boxes alone and end in normal form", () => {
    const styled = text(run("a", BOLD), "b", box(), "c").applyStyle(0, 4, "style-bold", true);
    expect(styled.toOps()).toEqual([run("ab", BOLD), box(), run("c", BOLD)]);
  });

  test("clearing keeps links and comment marks", () => {
    const kept = { link: "x", "comment-_a": "_A" };
    const doc = text(run("a", { ...kept, ...BOLD, "inline-style-color": "red" }), run("b", BOLD));
    expect(doc.removeAllStyles().toOps()).toEqual([run("a", kept), run("b")]);
  });

  test.each([
    [{ "style-color-1": true, "inline-style-color": "red" }, "style-color-3", true, { "style-color-3": true }],
    [{ "style-color-1": true, "style-bg-color-1": true }, "style-color-3", null, { "style-bg-color-1": true }],
    [{ "style-bg-color-12": true }, "style-bg-color-1", true, { "style-bg-color-1": true }],
    [{ "style-super": true }, "style-sub", true, { "style-sub": true }],
    [{}, "inline-style-font-size", "9px", { "inline-style-font-size": "9px" }],
  ])("%j with %s set to %j", (before, style, value, after) => {
    expect(withStyle(text(run("a", before)), 0, 1, style, value).toOps()).toEqual([run("a", after)]);
  });
});

describe("find and replace", () => {
  test.each([
    ["abab", "AB", [0, 2]],
    ["aaa", "aa", [0]],
    ["a.c abc", "a.c", [0]],
    ["İİ ab", "ab", [3]],
    ["İzmir", "izmir", [0]],
    ["ΟΔΟΣΑ", "οδος", [0]],
    ["a\u00a0b a b", "a b", [0, 4]],
    ["a b a\u00a0b", "a\u00a0b", [4]],
    ["10\u00a0km a day", " ", [5, 7]],
    ["abc", "", []],
  ])("%s holds %s at %j", (content, search, starts) => {
    expect(text(content).findAll(search)).toEqual(starts.map((start) => ({ start, end: start + search.length })));
  });

  test("an accent may be a character of its own", () => {
    const [one, two] = ["Müll, 회의", "Müll, 회의".normalize("NFD")];
    expect(text(two).replaceAll("müll", "x").replaceAll("회의", "y").toPlainText()).toBe("x, y");
    expect(text(one).replaceAll(two, "x").toPlainText()).toBe("x");
  });

  test("a replacement looks like the first unit it replaces, and a box is no space", () => {
    const counter = { count: 0 };
    const doc = text(run("İa", BOLD), " b a", box(), "b A B");
    expect(doc.replaceAll("a b", "x", counter).toOps()).toEqual([run("İx", BOLD), run(" a"), box(), run("b x")]);
    expect(counter.count).toBe(2);
  });
});
