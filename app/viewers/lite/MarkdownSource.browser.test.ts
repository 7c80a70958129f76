import { describe, expect, test } from "vitest";
import {
  createTextBlockData,
  type DocBlock,
  getContainerBlocks,
  type DocData,
  imageKey,
} from "../../../commons/index.ts";
import { keepPlaceholders } from "./keepPlaceholders.ts";
import { MarkdownSource } from "./MarkdownSource.ts";

const line = (text: string, fields = {}): DocBlock => ({ ...createTextBlockData(text), ...fields });

function edit(markdown: string, change: (blocks: DocBlock[], doc: DocData) => unknown): string {
  const source = new MarkdownSource(markdown, line("Title", { heading: 1 }));
  const doc = structuredClone(source.doc);
  change(doc.blocks, doc);
  return source.write(doc);
}

const FOREIGN = `Plan
====

![a cat](cat.png "Tom") and **\`bold code\`**, [a reference][r]

<details><summary>More</summary>Inside</details>

- one
  > quoted in an item
- two

\`\`\`brainlang title=x
+ +
\`\`\`
<!-- a remark -->

[r]: http://h/

`;

test("what the blocks can't hold survives the edit of another passage", () => {
  expect(edit(`${FOREIGN}last\n`, () => {})).toBe(`${FOREIGN}last\n`);
  expect(edit(`${FOREIGN}last\n`, (blocks) => blocks.splice(-1, 1, line("new"), line("")))).toBe(`${FOREIGN}new\n`);
});

const README = `Every _paragraph_ here
======================

Use **\`code\` in bold**, ~~or \`struck\`~~, and see https://a.example/_next/b_c [^1] or [the manual][m].

> [!NOTE]
> Quotes have kinds.

[![Build state](https://a.example/b.svg "Now")](https://a.example/ci) shows whether it works

Setup &amp; start
-----

1) First step

   \`\`\`sh
   install this
   \`\`\`
2) Second step
   - inner item

     \`\`\`
     its code
     \`\`\`
   - another __one__

| Option     | Meaning       |
|:-----------|---------------|
| \`a_b\`      | some *default* |
| <kbd>x</kbd> | costs $5 and $6 |

[^1]: A longer footnote

[m]: <https://a.example/manual> "The manual"
`;

test("the edit of a word leaves the rest of its paragraph, list or table as it was written", () => {
  const textsOf = (doc: DocData) =>
    Object.values(doc)
      .filter((value): value is DocBlock[] => Array.isArray(value))
      .flatMap((blocks) => blocks.flatMap(({ text = [] }) => text));
  const words = textsOf(new MarkdownSource(README, line("Title")).doc).map(
    ({ insert }) => /[a-z]{4,}/i.exec(insert)?.[0] ?? "",
  );
  expect(words.filter(Boolean).length).toBeGreaterThan(20);
  for (const [index, word] of words.entries()) {
    const written = edit(README, (_blocks, doc) => {
      const run = textsOf(doc)[index];
      if (run) run.insert = run.insert.replace(word, word && "Zebra");
    });
    expect(written.replace("Zebra", word)).toBe(README);
  }
});

test.each<[string, string, Parameters<typeof edit>[1], string]>([
  ["a missing title is added", "text", () => {}, "# Title\n\ntext"],
  ["empty lines above the title add none", "\n\n\n\n# T\ntext", () => {}, "# T\ntext"],
  ["a deleted passage goes", "# T\n\na\n\n_b_\n\nc", (blocks) => blocks.splice(1, 1), "# T\n\n_b_\n\nc"],
  [
    "moved passages stay apart",
    "# T\n\n_a_\n\n_b_",
    (blocks) => blocks.push(...blocks.splice(1, 1)),
    "# T\n\n_b_\n\n_a_\n\n",
  ],
  ["an empty line is kept", "# T\n\na\n\nb", (blocks) => blocks.splice(2, 0, line("")), "# T\n\na\n\n\n\nb"],
  [
    "a new item joins its list",
    "# T\n\n- a\n",
    (blocks) => blocks.push(line("b", { type: "list", level: 2, groupId: "_g" })),
    "# T\n\n- a\n   - b\n",
  ],
  [
    "a deleted item leaves no gap",
    "# T\n\n- _a_\n- b\n- __c__\n\nd",
    (blocks) => blocks.splice(2, 1),
    "# T\n\n- _a_\n- __c__\n\nd",
  ],
  [
    "nor does the last one, of a list with gaps",
    "# T\n\n- _a_\n\n- b\n\n- __c__\n\nd",
    (blocks) => blocks.splice(3, 1),
    "# T\n\n- _a_\n\n- b\n\nd",
  ],
  [
    "an item that is still empty belongs to its list",
    "# T\n\n- _a_\n- b\n\nd",
    (blocks) => blocks.splice(3, 0, line("", { type: "list", level: 1, groupId: blocks[2]?.groupId })),
    "# T\n\n- _a_\n- b\n-\n\nd",
  ],
  [
    "a new item has the signs of its list, which stays as it was",
    "# T\n\n1) _c_\n\n- [/] a\n\t- __b__\n\nd",
    (blocks) => blocks.splice(4, 0, line("e", { type: "list", level: 2, groupId: blocks[3]?.groupId })),
    "# T\n\n1) _c_\n\n- [/] a\n\t- __b__\n   - e\n\nd",
  ],
  [
    "the pictures beside a deleted one keep their descriptions and links",
    "# T\n\n[![a cat](a.png)](http://a)\n![b](b.png)\n[![c][i]][l]\n\n[i]: c.png\n[l]: http://c",
    (blocks) => blocks.splice(blocks.findIndex(({ type }) => type === "embed") + 1, 1),
    "# T\n\n[![a cat](a.png)](http://a)\n[![c][i]][l]\n\n[i]: c.png\n[l]: http://c",
  ],
  [
    "so do those that get an empty line between them",
    "# T\n\n![a cat](a.png)\n![b](b.png)",
    (blocks) => blocks.splice(blocks.findIndex(({ type }) => type === "embed") + 1, 0, line("")),
    "# T\n\n\n\n![a cat](a.png)\n\n\n\n![b](b.png)",
  ],
  [
    "what looks like a picture in code stays as it is",
    "# T\n\n`![image](a.png)` ![a cat](a.png)",
    (blocks) => blocks.splice(2, 0, line("")),
    "# T\n\n`![image](a.png)` \n\n\n\n![image](a.png)",
  ],
  [
    "a moved picture takes its description and link along, and its new size",
    "# T\n\n![a cat](a.png =50x40)\n\n[![b](b.png)](http://b)",
    (blocks) => {
      blocks.push(...blocks.splice(1, 1));
      Object.assign(blocks[2]?.embedData ?? {}, { [imageKey("a.png", "width")]: 70 });
    },
    "# T\n\n[![b](b.png)](http://b)\n\n![a cat](a.png =70x)",
  ],
  [
    "an open fence is closed before new text",
    "# T\n\n```js\na",
    (blocks) => blocks.push(line("b")),
    "# T\n\n```javascript\na\n```\nb",
  ],
  [
    "an edit inside code is seen",
    "# T\n\n~~~js\na\n~~~",
    (blocks, doc) => (doc[blocks[1]?.children?.[0] ?? ""] = [line("b", { type: "code-line" })]),
    "# T\n\n~~~js\nb\n~~~",
  ],
  [
    "a remark stays above the title",
    "<!-- x -->\n# T\n\na",
    (blocks) => (blocks[1] = line("b")),
    "<!-- x -->\n# T\n\nb",
  ],
  [
    "a remark outlives the passage before it",
    "# T\n\na\n\n<!-- x -->\n",
    (blocks) => (blocks[1] = line("b")),
    "# T\n\nb\n\n<!-- x -->\n",
  ],
  [
    "a link's second definition stays",
    "# T\n\na\n\n[r]: http://h/\n[r]: http://i/\n",
    (blocks) => (blocks[1] = line("b")),
    "# T\n\nb\n\n[r]: http://h/\n[r]: http://i/\n",
  ],
  [
    "the links of an edited list stay defined below it",
    "# T\n\n * [a page][p]\n * [a post][q]\n\n[p]: https://a.example\n[q]: http://b.example/c/\n",
    (blocks) => Object.assign(blocks[2]?.text?.[0] ?? {}, { insert: "a mail" }),
    "# T\n\n * [a page][p]\n * [a mail][q]\n\n[p]: https://a.example\n[q]: http://b.example/c/\n",
  ],
  [
    "a file becomes a link",
    "# T",
    (blocks) =>
      blocks.push({
        id: "_f",
        type: "embed",
        embedType: "office",
        embedData: { src: "index_files/1.pdf", fileName: "Bill.pdf" },
      }),
    "# T\n\n[Bill.pdf](index_files/1.pdf)",
  ],
])("%s", (_name, markdown, change, expected) => expect(edit(markdown, change)).toBe(expected));

const FRONT_MATTER = `---
# for the web page
title:   "Trip: *Rome*"
date created: 2024-05-12 10:30
tags:
- a_b
- [c,  d]

about: >
  \tTwo
  lines
--- 

`;

describe("front matter", () => {
  test.each<[string, string, Parameters<typeof edit>[1], string]>([
    ["stays above a title that is added", `${FRONT_MATTER}text`, () => {}, `${FRONT_MATTER}# Title\n\ntext`],
    [
      "stays above the text's own title, also when that and the text change",
      `${FRONT_MATTER}# T\n\n_a_`,
      (blocks) => (blocks.splice(0, 1, line("New", { heading: 1 })), blocks.splice(1, 0, line("b"))),
      `${FRONT_MATTER}# New\nb\n\n_a_`,
    ],
    ["may be all there is", "---\nlayout: x\n---", () => {}, "---\nlayout: x\n---\n# Title"],
    ["may be empty", "---\n---\n# T", () => {}, "---\n---\n# T"],
    [
      "takes an edit as it is written",
      "---\na: b\n---\n# T",
      (blocks, doc) => (doc[blocks[1]?.children?.[0] ?? ""] = [line("a: *c*"), line("d: 1")]),
      "---\na: *c*\nd: 1\n---\n# T",
    ],
    ["can be deleted", "---\na: b\n---\n# T", (blocks) => blocks.splice(1, 1), "# T"],
  ])("%s", (_name, markdown, change, expected) => expect(edit(markdown, change)).toBe(expected));

  test("stays when another device's text comes, and isn't read with it", () => {
    const read = (text: string, older?: DocData) => new MarkdownSource(FRONT_MATTER + text, line("T"), older);
    const { doc } = read("# T");
    const next = read("# T\n\na", doc);
    expect(next.doc.blocks[1]?.id).toBe(doc.blocks[1]?.id);
    expect([next.write(next.doc), next.textOf(next.doc)]).toEqual([`${FRONT_MATTER}# T\n\na`, "a"]);
  });

  test.each([
    "---\n\na: b\n\n---\nc",
    "---\nWe met.\n---\na",
    "---\na: b\nWe met.\n\n---",
    "+++\na = 1\n+++\nb",
    "---\na: b\n...\nc",
  ])("is none of %j", (markdown) => expect(edit(markdown, () => {})).toBe(`# Title\n\n${markdown}`));
});

test("an empty item, in which somebody is about to write, stays the same when the text is read anew", () => {
  const { doc } = new MarkdownSource("# T\n\n- a", line("T"));
  const item = { ...doc.blocks[1], ...line(""), type: "list", created: 1 };
  const next = new MarkdownSource("# T\n\n- new\n- a\n-\n", line("T"), { ...doc, blocks: [...doc.blocks, item] });
  expect(next.doc.blocks.at(-1)?.id).toBe(item.id);
});

test("a picture on its way isn't written, and keeps its place when another device's text comes", () => {
  const picture = (id: string) => ({
    id,
    type: "embed",
    embedType: "image",
    embedData: { src: "progress", uploadId: id },
  });
  const source = new MarkdownSource("# T\n\na\n\nb\n\n|c|\n|-|\n|d|", line("T"));
  const cellOf = ({ blocks }: DocData) => blocks.find(({ type }) => type === "table")?.children?.[1] ?? "";
  const shown = {
    ...source.doc,
    blocks: source.doc.blocks.toSpliced(2, 0, picture("_p"), picture("_q")),
    [cellOf(source.doc)]: [...(getContainerBlocks(source.doc, cellOf(source.doc)) ?? []), picture("_r")],
  };
  expect(source.write(shown)).toBe("# T\n\na\n\nb\n\n|c|\n|-|\n|d|");

  const next = new MarkdownSource("# T\n\nnew\n\na\n\nb too\n\n|c|\n|-|\n|d|", line("T"), shown);
  const doc = keepPlaceholders(next.doc, shown);
  const seen = (blocks: DocBlock[] = []) =>
    blocks.map(({ id, type, text }) => (type === "embed" ? id : text?.[0]?.insert));
  expect(seen(doc.blocks)).toEqual(["T", "new", "a", "_p", "_q", "b too", undefined]);
  expect(seen(getContainerBlocks(doc, cellOf(doc)))).toEqual(["d", "_r"]);
});

test("each cell stays the same when another device has added a row and a column", () => {
  const readCells = ({ doc }: MarkdownSource) =>
    new Map(doc.blocks[1]?.children?.map((cell) => [getContainerBlocks(doc, cell)?.[0]?.text?.[0]?.insert, cell]));
  const source = new MarkdownSource("# T\n\n|a|b|\n|-|-|\n|1|2|", line("T"));
  const next = new MarkdownSource("# T\n\n|a|new|b|\n|-|-|-|\n|3|4|5|\n|1||2 euro|", line("T"), source.doc);
  const [cells, newCells] = [readCells(source), readCells(next)];
  expect(["a", "b", "1", "2 euro"].map((text) => newCells.get(text))).toEqual([...cells.values()]);
});

test("the links to the note's own files are files again, and are written as they were", () => {
  const markdown =
    "# T\n[Bill.pdf](index_files/1.pdf)\n\nsee [a](index_files/2.txt), [b](http://h)\n\n* [c](index_files/3.txt)";
  const { doc } = new MarkdownSource(markdown, line("Title", { heading: 1 }));
  expect(doc.blocks[1]).toMatchObject({
    embedType: "office",
    embedData: { src: "index_files/1.pdf", fileName: "Bill.pdf" },
  });
  expect(doc.blocks[2]?.text?.map(({ attributes }) => attributes?.type ?? attributes?.link)).toEqual([
    undefined,
    "file",
    undefined,
    "http://h",
  ]);
  const retype = (blocks: DocBlock[]) => blocks.forEach((block) => Object.assign(block, { edited: true }));
  expect(edit(markdown, retype)).toBe(markdown);
});
