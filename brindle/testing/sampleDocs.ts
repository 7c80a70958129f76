import { type DocBlock, type DocData, genId } from "../../commons/index.ts";
import type { EMBED_TYPE } from "../src/interface/enums.ts";
import { parseLines } from "./notation.ts";

const WORDS =
  "the harbour lay still under a low sky while we counted crates and wrote down what the tide had left".split(" ");

/**
 * Containers are spread onto the document itself, beside `blocks`, under the ids that a parent
 * block lists in `children`.
 */
function toDoc(lines: (string | DocBlock)[], containers: Record<string, DocBlock[]> = {}): DocData {
  return { blocks: parseLines(lines).map(({ block }) => block), comments: {}, meta: {}, ...containers };
}

export function paragraphText(index: number): string {
  // Steps of 3 through the 20 words reach 12 different positions, and 7 more per paragraph shifts
  // the start. Index 0 begins "the still low we", index 1 "sky counted wrote the". The starting
  // word recurs after 20 paragraphs, so the number in front is what tells them apart.
  const words = Array.from({ length: 12 }, (_, at) => WORDS[(index * 7 + at * 3) % WORDS.length]);
  return `Paragraph ${index + 1}: ${words.join(" ")}.`;
}

export function createLongDoc(blockCount: number): DocData {
  // The text goes in without the notation, so nothing in it is read as a sign or a prefix.
  const blocks = Array.from({ length: blockCount }, (_, index) => ({
    id: genId(),
    type: "text",
    text: [{ insert: paragraphText(index) }],
    quoted: false,
  }));
  return { blocks, comments: {}, meta: {} };
}

/**
 * The indented numbers form a list of their own at level 2, and "2. Drop the anchor" then
 * continues the outer one. The empty line becomes a paragraph without text.
 */
const WRITING = [
  "# Harbour notes",
  "Plain text with **bold**, __italic__, ++underlined++, ~~struck~~, `code` and a [link](https://example.com/tides).",
  "## Lists",
  "- Rope",
  "  - Hemp",
  "    - Three strands",
  "- Canvas",
  "### In order",
  "1. Sound the depth",
  "  1. At the bow",
  "  2. At the stern",
  "2. Drop the anchor",
  "",
  "[x] Count the crates",
  "[ ] Write to the pilot",
  "> The tide waits for nobody.",
  "> 潮水不等人。潮は人を待たない。",
];

export function createWritingDoc(): DocData {
  return toDoc([...WRITING, ""]);
}

const FILE = { src: "a1.bin", width: 320, height: 200, fileName: "chart.bin", fileSize: 12, fileType: "text/plain" };
/**
 * The `Record` type makes the compiler ask for sample data for each embed type. Blocks hold these
 * objects by reference, so a change to one document's `embedData` would show in documents created
 * later.
 */
const EMBED_DATA: Record<EMBED_TYPE, object> = {
  image: { src: "a1.png|b2.png", "0123456789abcdef0123456789abcdef_width": 120 },
  audio: FILE,
  video: FILE,
  office: { ...FILE, previewType: "card" },
  webpage: { ...FILE, src: "https://example.com/", customType: "normal" },
  chartjs: { ...FILE, src: "callback:tides" },
  drawio: { src: "c3.svg", xml: "<diagram/>", xmlSvg: "" },
  mermaid: { mermaidText: "graph TD; A-->B", src: "" },
  plantuml: { plantumlText: "A -> B", src: "" },
  flowchart: { flowchartText: "st=>start: Go" },
  math: { mathjaxText: "e^{i\\pi}" },
  snapshot: { doc: '{"blocks":[]}' },
  toc: {},
  hr: {},
};

/** Every type of block, embed and box that a note can hold, and some that none should. */
export function createEveryTypeDoc(): DocData {
  // `fields` is spread last, so a caller can replace the defaults.
  const block = (type: string, fields: object): DocBlock => ({ id: genId(), type, quoted: false, ...fields });
  const text = (insert: string, fields: object = {}) => block("text", { text: [{ insert }], ...fields });
  // A box occupies one space in the text, the same shape that `parseText` gives to a box in the
  // notation.
  const box = (type: string, fields: object) => ({
    insert: " ",
    attributes: { box: true, id: genId(), type, created: 1, ...fields },
  });
  // Shared by the three tables below, which override what differs. In the first, a cell two
  // columns wide and two single cells fill the 2 by 2 grid.
  const table = { text: [], rows: 2, cols: 2, colsWidth: [120, 200], noBorder: false, hasRowTitle: true };
  const lines = [
    ...WRITING,
    block("heading", { text: [{ insert: "Level seven" }], heading: 7, headingCollapsed: false }),
    text("Centred and indented", { align: "center", padding: 2, styles: ["style-note"], inlineStyle: "color: teal" }),
    text("Locked", { lock: { userId: "bob", displayName: "Bob", locked: 1, password: "0".repeat(32) } }),
    text("Commented, and from a newer version", { comments: ["_comment1"], mood: { of: "calm" } }),
    text("  Two  blanks,\u00A0a hard one, an emoji 🌊 and <b>markup</b> "),
    block("text", {
      text: [
        {
          insert: "Coloured",
          attributes: { "style-color-3": true, "style-bg-color-5": true, "inline-style-font-size": "20px" },
        },
        { insert: " marked", attributes: { "comment-_comment1": "_comment1", reviewer: "bob" } },
        { insert: " relative", attributes: { link: "../up" } },
        { insert: " hostile", attributes: { link: "javascript:alert(1)" } },
        box("mention", { text: "Bob", mentionId: "bob", iconUrl: "" }),
        box("tag", { tag: "sea" }),
        box("wiki-link", { name: "Tides", linkId: "n1" }),
        box("math", { tex: "x^2" }),
        box("br", {}),
        box("compass", { bearing: 270 }),
      ],
    }),
    block("table", {
      ...table,
      children: ["_cell0001", "_cell0002", "_cell0003"],
      _cell0001_colSpan: 2,
      _cell0001_rowSpan: 1,
    }),
    block("code", {
      text: [],
      children: ["_code0001"],
      language: "js",
      disableWrap: false,
      code: "let depth;\n  sound();",
    }),
    ...Object.entries(EMBED_DATA).map(([embedType, embedData]) =>
      block("embed", { embedType, embedData, align: "center" }),
    ),
    { id: genId(), type: "kanban", columns: [1, 2] },
    { id: genId(), type: "embed", embedType: "hologram", embedData: { depth: 3 } },
    block("table", { ...table, rows: 1, children: ["_missing1", "_missing2"] }),
    block("table", { ...table, children: ["_cell0004"] }),
    "The end",
  ];
  // The keys must equal the ids in `children` above. `_missing1` and `_missing2` have no entry
  // here, and the lines of `_code0001` repeat the `code` field of their block.
  const doc = toDoc(lines, {
    _cell0001: [text("Tide table")],
    _cell0002: [text("High")],
    _cell0003: [text("06:12"), text("18:40")],
    _cell0004: [text("Alone in a grid of four")],
    _code0001: ["let depth;", "  sound();"].map((insert) => block("code-line", { text: [{ insert }] })),
  });
  const author = { userId: "bob", displayName: "Bob", avatarUrl: "", created: 1, modified: 1 };
  // A comment is a small document with its author's fields added. Its key is the id that the
  // commented block and the marked run refer to.
  doc.comments._comment1 = {
    ...toDoc(["Is it?"]),
    ...author,
    id: "_comment1",
    groupId: "_comment1",
    abstract: "marked",
  };
  return { ...doc, authors: ["bob"], commentators: [{ userId: "bob" }] };
}
