import { describe, expect, test } from "vitest";
import { isDrawable } from "./drawable.ts";
import { isDrawableFile, toDrawableAddress } from "./drawablePictures.ts";

const svg = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">${content}</svg>`;
const times = (count: number, write: (index: number) => string) =>
  Array.from({ length: count }, (_, i) => write(i)).join("");
/** Nine levels, each of which names the one before ten times. */
const levels = (write: (level: number) => string) => times(9, (index) => write(index + 1));
const toAddress = (markup: string) => `data:image/svg+xml;base64,${btoa(markup)}`;

const uses = (tag = "use", attribute = "href") =>
  svg(
    `<g id="a0"><path d="M0 0"/></g>${levels((n) => `<g id="a${n}">${`<${tag} ${attribute}="#a${n - 1}"/>`.repeat(10)}</g>`)}`,
  );
const resources = (tag: string, attribute: string) =>
  svg(
    `<${tag} id="a0"><path d="M0 0"/></${tag}>${levels(
      (n) => `<${tag} id="a${n}">${`<rect ${attribute.replace("$", `url(#a${n - 1})`)}/>`.repeat(10)}</${tag}>`,
    )}<rect ${attribute.replace("$", "url(#a9)")}/>`,
  );

describe("too much to draw:", () => {
  test.each([
    ["uses", uses()],
    ["with the older attribute", uses("use", "xlink:href")],
    ["with a prefix", uses("s:use").replace("<svg", '<svg xmlns:s="http://www.w3.org/2000/svg"')],
    ["whose ids stand before others", uses().replace(/id="a\d"/g, '$& s:id="b" ID="b"')],
    ["with codes in the names", uses().replaceAll('="#a', '="#&#x61;').replaceAll('"#', '"&#35;')],
    ["with entities", `<!DOCTYPE svg [<!ENTITY h "#a">]>${uses().replaceAll('"#a', '"&h;')}`],
    ["with an entity of markup", `<!DOCTYPE svg [<!ENTITY a "<g/>"><!ENTITY b "&a;&a;">]>${svg("&b;")}`],
    ["patterns", resources("pattern", 'fill="$"')],
    ["masks", resources("mask", 'mask="$"')],
    ["clips", resources("clipPath", 'style="clip-path:$"')],
    ["with escapes", resources("mask", 'style="mask:$"').replaceAll("url(#", "u\\72l(\\23 ")],
    ["markers", resources("marker", 'marker-start="$" marker-end="$"')],
    [
      "corners with markers",
      svg(
        `<marker id="a0"><path d="M0 0"/></marker>${times(3, (n) => `<marker id="a${n + 1}"><path marker-mid="url(#a${n})" d="M0 0${"L1 1".repeat(500)}"/></marker>`)}`,
      ),
    ],
    [
      "closed lines with markers",
      svg(
        `<marker id="m">${"<path/>".repeat(500)}</marker><path marker-mid="url(#m)" d="M0 0${"z".repeat(5000)}"/><path marker-mid="url(#m)" d="M0 0h${".1".repeat(5000)}"/>`,
      ),
    ],
    [
      "corners in a style",
      svg(`<marker id="m"/><path marker-mid="url(#m)" style="d:path('M0 0${"h1".repeat(5000)}')"/>`),
    ],
    ["a long line", svg(`<path id="a" d="M0 0${"L1 1".repeat(20_000)}"/>${'<use href="#a"/>'.repeat(500)}`)],
    ["a long text", svg(`<text id="a">${"words ".repeat(5000)}</text>${'<use href="#a"/>'.repeat(500)}`)],
    [
      "ways along a long line",
      svg(
        `<path id="a" d="M0 0${"L1 1".repeat(20_000)}"/>${'<g><animateMotion><mpath href="#a"/></animateMotion></g>'.repeat(500)}`,
      ),
    ],
    [
      "a colour for many",
      svg(
        `<pattern id="a0"><path/></pattern>${levels((n) => `<pattern id="a${n}"><g fill="url(#a${n - 1})">${"<rect/>".repeat(10)}</g></pattern>`)}`,
      ),
    ],
    [
      "pictures in filters",
      svg(
        `<g id="a0"><path/></g>${levels((n) => `<filter id="f${n}"><feImage href="#a${n - 1}"/></filter><g id="a${n}">${`<rect filter="url(#f${n})"/>`.repeat(10)}</g>`)}`,
      ),
    ],
    [
      "results in a filter",
      svg(
        `<filter id="f"><feFlood result="r0"/>${levels((n) => `<feMerge result="r${n}">${`<feMergeNode in="r${n - 1}"/>`.repeat(10)}</feMerge>`)}</filter><rect filter="url(#f)"/>`,
      ),
    ],
    [
      "rules",
      svg(
        `<style>${levels((n) => `.b${n}{mask:url(#a${n - 1})}`)}</style><mask id="a0"><path/></mask>${levels((n) => `<mask id="a${n}">${`<rect class="b${n}"/>`.repeat(10)}</mask>`)}`,
      ),
    ],
    [
      "a step that looks far around",
      svg(`<filter id="f"><feMorphology radius="100"/></filter>${'<path filter="url(#f)"/>'.repeat(50)}`),
    ],
    [
      "a step that reckons with many dots",
      svg(`<filter id="f"><feConvolveMatrix order="16"/></filter>${'<path filter="url(#f)"/>'.repeat(20)}`),
    ],
    ["filters that move", svg(`<filter id="f"/>${'<path filter="url(#f)"><animate/></path>'.repeat(200)}`)],
    [
      "filters that move by a rule",
      svg(
        `<style>.a{animation:a 1s infinite}</style><g class="a">${'<path style="filter:blur(1px)"/>'.repeat(200)}</g>`,
      ),
    ],
    [
      "filters of pictures that move",
      svg(
        `<image href="${toAddress(svg("<path><animate/></path>"))}"/>${'<path style="filter:blur(1px)"/>'.repeat(200)}`,
      ),
    ],
    ["a moving part between many", svg(`<path><animate/></path>${"<path/>".repeat(50_000)}`)],
    ["thousands of accents", svg(`<text>e${`<tspan>${"\u0301".repeat(20)}</tspan>`.repeat(100)}</text>`)],
    ["accents in codes", svg(`<text>e${"&#x301;".repeat(1000)}</text>`)],
    ["a filter for each of many", svg('<path style="filter:blur(50px) blur(50px)"/>'.repeat(500))],
    [
      "columns",
      svg(
        '<foreignObject><div style="column-width:1px;height:1px"><p style="height:1000000px"/></div></foreignObject>',
      ),
    ],
    [
      "columns by a parted rule",
      svg("<style>p{column-<!-- -->width:1px}</style><foreignObject><p>a</p></foreignObject>"),
    ],
    [
      "columns by a rule in an address",
      svg(
        '<style>@import "data:text/\\a css;base64,cHtjb2x1bW5zOjFweH0=";</style><foreignObject><p>a</p></foreignObject>',
      ),
    ],
    [
      "columns by one whose type looks like none",
      svg(
        '<style>@import "data:application/x-unknown-content-type,p{columns:1px}";</style><foreignObject><p>a</p></foreignObject>',
      ),
    ],
    ["columns behind a harmless width", svg('<foreignObject><p style="columns:auto 1px">a</p></foreignObject>')],
    ["wide cells", svg(`<foreignObject><table>${'<tr><td rowspan="60000"/></tr>'.repeat(9)}</table></foreignObject>`)],
    ["circles", svg(times(9, (n) => `<g id="a${n}">${times(9, (m) => `<use href="#a${m}"/>`)}</g>`))],
    ["a drawing in a drawing", svg(`<image href="${toAddress(uses())}"/>`)],
    ["one in a rule", svg(`<style>a{background:url("data:image/svg+xml,${encodeURIComponent(uses())}")}</style>`)],
    ["a wide one", svg(`<image href="data:image/svg+xml;base64,${btoa(`\xff\xfe${uses().replace(/./g, "$&\0")}`)}"/>`)],
    ["names with tabs", uses().replaceAll('"#a', '"#&#9;a')],
    ["names in codes of an address", uses().replaceAll('"#a', '"#%C3%A9').replaceAll('id="a', 'id="é')],
    ["parts in a style", svg(`<style>${uses()}</style><use href="#a9"/>`)],
    ["behind a style", svg(`<style><!-- </style></svg> --></style>${uses()}`)],
    ["behind an instruction", `<?x <svg/> ?>${uses()}`],
    ["behind a bracket", `<!DOCTYPE svg [<!ENTITY x "]"><!ENTITY h "#a">]>${uses().replaceAll('"#a', '"&h;')}`],
    [
      "attributes from the declarations",
      `<!DOCTYPE svg [${levels((n) => `<!ATTLIST n${n}:use href CDATA "#a${n - 1}">`)}]>${svg(
        `<g id="a0"/>${levels((n) => `<g id="a${n}" xmlns:n${n}="http://www.w3.org/2000/svg">${`<n${n}:use/>`.repeat(10)}</g>`)}`,
      )}`,
    ],
    [
      "inherited names",
      svg(
        `<mask id="a0"><path/></mask>${levels((n) => `<mask id="a${n}" style="--m:url(#a${n - 1})">${'<rect style="mask:var(--m)"/>'.repeat(10)}</mask>`)}`,
      ),
    ],
    [
      "inherited names between what looks like a comment",
      svg(
        `<text>/*</text><mask id="a0"><path/></mask>${levels((n) => `<mask id="a${n}" style="--m:url(#a${n - 1})">${'<rect style="mask:var(--m)"/>'.repeat(10)}</mask>`)}<text>*/</text>`,
      ),
    ],
    ["a rule in an address", svg(`<style>@import "data:text/css,rect{mask:url(%23a)}";</style><mask id="a"/>`)],
  ])("%s", (_, markup) => {
    expect(isDrawable(markup)).toBe(false);
  });
});

describe("drawn:", () => {
  test.each([
    ["thousands of shapes", svg('<path class="a" style="fill:#abc" d="M0 0L1 1"/>'.repeat(50_000))],
    ["a chart of many marks", svg(`<defs><path id="m"/></defs>${'<use xlink:href="#m" x="1"/>'.repeat(30_000)}`)],
    [
      "arrows by a rule that fits the arrow too",
      svg(
        `<style>path{marker-end:url(#arrow)}</style><marker id="arrow"><path d="M0 0L9 9"/></marker>${'<path d="M0 0L9 9L0 9"/>'.repeat(500)}`,
      ),
    ],
    [
      "clips and colours of a drawing program",
      `<?xml version="1.0"?><!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "x" [<!ENTITY ns "http://x/">]><!-- > -->${svg(
        times(
          300,
          (n) =>
            `<style>.c${n}{clip-path:url(#k${n});fill:url(#g${n})}</style><linearGradient id="g${n}"><stop/><stop/></linearGradient><clipPath id="k${n}"><rect/></clipPath><g class="c${n}">${"<path/>".repeat(20)}</g>`,
        ),
      )}`,
    ],
    [
      "shadows",
      svg(
        `<filter id="f">${times(20, (n) => `<feColorMatrix in="SourceAlpha" result="alpha"/><feOffset in="alpha" result="alpha"/><feComposite in2="alpha" operator="out"/><feBlend in2="e${n}" result="e${n + 1}"/>`)}<feBlend in="SourceGraphic" in2="e20"/></filter><g filter="url(#f)"/>`,
      ),
    ],
    [
      "labels and icons of a diagram",
      svg(
        `<g><foreignObject><div xmlns="http://www.w3.org/1999/xhtml">a<br>b<hr/></div></foreignObject><image href="${toAddress(svg("<path/>"))}"/></g>`.repeat(
          200,
        ),
      ),
    ],
    [
      "a moving diagram with shadows",
      svg(
        `<filter id="f"><feDropShadow/></filter>${'<g><rect filter="url(#f)"/><path><animate/></path></g>'.repeat(60)}`,
      ),
    ],
    [
      "shadows beside a movement that no part has",
      svg(
        `<style>@keyframes dash{to{stroke-dashoffset:0}}.fast{animation:dash 1s infinite}rect{filter:drop-shadow(1px 1px 1px #000)}</style>${"<rect/>".repeat(200)}`,
      ),
    ],
    [
      "a moving part on a photo",
      svg(`<path><animate/></path><image href="data:image/png;base64,${"A".repeat(5_000_000)}"/>`),
    ],
    [
      "a page with all its styles",
      svg(
        '<marker id="m"/><path marker-end="url(#m)" style="d:none;clip-path:path(\'M0 0\')"/><foreignObject><p style="columns: auto; column-width: auto">a</p></foreignObject>',
      ),
    ],
    [
      "words that mean something in a style",
      svg(
        '<marker id="m"/><path marker-end="url(#m)" data-label="Columns: d: id"/><text>Columns: id, name</text><text>+ path(): string</text>',
      ),
    ],
  ])("%s", (_, markup) => {
    expect(isDrawable(markup)).toBe(true);
  });
});

test.each([
  ["comments between a name and its value", `columns${"/**/".repeat(50_000)}`],
  ["addresses without an end", "data:image/svg".repeat(20_000)],
  ["one long name", "a".repeat(300_000)],
  ["names of quotes", "''".repeat(150_000)],
  ["comments without an end", "/*a".repeat(100_000)],
])("%s are read in one pass", (_, text) => {
  // Read anew from each place, they would take minutes.
  isDrawable(svg(`<style>${text}</style><path style="${text}" ${text}/>`));
});

test("a file is read in the encoding in which a browser reads it", () => {
  const markup = uses();
  const wide = Uint8Array.from([0xff, 0xfe, ...Array.from(markup, (char) => [char.charCodeAt(0), 0]).flat()]);
  const toBytes = (text: string) => new TextEncoder().encode(text);
  expect([wide, toBytes(markup)].map(isDrawableFile)).toEqual([false, false]);
  expect(isDrawableFile(toBytes(`<?xml version="1.0" encoding="UTF-16"?>${svg("<path/>")}`))).toBe(true);
  // "é" in the file's own encoding, and as a code.
  const latin = `<?xml version="1.0" encoding="ISO-8859-1"?>${markup.replaceAll('id="a', 'id="é').replaceAll('"#a', '"#&#233;')}`;
  expect(isDrawableFile(Uint8Array.from(latin, (char) => char.charCodeAt(0)))).toBe(false);
});

describe("in a page, a drawing can't hide behind", () => {
  test.each([
    ["a comment that ends early", `<!--> ${uses()} -->`],
    ["another one", `<!-- --!> ${uses()} -->`],
    ["a literal text", `<![CDATA[ > ${uses()} ]]>`],
    ["a quote in an end", `</p a=b"> ${uses().replaceAll('"', "'")} ">`],
    ["plain text", `<title><!--</title>${uses()}<!-- -->`],
    ["plain text that has not ended", `<title></title><title></titles><!--</title>${uses()}<!-- -->`],
    ["plain text whose tag ends later", `<title a"b="></title>" ><!--</title>${uses()}<!-- -->`],
    ["a script", `<script><!--</script>${uses()}<!-- -->`],
    ["a script in a script", `<script><a <!--<script></script><!--</script>${uses()}<!-- -->`],
    ["a style in plain text", `<title><style></title>${uses()}</style>`],
    ["a style in a formula", `<math><style><mtext>${uses()}</mtext></style></math>`],
    ["a quote in plain text", `<title><p a="</title>${uses().replaceAll('"', "")} data:image/svg,<svg/>"></p>`],
    ["an instruction that holds a style", `<?<style>${uses()}`],
    ["a second id", uses().replace(/id="a\d"/g, '$& id="b"')],
    ["the name of a character", uses().replaceAll('"#a', '"&num;a')],
  ])("%s", (_, page) => {
    expect(isDrawable(page, true)).toBe(false);
  });

  test("and honest comments, styles and icons do no harm", () => {
    const icon = svg('<symbol id="i"><path/></symbol>');
    const page = `<!-- a --><!--[if IE]><style>p {}</style><script src="a"></script><![endif]--><title>A &ndash; b</title><style>a > b {}</style>${icon}<p title="a > b">&num;1</p><svg aria-label="T&eacute;l&eacute;phone"><use href="#i"/></svg>`;
    expect(isDrawable(page, true)).toBe(true);
  });
});

test("an address is kept unless it holds a drawing that can't be drawn", () => {
  const [good, bad] = [svg("<path/>"), uses()];
  const kept = [
    toAddress(good),
    `data:image/svg+xml;utf8,${good}`,
    "data:image/png;base64,AAAA",
    "https://a/b.svg",
    "a.svg",
  ];
  expect(kept.map(toDrawableAddress)).toEqual(kept);
  const refused = [
    toAddress(bad),
    ` DATA:image/SVG+xml,${bad}`,
    `data:image/svg+xml;charset=utf-8,${encodeURIComponent(bad)}`,
    toAddress(bad).replace("data", "da\tta").replace("svg", "s\nvg"),
  ];
  for (const address of refused) expect(toDrawableAddress(address)).toBe("data:,");
});
