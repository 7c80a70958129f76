import { Document, Footer, Header, ImageRun, Packer, Paragraph } from "docx";
import { strFromU8, unzipSync } from "fflate";
import { describe, expect, test } from "vitest";
import type { DocBlock, DocData, TextAttributes } from "../doc/DocData.ts";
import { imageKey, md5Hex } from "../doc/imageKey.ts";
import { fromBase64ToUint8Array } from "../support/base64.ts";
import type { DocxExportOptions, Picture } from "./DocxExportOptions.ts";
import { getDefaultDocXTemplate } from "./getDefaultDocXTemplate.ts";
import { writeDocx } from "./writeDocx.ts";

/** Only the head of a PNG, which is all that is read. */
function png(width: number, height: number): Uint8Array {
  const bytes = fromBase64ToUint8Array("iVBORw0KGgoAAAANSUhEUgAAAAAAAAAACAYAAAA=");
  new DataView(bytes.buffer, bytes.byteOffset).setUint32(16, width);
  new DataView(bytes.buffer, bytes.byteOffset).setUint32(20, height);
  return bytes;
}

const PICTURES: Record<string, Picture> = {
  a: png(400, 300),
  b: png(600, 400),
  tall: png(400, 2000),
  fine: { bytes: png(600, 400), pixelRatio: 3 },
  junk: Uint8Array.of(1, 2, 3),
};

const text = (insert: string, attributes?: TextAttributes): DocBlock => ({
  id: "t",
  type: "text",
  text: [{ insert, attributes }],
});
const embed = (embedType: string, embedData: object): DocBlock => ({ id: "e", type: "embed", embedType, embedData });
const item = (fields: object): DocBlock => ({ ...text("i"), type: "list", level: 1, ...fields });

async function write(blocks: DocBlock[], containers: object = {}, options: Partial<DocxExportOptions> = {}) {
  const data: DocData = { blocks, comments: {}, ...containers };
  const before = structuredClone(data);
  const readImage = async (_appId: string, _docId: string, source: string) => PICTURES[source];
  const blob = await writeDocx({ appId: "kb", docId: "doc", data, md5: md5Hex, readImage, ...options });
  expect(data).toEqual(before);
  const parts = unzipSync(new Uint8Array(await blob.arrayBuffer()));
  const part = (name: string) => strFromU8(parts[`word/${name}`] ?? new Uint8Array());
  return { parts, part, body: part("document.xml").replace(/^.*<w:body>/s, "") };
}

const all = (xml: string, pattern: RegExp) => [...xml.matchAll(pattern)].map((match) => match.slice(1).join(" "));
const textsOf = (xml: string) => all(xml, /<w:t [^>]*>([^<]*)</g);
const pictureSizes = (xml: string) =>
  [...xml.matchAll(/<wp:extent cx="(\d+)" cy="(\d+)"/g)].map((match) =>
    match.slice(1).map((emu) => Math.round(Number(emu) / 9525)),
  );

describe("text", () => {
  test.each<[TextAttributes, string]>([
    [{ "inline-style-font-size": "18px" }, '<w:sz w:val="27"/>'],
    [{}, '<w:sz w:val="21"/>'],
    [{ "style-color-3": true, "inline-style-color": "red" }, '<w:color w:val="2ea121"/>'],
    [{ "style-bg-color-6": true }, '<w:highlight w:val="lightGray"/>'],
    [{ "inline-style-color": "red", inlineStyle: "Color: #A1b; x" }, '<w:color w:val="aa11bb"/>'],
    [{ "inline-style-background-color": "rgb(1, 2,255)" }, 'w:fill="0102ff"'],
    [{ "inline-style-color": "#nonsense", "style-code": true }, '<w:rStyle w:val="InlineCode"/>'],
    [{ box: true, type: "mention", text: "Ann" }, "> @Ann <"],
    [{ box: true, type: "br" }, "<w:br/>"],
  ])("with %j", async (attributes, xml) => {
    expect((await write([text(" ", attributes)], {}, { defaultFontSize: { normal: 14 } })).body).toContain(xml);
  });

  test("loses only the characters that would make the file unreadable", async () => {
    expect(textsOf((await write([text("中\u0000文\u000b😀\ud83d<\tb")])).body)).toEqual(["中文😀&lt;", "b"]);
  });

  test("links get a scheme, and keep one that can be opened; what is no address is text", async () => {
    const links = ["notes/page", "//files/x.png", "mailto:a@b.c", "file:///etc", "http://[", "#part", "http://h/a b"];
    const { part } = await write(links.map((link) => text("x", { link })));
    expect(all(part("_rels/document.xml.rels"), /Target="([^"]*)" TargetMode/g)).toEqual([
      "https://notes/page",
      "https://files/x.png",
      "mailto:a@b.c",
      "https://file:///etc",
      "http://h/a%20b",
    ]);
  });

  test("stands for what Word cannot hold, and for what the caller replaces", async () => {
    const blocks = [
      embed("image", { src: "a", exportSpec: [{ type: "text", data: "Failed" }] }),
      embed("video", { src: "v" }),
      embed("toc", {}),
      embed("office", {}),
      text(" ", { box: true, type: "file" }),
      { ...text("by"), text: [{ insert: "by" }, { insert: " ", attributes: { box: true, type: "calendar" } }] },
      { ...text("old"), type: "heading", heading: 1 },
    ];
    const { body } = await write(
      blocks,
      {},
      {
        getDocByBlock: async (_appId, _docId, block) =>
          block.embedType === "office" ? { blocks: [text("sheet")], comments: {} } : undefined,
        getTextsByBox: async ({ attributes }) => [{ insert: String(attributes?.type) }],
      },
    );
    expect(textsOf(body)).toEqual(["Failed", "[视频暂不支持导出]", "sheet", "file", "by", " ", "calendar", "old"]);
  });
});

test("every list counts by itself, from its own start", async () => {
  const five = { groupId: "a", ordered: true, start: 5, level: 2 };
  const { body, part } = await write([
    item(five),
    item({ groupId: "b", checkbox: "checked" }),
    item({ groupId: "b", checkbox: "unchecked" }),
    item({ ...five, start: 6 }),
  ]);
  const ids = all(body, /<w:numId w:val="(\d+)"/g);
  expect([new Set(ids).size, ids[3]]).toEqual([3, ids[0]]);
  expect(part("numbering.xml")).toMatch(/w:ilvl="1"[^>]*><w:start w:val="5"\/><w:numFmt w:val="lowerLetter"/);
});

test("a list of ten items has room for its numbers", async () => {
  const items = (groupId: string, count: number) =>
    Array.from({ length: count }, (_each, index) => item({ groupId, ordered: true, start: index + 1 }));
  const { part } = await write([...items("a", 9), ...items("b", 10)]);
  const lists = part("numbering.xml").split("<w:abstractNum ").slice(-2);
  expect(lists.map((list) => all(list, /w:left="(\d+)" w:hanging="(\d+)"/g))).toEqual([["431 288"], ["431 431"]]);
});

describe("pictures", () => {
  test.each([
    [
      "three that are too wide",
      { src: "a|a|a" },
      [
        [197, 148],
        [197, 148],
        [197, 148],
      ],
    ],
    ["one that is drawn finer than it shows", { src: "fine" }, [[174, 116]]],
    ["one with only a stored width", { src: "b", [imageKey("b", "width")]: 300 }, [[261, 174]]],
    ["one that is taller than the page", { src: "tall" }, [[156, 780]]],
  ])("are fitted: %s", async (_name, embedData, sizes) => {
    expect(pictureSizes((await write([embed("image", embedData)])).body)).toEqual(sizes);
  });

  test("that are missing or no pictures become links", async () => {
    const { body } = await write([embed("image", { src: "gone|a|junk" })]);
    expect([pictureSizes(body), textsOf(body)]).toEqual([[[348, 261]], ["gone", "junk"]]);
  });

  test("stand in the file as they are, and each once", async () => {
    const { parts } = await write([embed("image", { src: "a|b" }), embed("image", { src: "a" })]);
    const files = Object.keys(parts).filter((name) => name.endsWith(".png"));
    expect(files.map((name) => parts[name])).toEqual([png(400, 300), png(600, 400)]);
  });
});

describe("a table", () => {
  const table = {
    id: "x",
    type: "table",
    rows: 2,
    cols: 3,
    children: ["_a", "_b", "_c", "_d"],
    _a_colSpan: 2,
    _b_rowSpan: 2,
  };
  const cells = {
    _a: [embed("image", { src: "a" })],
    _b: [text("b")],
    _c: [text("c")],
    _d: [item({ text: [{ insert: "d" }] })],
  };

  test("keeps spans, widths, shading and alignment, and fits pictures into its cells", async () => {
    const look = { _a_background: "style-bg-color-3", _c_align: "right", _d_align: "right" };
    const { body } = await write([{ ...table, colsWidth: [120, 80, 0], isStripeStyle: true, ...look }], {
      ...cells,
      _c: [{ ...text("c"), align: "left" }],
    });
    expect(all(body, /<w:gridCol w:w="(\d+)"/g)).toEqual(["1800", "1200", "1500"]);
    expect(body).toContain('w:w="3000"/><w:gridSpan w:val="2"/>');
    expect(all(body, /<w:vMerge w:val="(\w+)"/g)).toEqual(["restart", "continue"]);
    expect(all(body, /w:fill="(\w+)"/g)).toEqual(["ceefc5", "F5F8FB", "F5F8FB"]);
    expect(all(body, /<w:jc w:val="(\w+)"/g)).toEqual(["center", "left", "right"]);
    expect(pictureSizes(body)).toEqual([[157, 117]]);
  });

  test.each([
    ["one as wide as the paper", [500, 500, 1000], [2340, 2340, 4680]],
    ["one that reaches into the margin", [240, 240, 240], [3120, 3120, 3120]],
    ["one without widths", undefined, [3120, 3120, 3120]],
  ])("fills the room between the margins: %s", async (_name, colsWidth, twips) => {
    const { body } = await write([{ ...table, colsWidth }], cells);
    expect(all(body, /<w:gridCol w:w="(\d+)"/g).map(Number)).toEqual(twips);
  });

  test.each([
    [
      "but not as an address",
      ["Quantity", "序号和名称", "https://a.example/", "01/02/2027"],
      [32, 40, 70, 66],
      [1365, 600, 1485, 1560],
    ],
    ["while there is room", ["Responsibilities", "b", "c", "d"], [100, 100, 400, 400], [2325, 783, 3132, 3132]],
    [
      "but not into the margin",
      ["Vegetables", "Quantity", ...Array.from({ length: 2 }, () => "Responsibilities".repeat(2))],
      undefined,
      [1605, 1365, 3195, 3195],
    ],
  ])("has columns as wide as their longest words: %s", async (_name, words, colsWidth, twips) => {
    const children = words.map((_word, col) => `_${col}`);
    const contents = Object.fromEntries(words.map((word, col) => [`_${col}`, [text(word)]]));
    const { body } = await write([{ id: "x", type: "table", rows: 1, cols: 4, children, colsWidth }], contents);
    expect(all(body, /<w:gridCol w:w="(\d+)"/g).map(Number)).toEqual(twips);
  });

  test("has room for a mentioned name, and for an item without a level", async () => {
    const name = text(" ", { box: true, type: "mention", text: "Bartholomew" });
    const contents = { _0: [name], _1: [{ ...text("bread"), type: "list" }] };
    const table = { id: "x", type: "table", rows: 1, cols: 2, children: ["_0", "_1"], colsWidth: [40, 100] };
    const { body } = await write([table], contents);
    expect(all(body, /<w:gridCol w:w="(\d+)"/g)).toEqual(["1935", "1500"]);
  });

  test.each([
    ["a cell too many", { cols: 2 }],
    ["a cell too few", { rows: 3 }],
    ["no content for a cell", { children: ["_a", "_gone", "_b", "_c", "_d"] }],
    ["no size", { rows: undefined, cols: undefined }],
  ])("with %s keeps its texts", async (_name, damage) => {
    const { body } = await write([{ ...table, ...damage }], cells);
    expect(textsOf(body)).toEqual(["b", "c", "d"]);
  });
});

describe("a template", () => {
  test("that is built in defines every style that the body names", async () => {
    const headings = [1, 2, 3, 4, 5, 6, 7, 8].map((heading) => ({ ...text("h"), heading }));
    const others = [
      item({}),
      text("l", { link: "x" }),
      text("c", { "style-code": true }),
      { id: "c", type: "code", children: ["_c"] },
    ];
    const { body, part } = await write(
      [...headings, ...others],
      { _c: [text("x")] },
      { template: getDefaultDocXTemplate() },
    );
    const used = new Set(all(body, /<w:[pr]Style w:val="(\w+)"/g));
    expect(used.size).toBe(12);
    expect(all(part("styles.xml"), /w:styleId="(\w+)"/g)).toEqual(expect.arrayContaining([...used]));
  });

  test("brings its headers and footers with their pictures", async () => {
    const logo = new ImageRun({ type: "png", data: png(9, 9), transformation: { width: 9, height: 9 } });
    const headers = { first: new Header({ children: [new Paragraph({ children: [logo] })] }) };
    const footers = { default: new Footer({ children: [new Paragraph("Company")] }) };
    const sections = [{ properties: { titlePage: true }, headers, footers, children: [] }];
    const { body, part, parts } = await write(
      [text("x")],
      {},
      { template: await Packer.toArrayBuffer(new Document({ sections })) },
    );
    const targetOf = (kind: string) => {
      const [id] = all(body, new RegExp(`<w:${kind}Reference [^>]*r:id="([^"]+)"`, "g"));
      return all(part("_rels/document.xml.rels"), new RegExp(`Id="${id}"[^>]*Target="([^"]+)"`, "g")).join();
    };
    expect(textsOf(part(targetOf("footer")))).toEqual(["Company"]);
    expect(parts[`word/${all(part(`_rels/${targetOf("header")}.rels`), /Target="([^"]+)"/g).join()}`]).toEqual(
      png(9, 9),
    );
    expect(body).toContain("<w:titlePg/>");
  });

  test("that is no package fails the export", async () => {
    await expect(write([], {}, { template: Uint8Array.of(1) })).rejects.toThrow("zip");
  });
});
