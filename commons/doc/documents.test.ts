import { describe, expect, test } from "vitest";
import { getLanguageKeyByInput, getLanguageNameByInput } from "../code/languages.ts";
import { fromBase64, fromBase64ToUint8Array, toBase64URL } from "../support/base64.ts";
import { docData2Text, docData2TextWithoutTitle, getDocTitle, text2doc } from "../text/plainText.ts";
import { mergeOps, removeLastBr } from "../text/richText.ts";
import { CellGrid } from "./CellGrid.ts";
import { createDocFromTemplate, createEmptyDocWithTitle } from "./createDoc.ts";
import { isEmptyDocForAddingTemplate } from "./docChecks.ts";
import type { DocBlock, DocData, TableDocBlock, TextOp } from "./DocData.ts";
import { genId } from "./genId.ts";
import { getListNumber, resetListStart } from "./listNumbers.ts";
import { parseTable } from "./parseDoc.ts";
import { removeComments } from "./removeComments.ts";
import { repairDocument } from "./repairDocument.ts";
import { changeResourceIdToUrl, getAllResources } from "./resources.ts";

const line = (text: string | object[], fields = {}): DocBlock => ({
  id: genId(),
  type: "text",
  text: typeof text === "string" ? [{ insert: text }] : (text as TextOp[]),
  ...fields,
});
const box = (type: string, fields = {}) => ({ insert: " ", attributes: { box: true, type, ...fields } });
const embed = (embedType: string, src?: string): DocBlock => ({
  id: genId(),
  type: "embed",
  embedType,
  embedData: { src },
});
const table = (rows: number, cols: number, children: string[], spans = {}): TableDocBlock => ({
  id: "_t",
  type: "table",
  rows,
  cols,
  children,
  ...spans,
});
const docOf = (blocks: DocBlock[], containers = {}): DocData => ({ blocks, comments: {}, ...containers });

test("ids are an underscore and eight of 63 characters, all of which occur", () => {
  const ids = Array.from({ length: 2000 }, genId);
  expect(ids.filter((id) => !/^_\w{8}$/.test(id))).toEqual([]);
  expect([new Set(ids).size, new Set(ids.join("")).size]).toEqual([2000, 63]);
});

describe("a table's grid", () => {
  test("places cells round the spans", () => {
    const spanned = table(2, 3, ["a", "b", "c", "d"], { a_rowSpan: 2, d_colSpan: 2 });
    const slots: string[] = [];
    parseTable(docOf([], { a: [], b: [], c: [], d: [] }), spanned, {
      onTableCell: (_doc, _col, _row, id, virtual) => slots.push(virtual ? `(${id})` : id),
    });
    expect(slots.join(" ")).toBe("a b c (a) d (d)");
  });

  test.each([
    ["too few cells", table(2, 2, ["a", "b", "c"])],
    ["too many cells", table(1, 2, ["a", "b", "c"])],
    ["a span past the edge", table(2, 2, ["a", "b", "c"], { b_colSpan: 2 })],
    ["an absurd size", table(1e9, 1e9, ["a"])],
    ["millions of rows without a column", table(1e7, 0, ["a"])],
  ])("refuses %s", (_name, broken) => {
    expect(() => new CellGrid(broken)).toThrow(expect.objectContaining({ code: "Assert" }));
  });
});

test("repair keeps the inserts of a damaged text in a copy, and gives a sound document back as it is", () => {
  const sound = docOf([line([{ insert: "" }]), embed("hr")]);
  expect(repairDocument(sound)).toBe(sound);
  const damaged = docOf([line("fine")], {
    _cell: [line([{ insert: "a" }, { retain: 3 }, null, { insert: "" }] as object[])],
  });
  expect(repairDocument(damaged)._cell).toMatchObject([{ text: [{ insert: "a" }] }]);
  expect(damaged._cell).toHaveProperty("0.text.length", 4);
});

test("removing comments leaves no anchor and no empty record", () => {
  const runs = [
    { insert: "a", attributes: { commentId: "_c", "comment-_c": "_c" } },
    { insert: "b", attributes: { "comment-_c": "_c", link: "x" } },
  ];
  const cleaned = removeComments({ ...docOf([line(runs, { id: "_a", comments: ["_c"] })]), commentators: ["ann"] });
  expect(cleaned).toStrictEqual({
    blocks: [line([{ insert: "a" }, { insert: "b", attributes: { link: "x" } }], { id: "_a" })],
    comments: {},
    commentators: [],
  });
});

test.each([
  ["Dear {{name}}, {{date}}", "Dear Ann, {{date}}"],
  ["{{name}} and {{date", "{{name}} and {{date"],
  ["{{ name }}{{none}}{{constructor}}", "{{ name }}{{none}}{{constructor}}"],
])("the template text %s is filled", (text, filled) => {
  expect(createDocFromTemplate(docOf([line(text)]), { name: "Ann", none: 0 }).blocks[0]?.text).toEqual([
    { insert: filled },
  ]);
});

test("lists are numbered by group, and labelled by level", () => {
  const doc = docOf(["x", "y", "x"].map((groupId) => line("", { type: "list", ordered: true, groupId, start: 9 })));
  resetListStart(doc);
  expect(doc.blocks.map((block) => block.start)).toEqual([1, 1, 2]);
  expect([1, 2, 3, 4].map((level) => getListNumber(level, 29))).toEqual(["29", "ac", "xxix", "29"]);
});

test("resources are found in embeds, boxes and cells, and only names become addresses", () => {
  const doc = docOf([embed("image", "a b.png|c.png"), table(1, 1, ["_cell"]), embed("video", "https://x/v")], {
    _cell: [line([box("file", { src: "c.png" }), box("image", { src: "data:1" })])],
  });
  expect(getAllResources(doc)).toEqual(["a b.png", "c.png", "data:1", "https://x/v"]);
  changeResourceIdToUrl(doc, "//host", "T");
  expect(getAllResources(doc)).toEqual([
    "//host/resources/a%20b.png?token=T",
    "//host/resources/c.png?token=T",
    "data:1",
    "https://x/v",
  ]);
});

test("a template is offered for a title and up to four empty lines", () => {
  const withLines = (count: number) =>
    docOf([...createEmptyDocWithTitle("Title").blocks, ...Array.from({ length: count - 1 }, () => line([]))]);
  expect([withLines(4), withLines(5), docOf([line("text")])].map(isEmptyDocForAddingTemplate)).toEqual([
    true,
    false,
    false,
  ]);
});

describe("plain text", () => {
  const doc = docOf(
    [
      line("Title", { heading: 1 }),
      line("one", { type: "list", ordered: true, level: 2, start: 1 }),
      line([
        { insert: "\u2003hi " },
        box("mention", { text: "Ann" }),
        box("wiki-link", { name: " Plans" }),
        box("br"),
        { insert: "next" },
        box("calendar", { date: 1 }),
      ]),
      embed("hr"),
      embed("image", "a.png"),
      // A damaged table keeps nobody from reading the rest.
      table(1, 2, ["_cell", "_lost"]),
    ],
    { _cell: [line("cell", { type: "list", level: 1 })] },
  );

  test("has a line per block, with marks and placeholders as asked", () => {
    expect(docData2Text(doc, true, { withEmbedPlaceholder: true })).toEqual([
      "Title\n  a. one\n hi @Ann Plans next\n---\n[图片]\n• cell\n",
      ["a.png"],
    ]);
    expect(docData2Text(doc, true, { visibleTextOnly: true })).toEqual([
      "Title\none\n hi @Ann Plans next\n\n\ncell\n",
      [],
    ]);
    expect([getDocTitle(doc), docData2TextWithoutTitle(doc).slice(0, 6)]).toEqual(["Title", "a. one"]);
  });

  test("comes back from a document made of it", () => {
    expect(docData2Text(text2doc("  indented\n\nlast\n", "Title"))).toBe("Title\n  indented\n\nlast\n");
  });
});

test("runs are joined when their attributes are equal, and trailing breaks dropped", () => {
  const bold = { "style-bold": true };
  const runs = [
    { insert: "a", attributes: bold },
    { insert: "b", attributes: { ...bold } },
    { insert: "c", attributes: {} },
    { insert: "d" },
  ];
  expect(mergeOps(runs).map((run) => run.insert)).toEqual(["ab", "c", "d"]);
  expect(removeLastBr([box("br"), { insert: "a" }, box("br"), box("br")])).toHaveLength(2);
});

test.each([
  ["JS", "javascript", "JavaScript"],
  ["jsx", "javascript", "JavaScript"],
  ["bash", "bash", "Shell"],
  ["tex", "Plain Text", "Plain Text"],
  ["txt", "plain text", "Plain Text"],
])("the language %s is looked up", (input, key, name) => {
  expect([getLanguageKeyByInput(input), getLanguageNameByInput(input)]).toEqual([key, name]);
});

test("Base64 is written URL-safe and read in either alphabet", () => {
  expect(toBase64URL(new Uint8Array([0xfb, 0xff]))).toBe("-_8");
  expect([...fromBase64ToUint8Array("+/8=\n")]).toEqual([0xfb, 0xff]);
  expect(fromBase64(toBase64URL("笔记"))).toBe("笔记");
});
