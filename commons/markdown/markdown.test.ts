import { decodeHTMLStrict } from "entities";
import { describe, expect, test } from "vitest";
import type { DocBlock, DocData, TextOp } from "../doc/DocData.ts";
import { imageKey } from "../doc/imageKey.ts";
import { toBase64URL } from "../support/base64.ts";
import { outline } from "../testing/outline.ts";
import { doc2markdown } from "./doc2markdown.ts";
import { type MarkdownImportOptions, readMarkdown } from "./readMarkdown.ts";

const read = (markdown: string, options: MarkdownImportOptions = {}) =>
  readMarkdown(markdown, options, { html2Doc: () => undefined, htmlDecode: decodeHTMLStrict });

const run = (insert: string, ...styles: string[]): TextOp => ({
  insert,
  attributes: Object.fromEntries(
    styles.map((style) => (style.includes(":") ? ["link", style] : [`style-${style}`, true])),
  ),
});
const box = (type: string, fields = {}): TextOp => ({ insert: " ", attributes: { box: true, type, ...fields } });
const br = box("br");
const text = (...ops: (string | TextOp)[]): DocBlock => ({
  id: "_t",
  type: "text",
  text: ops.map((op) => (typeof op === "string" ? run(op) : op)),
});
const item = (insert: string, fields: object): DocBlock => ({
  ...text(insert),
  type: "list",
  level: 1,
  groupId: "_g",
  start: 1,
  ...fields,
});
const embed = (embedType: string, embedData = {}): DocBlock => ({ id: "_e", type: "embed", embedType, embedData });
const docOf = (blocks: DocBlock[], containers = {}): DocData => ({ blocks, comments: {}, ...containers });
const code = (language: string, ...lines: string[]) =>
  docOf([{ id: "_c", type: "code", language, children: ["_l"] }, text("after")], {
    _l: lines.map((line) => ({ ...text(line), type: "code-line" })),
  });

describe("writing", () => {
  test.each<[string, DocData, string]>([
    [
      "paragraphs and headings",
      docOf([text("a"), { ...text("h"), heading: 2 }, text("b"), text(), text("  c"), { ...text("d"), heading: 8 }]),
      "a\n\n## h\nb\n\n\n\n\u2003\u2003c\n\n###### d",
    ],
    [
      "lists",
      docOf([
        item("a", { ordered: true }),
        item("b", { level: 2, groupId: "_h" }),
        item("c", { level: 3, checkbox: "checked" }),
        item("d", { ordered: true, start: 2 }),
        item("e", { groupId: "_i", quoted: true }),
      ]),
      "1. a\n   * b\n      - [x] c\n2. d\n\n> * e",
    ],
    ["code", code("c", "int *a;"), "```cpp\nint *a;\n```\nafter"],
    [
      "embeds",
      docOf([embed("hr"), embed("math", { mathjaxText: " x " }), embed("video", { src: "v.mp4" }), embed("snapshot")]),
      "---\n$$\nx\n$$\n\n[video](v.mp4)\n\n[snapshot]",
    ],
    [
      "boxes",
      docOf([
        text(
          box("mention", { text: "a_b" }),
          box("math", { tex: "x\ny" }),
          box("wiki-link", { name: "N", linkId: "7" }),
        ),
      ]),
      "@a_b$x y$[[N id=7]]",
    ],
    [
      "a due date in full",
      docOf(
        ["due", "(", "截止："].map((before) => text(before, box("calendar", { date: new Date(2027, 0, 5).getTime() }))),
      ),
      ["due ", "(", "截止："]
        .map((before) => before + new Date(2027, 0, 5).toLocaleDateString([], { dateStyle: "medium" }))
        .join("\n\n"),
    ],
    [
      "attached files",
      docOf([
        embed("office", { src: "1.pdf", fileName: "Plan_[A].pdf" }),
        text("see ", box("file", { src: "2.txt", fileName: "b.txt" })),
      ]),
      "[Plan\\_&#91;A&#93;.pdf](1.pdf)\n\nsee [b.txt](2.txt)",
    ],
    [
      "no files that aren't there",
      docOf([
        text("a"),
        embed("image", { src: "progress", uploadId: "_1" }),
        embed("office", { src: "loading", fileName: "b.pdf", uploadId: "_2" }),
        embed("image", { src: "error", exportSpec: [] }),
        text("b"),
      ]),
      "a\n\nb",
    ],
    [
      "a table with a span",
      docOf(
        [{ id: "_t", type: "table", rows: 2, cols: 2, children: ["_a", "_b", "_c"], _a_colSpan: 2, _b_align: "right" }],
        { _a: [text("x"), text("y")], _b: [text()], _c: [text("z")] },
      ),
      "|x<br>y| |\n| ----- | -----: |\n|\u2003|z|",
    ],
  ])("%s", (_name, doc, markdown) => expect(doc2markdown(doc)).toBe(markdown));

  test("an address is asked for only where there is a file", () => {
    const asked: string[] = [];
    const buildResourceUrl = (source: string) => `files/${String(asked.push(source))}`;
    const doc = docOf([embed("encrypt-text"), embed("video", { src: "a.mp4" })]);
    expect([doc2markdown(doc, { buildResourceUrl }), asked]).toEqual(["[encrypt-text]\n\n[video](files/1)", ["a.mp4"]]);
  });

  test("options: addresses, sizes, a converter of the caller, and comment threads", () => {
    const comment = (id: string, content: string) => ({
      ...docOf([text(content)]),
      id,
      groupId: "_r",
      displayName: id,
      created: 0,
    });
    const doc = docOf(
      [
        embed("image", { src: "a.png|b.png", [imageKey("a.png", "width")]: 300 }),
        { ...text("x"), comments: ["_gone", "_r"] },
      ],
      {
        comments: { _s: comment("_s", "reply"), _r: comment("_r", "root") },
      },
    );
    const markdown = doc2markdown(doc, {
      keepImageSize: true,
      keepComments: true,
      buildResourceUrl: (source) => `files/${source}`,
      customConverter: (_doc, _container, _index, block) => (block.comments ? "custom" : ""),
    });
    expect(markdown).toMatch(
      /^!\[image\]\(files\/a.png =300x\)\n!\[image\]\(files\/b.png\)\n\ncustom\n\n> _r .+\n\nroot\n\n> _s .+\n\nreply$/,
    );
  });
});

describe("reading", () => {
  test.each<[string, string[]]>([
    ["", []],
    ["a\nb\n\n\n\nc", ["a⏎b", "", "c"]],
    ["**a**\nb", ["‹bold|a›⏎b"]],
    ["Title\n===\n> _q_ ~s~ [u]{.ul}", ["h1 Title", "quote ‹italic|q› ‹strikethrough|s› ‹underline|u›"]],
    [
      "*.NET* in*si*de $x$ $n$th **`a` b**",
      ["‹italic|.NET› in‹italic|si›de ‹math x› ‹math n›th ‹bold,code|a›‹bold| b›"],
    ],
    ["**a** #t# and b #u#", ["‹bold|a›‹tag t› and b #u#"]],
    [
      '[[N id="7"]] [[M]] [t](http://h/a b "title") http://bare',
      ["‹wiki-link N,7› ‹wiki-link M› ‹http://h/a b|t› http://bare"],
    ],
    ["a $x$\n$$\ny\n$$", ["a ‹math x›", "math \ny"]],
    ["$f:\\mathbb{R}\\to\\R$ on $]0,1[$", ["‹math f:\\mathbb{R}\\to\\R› on ‹math ]0,1[›"]],
    ["D:\\\\photos\\_old **bread /** wine **/ beer**", ["D:\\photos_old ‹bold|bread /› wine ‹bold|/ beer›"]],
    [`"__a__" and 'b __c__' in f(x, "__d__")`, [`"‹bold|a›" and 'b ‹bold|c›' in f(x, "__d__")`]],
    ["3. a\n   * b\n4. c\n\n   more", ["L1:3 a", "L2:• b", "L1:4 c", "more"]],
    ["- [X] a\n- [ ]", ["L1:checked a", "L1:unchecked "]],
    ["[![x](//h/a|b.png =300x200)](http://link)", ["image https://h/a%7Cb.png,300"]],
    ['a ![x](p.png "title") b\n\n<img src=q.png>', ["a ", "image p.png", " b", "image q.png"]],
    ["```c\n<!-- &amp;\n\nb\n```\n```flow\nf\n```\n[TOC]", ["code(clike) <!-- &amp;¶¶b", "flowchart f", "toc"]],
    ["|a<br>b| |\n|:-:|-|", ["table(2) a⏎b ¦ "]],
    ["1. ```go\n   a\n   \tb\tc\n   ```\n\n   x\n   `d\te`\n2. ", ["code(go) a¶\tb\tc", "x⏎‹code|d\te›", "L1:2 "]],
  ])("%j", (markdown, blocks) => expect(outline(read(markdown))).toEqual(blocks));

  test("empty lines can be ignored", () => {
    expect(outline(read("a\n\n\n\n![](p.png) b", { ignoreEmptyLine: true }))).toEqual(["a", "image p.png", " b"]);
  });

  test.each<[object, boolean]>([
    [{ blocks: [{ id: "_a", type: "future", children: ["_b"] }], _b: [text("x")] }, true],
    [{ blocks: [{ id: "_a", type: "table", children: ["_b"] }] }, false],
    [
      { blocks: [{ id: "_a", type: "table", children: ["_b"] }], _b: [{ id: "_c", type: "table", children: ["_b"] }] },
      false,
    ],
    [{ blocks: [{ id: "_a", type: "table", children: ["comments"] }], comments: [] }, false],
    [{ blocks: [{ id: "_a", type: "text", text: [{ retain: 1 }] }] }, false],
    [{ blocks: [{ type: "text" }] }, false],
  ])("a fence that carries %j is taken: %s", (doc, isTaken) => {
    expect(read(`~~~\n${toBase64URL(JSON.stringify(doc))}\n~~~`).blocks[0]?.type).toBe(isTaken ? "future" : "code");
  });
});

describe("the way there and back", () => {
  const LINK = "http://h/a_(b)";

  test.each<[DocBlock[], string[]?]>([
    [[text(run("word ", "bold"), "next")], ["‹bold|word› next"]],
    [[text(run("你好。", "bold"), "再见")], ["‹bold|你好›。再见"]],
    [[text(run("(so)", "bold"), " in", run("side", "italic"), run("b", "bold"))]],
    [[text("<div> &lt; 3~5, 7~9 a<1 ", run("b", "bold"), " c>")]],
    [[text("1) a", br, "# b", br, "+\tc", br, "===", br, br, "|-|"), text("\td")]],
    [[text("a  ", br, " b")]],
    [[text("D:_old D:\\_old")]],
    [[text("1. #a and #b")]],
    [[text(run("\\", "code"), run("!", "bold"), run("a`", "code"))]],
    [[item("#a", { text: [run("#a"), br, run("b\tc")] })]],
    [[text("so!", run("t", LINK, "bold"), "s ", run("b", "bold"), " #1 and #2")]],
    [[text(run("t", "http://h/a)"))], ["‹http://h/a%29|t›"]],
    [[{ ...text("C #"), heading: 1 }, text(run("`a``", "code"))]],
    [
      [
        item("a", { ordered: true, start: 10 }),
        item("b", { level: 2, groupId: "_h" }),
        item("", { checkbox: "unchecked", groupId: "_i" }),
      ],
    ],
    [
      [item("a", {}), item("deep", { level: 4, groupId: "_h" })],
      ["L1:• a", "L2:• deep"],
    ],
  ])("%j", (blocks, expected = outline(docOf(blocks))) => {
    expect(outline(read(doc2markdown(docOf(blocks))))).toEqual(expected);
  });

  test("a table's cells keep their figures with their signs, and the blocks that the editor has put into them", () => {
    const rows = [
      "|#|- 12 €|+ 5 €|",
      "| ----- | ----- | ----- |",
      "|> 100|>= 5|# 4|",
      "|-|a<br>- 3|--|",
      "|* a<br>* b|- [x] c|1. d|",
      "|> e|## f|+49 170|",
    ];
    const doc = read(rows.join("\n"));
    expect(outline(doc)).toEqual([
      "table(3) # ¦ - 12 € ¦ + 5 € ¦ > 100 ¦ >= 5 ¦ # 4 ¦ - ¦ a⏎- 3 ¦ -- ¦ " +
        "L1:• a¶L1:• b ¦ L1:checked c ¦ L1:1 d ¦ quote e ¦ h2 f ¦ +49 170",
    ]);
    expect(doc2markdown(doc)).toBe(rows.join("\n"));
  });

  test("code keeps its backquotes and its language, a cell its bars", () => {
    expect(outline(read(doc2markdown(code("Visual Basic", "```", "\tx"))))).toEqual([
      "code(visual-basic) ```¶\tx",
      "after",
    ]);
    for (const doc of [
      code("javascript", "a", "  ", "\t", "b", " "),
      docOf([embed("math", { mathjaxText: "a$$b" })]),
    ]) {
      expect(outline(read(doc2markdown(doc)))).toEqual(outline(doc));
    }
    const table = docOf([{ id: "_t", type: "table", rows: 1, cols: 2, children: ["_a", "_b"] }], {
      _a: [text("a|b\\|")],
      _b: [text(run("|a\\|b", "code"), box("math", { tex: "\\|x\\|" }))],
    });
    expect(outline(read(doc2markdown(table)))).toEqual(outline(table));
  });

  const PIECES = [
    "a",
    "word",
    "你",
    "。",
    "😀",
    "12",
    " ",
    " ",
    "  ",
    "\t",
    "&lt;",
    "<b>",
    "<!--",
    "[[",
    "]]",
    "](",
    "]{.ul}",
    "[^1]",
    "a_b",
    "1. ",
    "2)",
    "```",
    "http://h",
    "a@b.c",
    ...'*_~`$#!&<>[]()\\|-+=:."'.split(""),
  ];
  const STYLES = [
    [],
    [],
    [],
    ["bold"],
    ["italic"],
    ["bold", "italic"],
    ["strikethrough"],
    ["code"],
    ["code", "bold"],
    ["code", "italic", "strikethrough"],
    ["bold", "strikethrough"],
    ["underline"],
    ["super"],
    ["sub", "italic"],
    [LINK],
    [LINK, "bold"],
    [LINK, "code"],
  ];
  /** Every character with its link, and letters with their marks too: the dialect can always say those. */
  function charactersOf({ text: ops = [] }: DocBlock): string {
    const chars = ops.flatMap(({ insert, attributes: { box: isBox, type, tex, link, ...styles } = {} }) => {
      if (isBox) return type === "br" ? "\n" : `‹${String(tex)}›`;
      const marks = Object.keys(styles).filter(
        (name) => name !== "style-underline" && !(link && name === "style-code"),
      );
      return Array.from(
        insert,
        (char) => char + (/\p{L}/u.test(char) ? marks.sort().join() : "") + (link && char.trim() ? "→" : ""),
      );
    });
    return chars.join("");
  }

  /** Items that a reader can tell apart: each a level below one before it at most, and numbered within its list. */
  function nest(blocks: DocBlock[], below: (count: number) => number): void {
    let open: DocBlock[] = [];
    blocks.forEach((block, index) => {
      if (block.type !== "list") {
        if (block.heading || block.quoted || open[0]?.quoted) open = [];
        // An item without text holds no paragraphs.
        else if (open.at(-1) === blocks[index - 1] && open.at(-1)?.text?.length === 0) open.pop();
        return;
      }
      if (open[0] && !open[0].quoted !== !block.quoted) open = [];
      const level = 1 + below(Math.min(open.length + 1, 4));
      const before = open[level - 1];
      const goesOn = before && before.ordered === block.ordered && !before.checkbox === !block.checkbox && below(4);
      const start = goesOn ? Number(before.start) + 1 : 1 + below(12);
      Object.assign(block, { level, start, groupId: goesOn ? before.groupId : `_g${below(1e6)}` });
      open = [...open.slice(0, level - 1), block];
    });
  }

  test("random documents keep their blocks, text, links and marks", () => {
    for (let seed = 1; seed <= Number(import.meta.env.VITE_SEEDS ?? 1500); seed++) {
      let state = Math.imul(seed, 0x9e3779b1);
      const below = (count: number) =>
        Math.floor((((state = Math.imul(state, 1664525) + 1013904223) >>> 0) / 2 ** 32) * count);
      const pick = <T>(list: T[]) => list[below(list.length)] as T;
      const some = <T>(most: number, make: () => T) => Array.from({ length: 1 + below(most) }, make);
      const styled = (styles: string[]) => run(some(4, () => pick(PIECES)).join(""), ...styles);
      const anyRun = () =>
        below(8) === 0
          ? pick([br, br, box("math", { tex: pick(["x_1*y", "\\$5", "\\text{$a$}", "`a"]) })])
          : styled(pick(STYLES));
      const containers: Record<string, DocBlock[]> = {};
      const anyText = () => text(...some(5, anyRun), below(2) ? "z" : run("z", "bold"));
      const anyBlock = () => {
        const list = { ...anyText(), type: "list", ordered: false };
        const lines = `_${Object.keys(containers).length}`;
        return pick<() => DocBlock>([
          () => text(),
          anyText,
          anyText,
          () => ({ ...anyText(), quoted: true }),
          () => ({ ...anyText(), heading: 3 }),
          () => ({ ...list, ...pick([{}, { heading: 2 }, { quoted: true }, { text: [] }]) }),
          () => ({ ...list, ordered: true, ...pick([{}, {}, { heading: 2 }, { text: [] }]) }),
          () => ({ ...list, checkbox: pick(["checked", "unchecked"]), ...pick([{}, { text: [] }]) }),
          () => embed(pick(["hr", "toc"])),
          () => embed("math", { mathjaxText: "x\n\n  y" }),
          () => {
            containers[lines] = some(4, () => ({
              ...text(pick(["", "a", "\tb", "  c\td", "```"])),
              type: "code-line",
            }));
            return { id: "_c", type: "code", language: "go", children: [lines] };
          },
          () => {
            containers[lines] = [text(run("x", "bold"), "|")];
            return { id: "_t", type: "table", rows: 1, cols: 1, children: [lines] };
          },
        ])();
      };
      const blocks = some(6, anyBlock);
      nest(blocks, below);
      const doc = docOf(blocks, containers);
      const markdown = doc2markdown(doc);
      // Empty lines may become fewer beside tables, code and lists.
      const summaryOf = (from: DocData) =>
        from.blocks
          .filter(({ type, heading, text: ops }) => type !== "text" || heading || ops?.length)
          .map((block) => [
            block.type === "list" ? [block.level, block.ordered ? block.start : block.checkbox] : block.type,
            block.heading,
            block.quoted,
            JSON.stringify(block.embedData)?.replace(/"(\\n)?(.*?)(\\n)?"/g, "$2"),
            block.children ? outline({ ...from, blocks: [block] }) : charactersOf(block),
          ]);
      expect(summaryOf(read(markdown)), `seed ${seed}: ${markdown}`).toEqual(summaryOf(doc));
    }
  });
});
