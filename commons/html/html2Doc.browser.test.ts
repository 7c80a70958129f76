import examples from "commonmark-spec/spec.txt?raw";
import { describe, expect, test } from "vitest";
import { createEnvelopePrefix } from "../clipboard/envelope.ts";
import { CellGrid } from "../doc/CellGrid.ts";
import { createEmptyDocWithTitle } from "../doc/createDoc.ts";
import type { DocData, TableDocBlock } from "../doc/DocData.ts";
import { doc2markdown } from "../markdown/doc2markdown.ts";
import { outline } from "../testing/outline.ts";
import { measureGrowth } from "../../base/testing/measureGrowth.ts";
import { fragmentToHtml, htmlToFragment } from "./fragments.ts";
import { html2Doc, markdown2Doc } from "./html2Doc.ts";

describe("web pages", () => {
  test.each<[string, string[]]>([
    ["just text", ["just text"]],
    ["<h1>T #</h1><p>a<br>b</p><blockquote>q</blockquote><hr>", ["h1 T #", "a⏎b", "quote q", "hr"]],
    [
      "<p>in<i>side</i> <b>你好。</b>再见 <b>a</b><b>b</b><s><i>(c)</i></s>d</p>",
      ["in‹italic|side› ‹bold|你好。›再见 ‹bold|ab›‹italic,strikethrough|(c)›d"],
    ],
    [
      "<p>1) &lt;div&gt; &amp;lt; 3~5, 7~9 $1 $2 <b>b</b> #1 and #2</p>",
      ["1) <div> &lt; 3~5, 7~9 $1 $2 ‹bold|b› #1 and #2"],
    ],
    [
      '<p>so!<a href="http://h/a)" title="t"><b>T</b></a><a href="http://h"><code>c</code></a></p>',
      ["so!‹bold,http://h/a%29|T›‹code,http://h|c›"],
    ],
    ['<b style="font-weight:normal"><p>a</p><p>b</p></b>', ["a", "b"]],
    ["<p><span>   indented</span></p>", ["   indented"]],
    ['<ol start="5"><li>a<ol><li>b</li></ol></li><li>c</li></ol>', ["L1:5 a", "L2:1 b", "L1:6 c"]],
    [
      `${"<ul><li>a".repeat(10)}</ul>b`,
      [...Array.from({ length: 8 }, (_, level) => `L${level + 1}:• a`), "L8:• a⏎b", "L8:• a"],
    ],
    [
      "<ul><li>a<p>b</p><ul><li>c<pre>d\n\te</pre></li></ul>f<blockquote>g</blockquote></li><li><pre>h</pre></li></ul>",
      ["L1:• a", "b", "L2:• c", "code(Plain Text) d¶\te", "f", "quote g", "code(Plain Text) h"],
    ],
    [
      '<ol><li>a<li value="7">b<li></li><li>c</ol><ol><li>d</ol><ul><li><br>e</ul>',
      ["L1:1 a", "L1:7 b", "L1:8 ", "L1:9 c", "L1:1 d", "L1:• ⏎e"],
    ],
    [
      "<p>Use <mark><code>a</code></mark><code>*b</code>.</p><p><u><code>c </code></u>d.</p><p>Next *e*</p><code>f</code>",
      ["Use ‹code|a*b›.", "‹code,underline|c› d.", "Next *e*", "‹code|f›"],
    ],
    [
      '<p><code> <a href="http://h">f_1()</a> </code></p><p>a <code>f <a href="http://h">Map</a>&lt;<b><a href="http://i">T</a></b>&gt; </code>b</p>',
      ["‹code,http://h|f_1()›", "a ‹code|f ›‹code,http://h|Map›‹code|<›‹code,http://i|T›‹code|>› b"],
    ],
    ["<details><summary>a</summary>b</details>", ["a", "b"]],
    ["<p>a<br><br><b>b<br>c</b></p>", ["a", "‹bold|b›⏎‹bold|c›"]],
    [
      '<p><b>x</b> #t# <a href="http://h">[[w]]</a> <a href="http://h">[a](b) <code>c[0]</code></a>!<a href="http://i">d</a></p>',
      ["‹bold|x› #t# ‹http://h|[[w]]› ‹http://h|[a](b) ›‹code,http://h|c[0]›!‹http://i|d›"],
    ],
    ['<ul><li><input type="checkbox" checked> a</li><li><code>c</code></li></ul>', ["L1:checked a", "L1:• ‹code|c›"]],
    ["<pre><code><span>a</span>\n  ```<br>b\n</code></pre>", ["code(Plain Text) a¶  ```¶b"]],
    [
      '<pre><button>Copy</button><code>a</code></pre><pre><i>bash</i><code>a\n<a href="http://h">b</a></code></pre><pre><i>$ </i><code>a</code></pre>',
      ["code(Plain Text) a", "bash", "code(Plain Text) a¶b", "code(Plain Text) $ a"],
    ],
    [
      "<div><p>Press <button>Run</button>:</p><i>js</i><button>Copy</button></div><pre>a</pre>",
      ["Press Run:", "‹italic|js›", "code(Plain Text) a"],
    ],
    [
      '<pre>Hi Ann,\n\nthis is a page for you:\n  <a href="http://h">http://h</a></pre>',
      ["Hi Ann,", "this is a page for you:⏎  ‹http://h|http://h›"],
    ],
    [
      '<pre># this is a page for you: <a href="http://h">http://h</a>\nif (a) {</pre><pre>see the other page <a href="http://h">f(1)</a></pre>',
      ["code(Plain Text) # this is a page for you: http://h¶if (a) {", "code(Plain Text) see the other page f(1)"],
    ],
    ['<div><span class="hljs-keyword">if</span> x</div>', ["code(Plain Text) if x"]],
    [
      '<pre class="prism-code language-go"><div class="token-line">a</div><div class="token-line">b</div></pre>',
      ["code(go) a¶b"],
    ],
    ['<div class="message"><div class="time">9:30</div>hi</div>', ["quote 9:30", "hi"]],
    [
      '<p style="display:none">a</p><style>p{}</style><script>b</script><a href="http://h"><img src="p_(1)"></a>',
      ["image p_%281%29"],
    ],
    [
      '<div><table><tr><td class="js-line-number">1</td><td><b>a</b><table><tr><td>b</td><td>c</td></tr></table></td></tr></table></div>',
      ["table(1) ‹bold|a›¶b¶c"],
    ],
    ["<table></table>a", ["a"]],
    [
      '<div style="white-space: pre-wrap">\n<p>a\n\n  b</p>\n</div><p style="white-space: normal">c\nd</p>',
      ["a", "  b", "c d"],
    ],
    [
      '<pre><code><span style="display: block;">  a</span><div><br></div><div><div>b</div></div></code></pre>',
      ["code(Plain Text)   a¶¶b"],
    ],
    [
      '<p>Let <span><math>x<annotation encoding="application/x-tex">x_1</annotation></math><span class="katex-html">x1</span></span> be.</p>',
      ["Let ‹math x_1› be."],
    ],
    [
      '<p>Let <math alttext="x_1"><mi>x</mi></math> and <span><span style="display: none"><math alttext="y"><mi>y</mi></math></span><img src="y.svg" class="mwe-math-fallback-image-inline" alt="y"></span> be.</p>',
      ["Let ‹math x_1› and ‹math y› be."],
    ],
    [
      '<ul><li>a <span class="katex"><span class="katex-mathml"><math><msup><mi>c</mi><mn>2</mn></msup></math></span><span class="katex-html">c2</span></span></li></ul><table><tr><td><math><msqrt><mi>x</mi></msqrt></math></td></tr></table>',
      ["L1:• a ‹math c^2›", "table(1) ‹math \\sqrt{x}›"],
    ],
    [
      '<span class="katex"><span class="katex-html">x<span class="msupsub"><span class="vlist-t vlist-t2"><span class="vlist-r"><span class="vlist"><span>1</span><span>2</span></span><span class="vlist-s">​</span></span><span class="vlist-r"><span class="vlist"><span></span></span></span></span></span></span></span> is new.',
      ["x‹sub|1›‹super|2› is new."],
    ],
    [
      '<span class="mfrac"><span class="vlist-t"><span class="vlist-r"><span class="vlist"><span>2</span><span></span><span>a+b</span></span></span></span></span>, <i class="msupsub">other</i> <i class="mfrac">pages</i>',
      ["(a+b)/2, ‹italic|other› ‹italic|pages›"],
    ],
    [
      '<p>So <math display="block" alttext="a\\%%\n+b"></math> holds</p><ul><li>as <math display="block" alttext="x squared"><msup><mi>x</mi><mn>2</mn></msup></math> does</li></ul><img class="latex" alt="Gloves" src="latex.png">',
      ["So", "‹math a\\% +b›", "holds", "L1:• as ‹math x^2› does", "image latex.png"],
    ],
    [
      '<p><span data-mathml="<math><msup><mi>c</mi><mn>2</mn></msup></math>"><span>c2</span></span>, <mjx-container><svg><g data-mml-node="math" data-latex="a<b"><g data-latex="a"></g></g></svg></mjx-container>, <img class="latex" src="/?latex=n" alt="n^2"></p><img class="latex" src="p.png" alt="">',
      ["‹math c^2›, ‹math a<b›, ‹math n^2›", "image p.png"],
    ],
    ["<ul>a<li>b</li></ul><p hidden>c</p>", ["a", "L1:• b"]],
    ["<table><tr><td>a<br><br>b</td></tr></table><ul><li>a<br><br>b</li></ul>", ["table(1) a⏎⏎b", "L1:• a⏎⏎b"]],
    [
      '<ol><li>a <code style="white-space: pre">b\n  c</code></li><li>d<br><code>e<br>f</code></li></ol>',
      ["L1:1 a", "code(Plain Text) b¶  c", "L1:2 d", "code(Plain Text) e¶f"],
    ],
    [
      `a<picture>${'\n      <source srcset="p.webp">\n'.repeat(3)}      <img src="p.png">\n</picture>b<wbr>c`,
      ["a", "image p.png", "bc"],
    ],
  ])("%s", (html, blocks) => expect(outline(html2Doc(html))).toEqual(blocks));

  test("a paragraph full of links shows none of them as raw text", () => {
    const links = Array.from(
      { length: 80 },
      (_, at) => `<a href="https://a.example/the_page-${at}?x_y=z">n_${at}, *${at}*</a>`,
    );
    const runs = html2Doc(`<p>${links.join(" and ")}</p>`)?.blocks[0]?.text ?? [];
    expect(runs.filter(({ attributes }) => attributes?.link)).toHaveLength(links.length);
    expect(runs.map(({ insert }) => insert).join("")).toMatch(/^(n_(\d+), \*\2\*( and )?)+$/);
  });

  test("a table keeps spans and widths, and a broken one still becomes a valid grid", () => {
    const rows =
      '<tr><td width="50%">a</td><td rowspan="9" width="20">b</td><td>c</td></tr><tr><td colspan="3" width="400">d</td></tr>';
    const table = html2Doc(`<table>${rows}</table>`)?.blocks[0] as TableDocBlock;
    expect(table).toMatchObject({ rows: 2, cols: 3, colsWidth: [360, 100, 100] });
    expect(new CellGrid(table).getCell({ row: 1, col: 1 })).toMatchObject({ row: 0, rowSpan: 2 });
  });

  test.each([
    ["<col width=300><col width=64 span=2><col width=140>", "<td width=300>a<td width=64>b", [300, 100, 100, 140]],
    ["<colgroup span=2 width=64></colgroup><colgroup width=140></colgroup>", "<td>a", [100, 100, 140, 100]],
    ["<colgroup width=140><col width=300><col width='100%'><col span=999></colgroup>", "<td>a", [300, 100, 100, 100]],
  ])("the widths that a spreadsheet names beside the cells widen columns: %s", (columns, firstRow, colsWidth) => {
    const html = `<table>${columns}<tr>${firstRow}<tr><td>1<td>2<td>3<td>4</table>`;
    expect(html2Doc(html)?.blocks[0]).toMatchObject({ colsWidth });
  });

  test("a span that means all columns makes no column of its own", () => {
    const rows =
      "<tr><th colspan=100>h</th></tr><tr><td>a</td><td colspan=2>b</td></tr><tr><td colspan=999>c</td></tr>";
    const table = html2Doc(`<table>${rows}</table>`)?.blocks[0] as TableDocBlock;
    expect(table).toMatchObject({ rows: 3, cols: 2, colsWidth: [100, 100] });
    expect(new CellGrid(table).getCell({ row: 2, col: 1 })).toMatchObject({ row: 2, col: 0, colSpan: 2 });
  });

  test("an envelope wins over the markup, unless it holds no document", () => {
    const doc = createEmptyDocWithTitle("标题");
    expect(html2Doc(`${createEnvelopePrefix(doc)}<p>other</p>`)).toEqual(doc);
    expect(outline(html2Doc(`${createEnvelopePrefix({ blocks: [1] } as unknown as DocData)}<p>other</p>`))).toEqual([
      "other",
    ]);
  });

  test.each(["nextSibling", "parentNode", "childNodes"])("a form's field may be called %s", (name) => {
    expect(outline(html2Doc(`<form><input name=${name}><img id=${name}>a</form><p>b</p>`))).toEqual(["a", "b"]);
  });

  test.each(["<tr><td colspan=999 rowspan=999>a", "<tr><td rowspan=999>a", "<tr><td>a<tr>"])(
    "the time for a table of %s grows with its length",
    async (part) => expect(await measureGrowth((rows) => html2Doc(`<table>${rows}</table>`), part)).toBeLessThan(4),
  );

  test.each(["<ul><li>a", "<ol><li value=3>a", "<sup>a", "<blockquote>a"])(
    "the time for %s grows with its length, however deep that nests",
    // The parser itself stops nesting at 512 levels, after which little is left to grow.
    async (part) => expect(await measureGrowth((html) => html2Doc(html), part, 1000)).toBeLessThan(4),
  );

  test("foreign markup neither runs nor loads", async () => {
    const html =
      '<table><tr><td><img src="data:," onerror="document.title=\'ran\'"></td></tr></table><img src="data:," onerror="document.title=\'ran\'">';
    html2Doc(html);
    html2Doc(OFFICE + html);
    markdown2Doc(html);
    fragmentToHtml(htmlToFragment(html));
    // A picture of the page fails no sooner than those would have.
    await new Promise((onerror) => Object.assign(new Image(), { onerror, src: "data:," }));
    expect(document.title).not.toBe("ran");
  });
});

const OFFICE = '<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><style>p{}</style></head><body>';

describe("Office", () => {
  const listItem = (list: string, level: number, text: string) =>
    `<p style="margin-left:${36 * level}pt;text-indent:-18pt;mso-list:${list} level${level} lfo1"><span style="mso-list:Ignore">· </span>${text}<o:p></o:p></p>`;
  const list = listItem("l0", 1, "a") + listItem("l0", 2, "b") + listItem("l0", 1, "c") + listItem("l1", 1, "d");

  test.each<[string, string[]]>([
    [
      '<h2>T</h2>\n<p><b>a\nb</b><br><a href="file:///x">c</a><a href="https://h">d</a></p>',
      ["h2 T", "‹bold|a b›⏎c‹https://h|d›"],
    ],
    [list, ["· a", "· b", "· c", "· d"]],
    [
      '<div><p>a<span><img src="p.png" width="5" height="6"><img src="q.png" width="0"></span></p>loose</div>',
      ["a", "image p.png,5,6", "loose"],
    ],
    ["<table><tr><td>\n<p>a</p>\n</td><td>b<br>c</td></tr><tr><td>d</td></tr></table>", ["table(2) a ¦ b⏎c ¦ d ¦ "]],
    ['<ol start="3"><li>a</li><li>b<ul><li>c</li></ul></li></ol>', ["L1:3 a", "L1:4 b", "L2:• c"]],
    ["<ul><li><p>a</p><p>b</p></li></ul>", ["L1:• a", "b"]],
  ])("%s", (html, blocks) => expect(outline(html2Doc(OFFICE + html))).toEqual(blocks));

  test("lists and fonts on request", () => {
    const mail = '<ul><li style="margin-left:36pt">g</ul>';
    const outlined = '<p style="mso-outline-level:1">f</p>';
    const red = '<p style="margin-left:36pt;text-align:center"><span style="color:red">e</span></p>';
    const doc = html2Doc(OFFICE + list + red + outlined + mail, { convertList: true, convertFont: true });
    expect(outline(doc)).toEqual(["L1:• a", "L2:• b", "L1:• c", "L1:• d", "‹red|e›", "f", "L1:• g"]);
    const groups = doc?.blocks.map((block) => block.groupId) ?? [];
    expect(groups.slice(0, 4).map((id) => groups.indexOf(id))).toEqual([0, 1, 0, 3]);
    expect(doc?.blocks.filter(({ padding }) => padding)).toMatchObject([{ padding: 2, align: "center" }]);
  });
});

describe("the examples of the CommonMark standard", () => {
  const found = [...examples.replaceAll("→", "\t").matchAll(/^`{32} example\n([\s\S]*?)^\.\n([\s\S]*?)^`{32}$/gm)];
  const shownText = (doc: DocData) =>
    outline(doc)
      ?.join(" ")
      .replace(/‹[^‹›|]*\||›/g, "") ?? "";

  test("lose no word that their HTML shows", () => {
    expect(found.length).toBeGreaterThan(600);
    const losses = found.flatMap(([, markdown = "", html = ""]) => {
      // Our dialect reads these otherwise on purpose: an address may hold blanks, and links may stand inside links.
      // A reference beyond Unicode shows as the replacement character, as in a browser.
      if (/\]\(|\]<a|\(not a link\)|%5D/.test(html) || markdown.includes("&#87654321;")) return [];
      const shown = htmlToFragment(html);
      for (const hidden of shown.querySelectorAll("script, style")) hidden.remove();
      const kept = shownText(markdown2Doc(markdown));
      const words = document.createTreeWalker(shown, NodeFilter.SHOW_TEXT);
      while (words.nextNode())
        if (words.currentNode.textContent?.match(/[\p{L}\d]+/gu)?.some((word) => !kept.includes(word)))
          return [[markdown, kept]];
      return [];
    });
    expect(losses).toEqual([]);
  });

  test("keep their text when they are written and read again", () => {
    const textOf = (doc: DocData) =>
      shownText(doc)
        .replaceAll("plain text", "Plain Text")
        .replace(/[\s¶]+/g, "");
    for (const [, markdown = ""] of found) {
      const doc = markdown2Doc(markdown);
      const written = doc2markdown(doc);
      expect(textOf(markdown2Doc(written)), written).toBe(textOf(doc));
    }
  });
});
