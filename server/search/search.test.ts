import { expect, test } from "vitest";
import { measureGrowth } from "../../base/testing/measureGrowth.ts";
import { TestNote } from "../testing/TestNote.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";
import { documentLines } from "./documentLines.ts";
import { markdownText } from "./markdownText.ts";
import { pageText } from "./pageText.ts";

const server = await serveThisFile();
const [ann, bob] = await Promise.all([server.signUp(), server.signUp()]);

const search = (query: string, kbGuid = ann.kbGuid) =>
  ann.get<{ title: string; highlight: object }[]>(`/ks/note/search/${kbGuid}?ss=${encodeURIComponent(query)}`);

const PAGES = {
  Groceries: "<p>Buy apples, and a notebook for the garden</p>",
  Garden: "<p>Plant ap<b>ple</b>s at the café, 100% sure</p>",
  城市: "<p>适合步行的街道，要短。Learn C++ too</p>",
  长城: "<p>春眠不觉晓处处闻啼鸟夜来风雨声花落知多少</p>",
  Chores: "<p>Anna’s turn, don't wait</p>",
  "Öl-Wechsel": "<p>Кое-что à l’École, И/Или, Ä&amp;Ö</p>",
  Scripts: `<p>ไปโรงเรียน यह दान है كَتَبَ Ёлка Άνθρωπος ISPARTA ${"회의록".normalize("NFD")} 1️⃣First</p>`,
  Hindi: "<p>माँ का फ़ोन</p>",
  会議: "<p>１２月のＮＨＫ、午後3時</p>",
  Khmer: "<p>ព្រះ\u200Bរាជា\u200Bណាចក្រ\u200Bកម្ពុជា</p>",
  Burmese: "<p>လွတ်လပ်ခွင့\u103Aများရှိသည်</p>",
  Addresses: "<p>Łódź, Tromsø, Hauptstraße, Đà Lạt</p>",
  Markup: "<p>Write &lt;em&gt;stress&lt;/em&gt;</p><script>hidden()</script>",
};
for (const [title, html] of Object.entries(PAGES)) await TestNote.create(ann, { title, html });
const markdown =
  "<body>\n    <pre># Trip\n\nSome **bold** plans ![image](index_files/72a42f6a.png)\n\n- not \\- a &lt;kbd>list&lt;/kbd> &amp;amp; more</pre>";
await TestNote.create(ann, { title: "Trip.md", type: "lite/markdown", html: markdown });
await TestNote.create(ann, {
  title: "README.md",
  type: "lite/markdown",
  html: "<pre>---\ntags: [mammals, sea]\n---\n\n# Walrus manual\n\nHow to feed them</pre>",
});
await TestNote.create(bob, { title: "Garden of somebody else" });
await (await TestNote.create(ann, { title: "Garden in the trash" })).delete();

test.each([
  ["garden", ["Garden", "Groceries"]],
  ["春眠不觉晓处处闻啼鸟夜来风雨声花落", ["长城"]],
  ["春眠不觉晓处处闻啼鸟夜来风雨声草木", []],
  ["APPLES buy", ["Groceries"]],
  ["plant apples", ["Garden"]],
  ["groc", ["Groceries"]],
  ["book", ["Groceries"]],
  ["cafe", ["Garden"]],
  ["步行", ["城市"]],
  ["街", ["城市"]],
  ["步行learn", ["城市"]],
  ["道要", []],
  ["行步", []],
  ["c++", ["城市"]],
  ["%", ["Garden"]],
  ["“plant apples”", ["Garden"]],
  ["(garden) apples:", ["Garden", "Groceries"]],
  ['buy, "apples"?', ["Groceries"]],
  ["「步行」", ["城市"]],
  ["(c++)", ["城市"]],
  ["anna's", ["Chores"]],
  ["don’t", ["Chores"]],
  ["plant – apples", ["Garden"]],
  ["öl-wechsel", ["Öl-Wechsel"]],
  ["кое-что l'école", ["Öl-Wechsel"]],
  ["и/или ä&ö", ["Öl-Wechsel"]],
  ['ä"ö', ["Öl-Wechsel"]],
  ["e\u0301cole", ["Öl-Wechsel"]],
  ["เรียน", ["Scripts"]],
  ["दान", ["Scripts"]],
  ["मां फोन", ["Hindi"]],
  ["दिन", []],
  ["كتب", ["Scripts"]],
  ["елка ανθρωπος ısparta", ["Scripts"]],
  ["회의", ["Scripts"]],
  ["first", ["Scripts"]],
  ["lodz tromso", ["Addresses"]],
  ["HAUPTSTRASSE", ["Addresses"]],
  ["da lat", ["Addresses"]],
  ["12月 nhk", ["会議"]],
  ["３時", ["会議"]],
  ["រាជាណាចក្រ", ["Khmer"]],
  ["ព្រះរាជាណាចក្រកម្ពុជា", ["Khmer"]],
  ["လွတ်လပ်ခွင့်များရှိသည်", ["Burmese"]],
  ['" OR *', []],
  ["hidden", []],
  ["bold plans", ["Trip.md"]],
  ["manual", ["README.md"]],
  ["mammals", ["README.md"]],
  ["72a42f6a", []],
  ["  ", []],
])('"%s" finds %j', async (query, titles) => {
  expect((await search(query)).map((hit) => hit.title)).toEqual(titles);
});

test.each([
  ["城 步行", { title: "<em>城</em>市", text: "适合<em>步行</em>的街道，要短。Learn C++ too" }],
  ["处 觉晓处", { text: "春眠不<em>觉晓处</em><em>处</em>闻啼鸟夜来风雨声花落知多少" }],
  ["cafe", { text: "Plant apples at the <em>café</em>, 100% sure" }],
  ["anna's", { text: "<em>Anna’s</em> turn, don't wait" }],
  ["كتب елка", { text: "…यह दान है <em>كَتَبَ</em> <em>Ёлка</em> Άνθρωπος ISPARTA 회의록 1️⃣First" }],
  ["मां फोन", { text: "<em>माँ</em> का <em>फ़ोन</em>" }],
  ["द", { text: "ไปโรงเรียน यह <em>दा</em>न है كَتَبَ Ёлка Άνθρωπος ISPARTA 회의록 1️⃣First" }],
  ["12 nhk ３", { text: "<em>１２</em>月の<em>ＮＨＫ</em>、午後<em>3</em>時" }],
  ["lodz hauptstrasse", { text: "<em>Łódź</em>, Tromsø, <em>Hauptstraße</em>, Đà Lạt" }],
  ["plans", { text: "Trip Some bold <em>plans</em> not - a list & more" }],
  ["stress", { text: "Write <\u2060em><em>stress</em><\u2060/em>" }],
])('the hits of "%s" are marked, and nothing else', async (query, highlight) => {
  expect((await search(query))[0]?.highlight).toEqual(highlight);
});

test("follows changes, and gives at most 50 hits", async () => {
  const kbGuid = await ann.createGroup();
  const note = await TestNote.create(ann, { title: "before", html: "stays" }, kbGuid);
  await note.upload({ title: "after" });
  expect([await search("before", kbGuid), await search("after stays", kbGuid)]).toMatchObject([
    [],
    [{ title: "after" }],
  ]);

  await Promise.all(Array.from({ length: 51 }, () => TestNote.create(ann, { title: "many" }, kbGuid)));
  expect(await search("many", kbGuid)).toHaveLength(50);
});

test.each([
  ["<head><title>T</title><style>p{}</style></head><p>a</p><p>b</p>", "a b"],
  ["a<!-- <p>b</p> -->c", "ac"],
  ["1 < 2 &amp;lt; &#x4e2d;&#25991; &#99999999; &what;", "1 < 2 &lt; 中文 &#99999999; &what;"],
  ["a<script>never closed", "a"],
])("the text of the page %s", (html, text) => {
  expect(pageText(html).replaceAll(/\s+/g, " ").trim()).toBe(text);
});

test("the abstract of a Markdown note begins below its fields and its first heading", async () => {
  const notes = await ann.changes("note");
  expect(notes.find(({ title }) => title === "README.md")?.abstractText).toBe("How to feed them");
});

test("a Markdown text is read without its signs, and keeps what only looks like one", () => {
  const source = [
    "[![logo](a.png)](https://a.example/b_(c)) See [the **docs**](d.md) for `a*b`, snake_case and _this_",
    "",
    "> - [x] git checkout <branch>, 2 * 3 <kbd>Esc</kbd><br>",
    "| Price | - 12 € |",
    "|:--|--:|",
    "```js",
    "x = a[0] * *p;",
    "```",
    "[ref]: https://a.example",
    "open /_next/static, then _this_",
  ];
  const { lines } = markdownText(source.join("\n"));
  expect(lines.map((line) => line.replaceAll(/\s+/g, " ").trim())).toEqual([
    "See the docs for a*b, snake_case and this",
    "git checkout <branch>, 2 * 3 Esc",
    "Price - 12 €",
    "x = a[0] * *p;",
    "open /_next/static, then this",
  ]);
});

test("the text of a document is in reading order, whatever damage it has", () => {
  const text = (insert: unknown) => ({ text: [{ insert }] });
  const box = (attributes: object) => ({ insert: " ", attributes: { box: true, ...attributes } });
  const mention = { text: [{ insert: "Ask" }, box({ type: "br" }), box({ text: "Maya" })] };
  const card = { embedType: "office", embedData: { fileName: "Lease.pdf" } };
  const picture = { embedType: "image", embedData: { fileName: "image.png" } };
  const link = { text: [box({ type: "file", fileName: "Tax.docx" }), box({ type: "file", fileName: 1 })] };
  const document = {
    blocks: [{ ...text("Title"), heading: 1 }, { children: ["_a", "_b", "_missing"] }, null, text({}), mention, link],
    _a: [text("cell 1"), { children: ["_a"] }],
    _b: [text("cell 2"), card, picture],
  };
  const { lines, ...others } = documentLines(document);
  expect(lines.filter(Boolean)).toEqual(["Title", "cell 1", "cell 2", "Ask Maya"]);
  expect(others).toEqual({ startsWithTitle: true, unread: ["Lease.pdf", "Tax.docx"] });
});

test.each([
  ["x ", "*"],
  ["<", "b-"],
])("a Markdown line of %j and thousands of %j is read in a time by its length", async (start, part) =>
  expect(await measureGrowth((text) => markdownText(start + text), part, 10_000)).toBeLessThan(4),
);
