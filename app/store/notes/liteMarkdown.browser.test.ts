import { expect, test } from "vitest";
import { getMarkdownFromHtml, markdownToHtml } from "../../../base/index.ts";
import { getResourcesFromMarkdown, isValidLiteMarkdownHtml, markdownToText, replaceAddresses } from "./liteMarkdown.ts";
import { buildCoNoteResourceUrl, buildNormalNoteResourceUrl } from "./resourceUrls.ts";

test("the page holds the text escaped on its eighth line, and gives any text back", () => {
  expect(markdownToHtml("a<b & c>d").split("\n")[7]).toBe("    <pre>a&lt;b &amp; c&gt;d</pre>");
  for (const markdown of ["", "x &lt; y", " </pre> $& \r\n\t"])
    expect(getMarkdownFromHtml(markdownToHtml(markdown))).toBe(markdown);
  expect(getMarkdownFromHtml("</pre>a<pre>")).toBe("");
});

test.each([
  ["![p](index_files/a.png =300x200) ![q](index_files/a.png) ![r](INDEX_FILES/b.png =3x)", ["a.png", "b.png"]],
  ['![p][r] and ![q][s]\n\n[r]: index_files/a.png "t"\n[s]: <index_files/b c.png>', ["a.png", "b c.png"]],
  [
    "[r]: index_files/a.png \r\n[s]: index_files/b.png (t)\r\n[t]: index_files/c.png 't'\r\n",
    ["a.png", "b.png", "c.png"],
  ],
  ["```\n![p](index_files/a.png)\n```\n`![p](index_files/b.png)`", []],
  ["```js\n`x`\n```\n![p](index_files/a.png)\n```\n![p](index_files/b.png)\n```", ["a.png"]],
  [
    "```\ncode\n`````\n![p](index_files/a.png)\n\n- ~~~md\n  ```\n  ![p](index_files/b.png)\n  ~~~\n\n``a`b`` ![p](index_files/c.png) `d`",
    ["a.png", "c.png"],
  ],
  ["\\` ![p](index_files/a.png) \\`", ["a.png"]],
  [
    '[Report](index_files/a.pdf) ![p](index_files/a.png "t")\n<img width=5 src="index_files/b.png">',
    ["a.pdf", "a.png", "b.png"],
  ],
])("the resources of %j", (markdown, names) => {
  expect(getResourcesFromMarkdown(markdown).map(({ name }) => name)).toEqual(names);
});

test("new addresses change nothing else", () => {
  const addresses = new Map([
    ["a b.png", "1"],
    ["a.png", "2"],
    ["img/p_(1)&.png", "3"],
  ]);
  const markdown = `---
tags: a.png
---
![a.png](a.png "a.png") ![](a b.png =5x) [![x](img/p\\_(1)&amp;.png)](http://h)
\`![](a.png)\` [r]: a.png <img src='a.png' alt=a.png> ![](b/a.png)
\`\`\`js
\`![](a.png)\`
\`\`\`
[r]: a.png`;
  expect(replaceAddresses(markdown, addresses)).toBe(`---
tags: a.png
---
![a.png](2 "a.png") ![](1 =5x) [![x](3)](http://h)
\`![](a.png)\` [r]: a.png <img src='2' alt=a.png> ![](b/a.png)
\`\`\`js
\`![](a.png)\`
\`\`\`
[r]: 2`);
});

test.each([
  ["", true],
  [markdownToHtml(""), true],
  ['<body class="a"><br></body>', true],
  ["<body><p>word</p></body>", false],
])("%j is a lite page: %s", (html, isValid) => expect(isValidLiteMarkdownHtml(html)).toBe(isValid));

test("plain text has no marks, and no title if asked", () => {
  const markdown = "# My note\n\n- **a** &amp; ![cat](x.png)\n- `b<c`";
  expect(markdownToText(markdown)).toBe("My note\na & cat\nb<c");
  expect(markdownToText(markdown, { removeTitle: true, title: "My note" })).toBe("a & cat\nb<c");
});

test("only the editing service's addresses encode the name; an address stays as it is", () => {
  expect(buildCoNoteResourceUrl("http://h", "k", "d", ["a b.png"])).toBe("http://h/editor/k/d/resources/a%20b.png");
  expect(buildNormalNoteResourceUrl("k", "d", "a b.png")).toBe(
    `${location.origin}/ks/note/view/k/d/index_files/a b.png`,
  );
  for (const name of ["loading", "data:,x"]) expect(buildNormalNoteResourceUrl("k", "d", name)).toBe(name);
});
