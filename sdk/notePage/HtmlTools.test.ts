import { describe, expect, test } from "vitest";
import { measureGrowth } from "../../base/testing/measureGrowth.ts";
import { HtmlTools } from "./HtmlTools.ts";
import { xssFilter } from "./xssFilter.ts";

const build = (html: string, query = "") => HtmlTools.html2result(html, new URLSearchParams(query));
const bodyOf = async (html: string) => /<body>([^]*)<\/body>/.exec(await build(html))?.[1];

const SANDBOX = "allow-scripts allow-same-origin allow-forms allow-popups allow-presentation";

describe("the filter", () => {
  test.each([
    ['<p onclick="x()" data-a="1" class="b" foo="c">t</p>', '<p data-a="1" class="b">t</p>'],
    ['<o:p ONMOUSEOVER="x()" lang=en hidden>t</o:p>', '<o:p lang="en" hidden>t</o:p>'],
    ['<ol start="3" type="a"><li value="5">t</li></ol>', '<ol start="3" type="a"><li value="5">t</li></ol>'],
    ['<p align="center" dir="rtl">t</p>', '<p align="center" dir="rtl">t</p>'],
    ['<my-icon name="a"/>', '<my-icon name="a" />'],
    ['<a href="javascript://x">t</a>', '<a href="x">t</a>'],
    ['<a href="javascript://javascript:alert(1)">t</a>', "<a href>t</a>"],
    ['<a href="orv://open_document?guid=1">t</a>', '<a href="orv://open_document?guid=1">t</a>'],
    ['<img src="//host/a.png">', '<img src="http://host/a.png">'],
    ['<img src="index_files/图 1.png">', '<img src="index_files/图 1.png">'],
    ['<object data="a.swf" id="a"></object>', "<object></object>"],
    ['<meta http-equiv="ReFresh" content="0">', '<meta http-equiv content="0">'],
    [
      '<iframe src="https://a/" scrolling="no" srcdoc="x" sandbox="allow-top-navigation"></iframe>',
      `<iframe sandbox="${SANDBOX}" src="https://a/" scrolling="no"></iframe>`,
    ],
    ['<frame src="https://a/"><frame src="index_files/1.htm">', '<frame src><frame src="index_files/1.htm">'],
    ["<style>a > b { top: 0 }</style> a > b", "<style>a > b { top: 0 }</style> a &gt; b"],
    ["<!DOCTYPE html><?xml a?>1 < 2", "<!DOCTYPE html>1 &lt; 2"],
  ])("%s", (html, filtered) => expect(xssFilter(html)).toBe(filtered));

  test("removes frames only for the call that asks for it", () => {
    const html = `<iframe sandbox="${SANDBOX}" src="https://a/"></iframe>`;
    expect([xssFilter(html, true), xssFilter(html)]).toEqual(["", html]);
  });
});

test("the parts of a drawing that stands for billions of shapes lose each other, and so do drawings in addresses", async () => {
  const icon = '<svg><g id="a0"></g><use href="#a0"></use></svg>';
  expect(await bodyOf(icon)).toBe(icon);
  const levels = Array.from("12345678", (n) => `<g id="a${n}">${`<use href="#a${Number(n) - 1}"/>`.repeat(10)}</g>`);
  const drawing = `<svg><g id="a0"><path/></g>${levels.join("")}</svg>`;
  expect(await bodyOf(`${drawing}<p>text</p>`)).not.toMatch(/\sid=/);
  const address = `data:image/svg+xml;base64,${btoa(drawing)}`;
  for (const html of [`<img src="${address}">`, `<p style="background:url(${address.replace("d", "\\64 ")})">`])
    expect(await build(html)).toContain('"img-src http: https: blob:"');
});

test.each(["b=c ", "b ", 'b="c" ', "b = ", " ", "\tb= x="])(
  "the time for a tag that repeats %j grows with its length",
  async (part) => expect(await measureGrowth((text) => build(`<a b${text}>`), part, 10_000)).toBeLessThan(4),
);

test("cells that would overlap by the thousand lose their spans, and others keep them", () => {
  const spansIn = (rows: string) => xssFilter(`<table>${rows}</table>`).match(/(?:col|row)span="\d+"/g) ?? [];
  expect(spansIn("<tr><td colspan=3 rowspan='200'>a</td></tr>".repeat(50))).toHaveLength(100);
  expect(spansIn("<tr><td colspan=999 rowspan=999>a</td></tr>".repeat(3000))).toHaveLength(2);
});

test.each([
  { page: "of elements that never end", part: "<b>a", shown: /^(?:<b>a){400,500}a{1500}a*(?:<\/b>)+$/ },
  { page: "whose ends a browser ignores", part: "<x><p>a</x>", shown: /^(?:<x><p>a<\/p><\/x>)+$/ },
  {
    page: "that leaves out what a browser adds",
    part: "<ul><li>a<li>b</ul>",
    shown: /^(?:<ul><li>a<li>b<\/li><\/ul>)+$/,
  },
  {
    page: "with boxes behind paragraphs that never end",
    part: '<p>a<div class="b"><p>c</div>',
    shown: /^(?:<p>a<div class="b"><p>c<\/p><\/div>)+$/,
  },
  {
    page: "with drawings of empty groups",
    part: "<svg><g><g /><path /></g></svg>a",
    shown: /^(?:<svg><g><g><\/g><path><\/path><\/g><\/svg>a)+$/,
  },
])("a page $page keeps its text, and few elements open", async ({ part, shown }) => {
  const body = (await bodyOf(part.repeat(2000))) ?? "";
  expect(body).toMatch(shown);
  expect(await bodyOf(part.repeat(20))).toBe(part.repeat(20));
});

describe("the page", () => {
  test("of a note with a head gets styles at its start and scripts at its end", async () => {
    const page = await build('<HTML><HEAD lang="en"><title>$&</title></HEAD><body><header>a</header></body></HTML>');
    expect(page).toMatch(/^<html><head lang="en"><style id="orv_custom_css">/);
    expect(page).toMatch(
      /id="note-loading"[^<]*<\/style><title>\$&<\/title><script orv_style="unsave" src="\/orvDocument/,
    );
    expect(page).toMatch(/<\/script><\/head><body><header>a<\/header><\/body><\/html>$/);
  });

  test.each([
    ["a<!-- <script>$&</script>\r\n -->b", "a<!-- <script>$&</script>\r\n -->b"],
    ["a<SCRIPT>\n1 < 2</SCRIPT >b<script src=x />c", "abc"],
    ['<p class="<script">kept</p>', '<p class="&lt;script">kept</p>'],
    ['<p class="<!--c-->">a</p>', '<p class="&#60;!--c--&#62;">a</p>'],
  ])("of %j", async (html, body) => expect(await bodyOf(html)).toBe(body));

  test("replaces a saved stylesheet, but not in a clipped note", async () => {
    const html = '<style id="orv_custom_css">old {}</style>';
    expect(await build(html)).not.toContain("old {}");
    expect(await build(html, "isFromOrvClipper=1")).toContain(html);
  });

  test("takes spacing and script prefix from the query only when they are plain", async () => {
    const page = await build("", "pSpacing=20&resourcesPath=/xapp");
    expect(page).toContain("(div, p, ul, ol, dl) { margin-top: 20px; margin-bottom: 10px; }");
    expect(page).toContain("(h1, h2) { margin-top: 30px;");
    expect(page).toContain('src="/xapp/orvDocument/');
    for (const path of [
      '"><img onerror=x>',
      "//evil.example",
      "https://evil.example",
      "/ks/note/view/a/b/index_files/c",
    ]) {
      expect(await build("", `pSpacing=</style>&resourcesPath=${encodeURIComponent(path)}`)).toBe(await build(""));
    }
  });
});
