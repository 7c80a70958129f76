import { type CellObject, utils, write } from "@e965/xlsx";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { expect, onTestFinished, test } from "vitest";
import { base64ToBytes } from "../../../../base/index.ts";
import { drawOfficeFile, UnreadableFileError } from "./drawOfficeFile.ts";
import type { OfficeKind } from "./officeRequests.ts";

const OFFICE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
const LINKS = "http://schemas.openxmlformats.org/package/2006/relationships";

const pack = (parts: Record<string, string | Uint8Array>) =>
  zipSync(
    Object.fromEntries(
      Object.entries(parts).map(([name, part]) => [name, typeof part === "string" ? strToU8(part) : part]),
    ),
  );

/** A part that names others: the kind of each, its place and whether it lies outside. */
const relate = (...others: [kind: string, target: string, mode?: string][]) =>
  `<Relationships xmlns="${LINKS}">${others
    .map(([kind, target, mode], index) => {
      const place = mode ? `Target="${target}" TargetMode="${mode}"` : `Target="${target}"`;
      return `<Relationship Id="r${index + 1}" Type="${OFFICE}/${kind}" ${place}/>`;
    })
    .join("")}</Relationships>`;

const SHAPE = "http://schemas.openxmlformats.org/drawingml/2006/main";
const WORDS = `xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:a="${SHAPE}" xmlns:r="${OFFICE}"`;
const packWord = (body: string, relations: Parameters<typeof relate>, parts: Record<string, string | Uint8Array>) =>
  pack({
    "_rels/.rels": relate(["officeDocument", "word/document.xml"]),
    "word/_rels/document.xml.rels": relate(...relations),
    "word/document.xml": `<w:document ${WORDS}><w:body>${body}</w:body></w:document>`,
    ...parts,
  });
const makeWord = (enclosedPage: string) =>
  packWord(
    `<w:p><w:r><w:rPr><w:b/></w:rPr><w:t>Minutes</w:t></w:r></w:p>
    <w:p><w:hyperlink r:id="r1"><w:r><w:t>&lt;script&gt;</w:t></w:r></w:hyperlink></w:p>
    <w:sdt><w:sdtPr/><w:sdtContent><w:p><w:r><w:t>\uf0fc Done</w:t></w:r></w:p></w:sdtContent></w:sdt><w:altChunk r:id="r2"/>`,
    [
      ["hyperlink", "https://example.com/", "External"],
      ["aFChunk", "page.html"],
    ],
    { "word/page.html": enclosedPage },
  );
/** A click on its drawing, or on what its template becomes, would lead elsewhere. */
const WORD = makeWord(`<p onclick="alert()">Enclosed <a href="https://example.com/">page</a></p><script>alert()</script>
  <svg><a><set attributeName="href" to="https://example.com/"/><text y="20">Drawing</text></a></svg>
  <div><template shadowrootmode="open"><a href="https://example.com/">Template</a></template></div>`);
/** A page as some programs enclose it, with a picture that it names. */
const makeMail = (page: string, place: string, picture: string) => `MIME-Version: 1.0
Content-Type: multipart/related; boundary="part"

--part
Content-Type: text/html

${page}
--part
Content-Type: image/png
Content-Location: ${place}
Content-Transfer-Encoding: base64

${picture}
--part--`;
/** A few lines that stand for a billion of them. */
const ENDLESS = `<svg xmlns="http://www.w3.org/2000/svg"><path id="l0" d="M0 0h9"/>${Array.from({ length: 9 }, (_, i) => `<g id="l${i + 1}">${`<use href="#l${i}"/>`.repeat(10)}</g>`).join("")}<use href="#l9"/></svg>`;
const place = (graphic: string) =>
  `<w:drawing><w:inline><a:graphic><a:graphicData>${graphic}</a:graphicData></a:graphic></w:inline></w:drawing>`;
const PICTURE = `<a:pic><a:blipFill><a:blip r:embed="r1"/></a:blipFill><a:spPr/></a:pic>`;
const makePicture = (name: string, picture: string | Uint8Array, times = 1, drawing = place(PICTURE)) =>
  packWord(`<w:p><w:r>${drawing}</w:r></w:p>`.repeat(times), [["image", name]], {
    [`word/${name}`]: picture,
    "[Content_Types].xml": `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="svg" ContentType="image/svg+xml"/></Types>`,
  });

const SHOW = `xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main" xmlns:a="${SHAPE}" xmlns:r="${OFFICE}"`;
const makeSlides = (text: string, times = 1) =>
  pack({
    "_rels/.rels": relate(["officeDocument", "ppt/presentation.xml"]),
    "ppt/_rels/presentation.xml.rels": relate(["slide", "slides/slide1.xml"]),
    "ppt/presentation.xml": `<p:presentation ${SHOW}><p:sldIdLst>${`<p:sldId id="256" r:id="r1"/>`.repeat(times)}</p:sldIdLst><p:sldSz cx="9144000" cy="6858000"/></p:presentation>`,
    "ppt/slides/slide1.xml": `<p:sld ${SHOW}><p:cSld><p:spTree><p:sp><p:nvSpPr><p:cNvPr id="2" name="T"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr>
    <p:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="4000000" cy="900000"/></a:xfrm><a:prstGeom prst="rect"/></p:spPr>
    <p:txBody><a:bodyPr/><a:p><a:r><a:t>${text}</a:t></a:r></a:p>
    ${[0, 1, 1, 0, 1].map((level) => `<a:p><a:pPr lvl="${level}"><a:buAutoNum type="arabicPeriod"/></a:pPr><a:r><a:t>x</a:t></a:r></a:p>`).join("")}
    <a:p><a:r><a:t>Slide </a:t></a:r><a:fld type="slidenum"><a:rPr/><a:t>‹#›</a:t></a:fld></a:p></p:txBody></p:sp></p:spTree></p:cSld></p:sld>`,
  });

function makeWorkbook(): Uint8Array {
  const first = utils.aoa_to_sheet([["Paid", new Date(2026, 0, 31), 0.25]]);
  Object.assign(first.C1, { z: "0%" });
  first["!merges"] = [{ s: { r: 1, c: 0 }, e: { r: 2, c: 1 } }];
  // The first row is too low for its text.
  first["!rows"] = [{ hpt: 5 }, { hpt: 30 }];
  const book = utils.book_new(first, "Bills");
  utils.book_append_sheet(book, utils.aoa_to_sheet([["<script>"]]), "Notes & more");
  return new Uint8Array(write(book, { type: "array", bookType: "xlsx" }));
}

/** The page in its frame, as somebody sees it who gives it no scripts. */
async function show(html: string): Promise<Document> {
  const frame = document.createElement("iframe");
  frame.sandbox.add("allow-same-origin");
  frame.srcdoc = html;
  const loaded = new Promise((resolve) => frame.addEventListener("load", resolve));
  document.body.append(frame);
  onTestFinished(() => frame.remove());
  await loaded;
  return frame.contentDocument?.querySelector("iframe")?.contentDocument ?? expect.unreachable("no page");
}

const draw = (bytes: Uint8Array, kind: OfficeKind) =>
  drawOfficeFile(new Blob([new Uint8Array(bytes)]), kind, "Not shown");

/** It lies on its side in the file, 200 pixels wide, with a note of the camera that it was held upright. */
async function makeUprightPhoto(): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(200, 100);
  canvas.getContext("2d")?.fillRect(0, 0, 9, 9);
  const drawn = new Uint8Array(await (await canvas.convertToBlob({ type: "image/jpeg" })).arrayBuffer());
  const turn = [77, 77, 0, 42, 0, 0, 0, 8, 0, 1, 1, 18, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0];
  return Uint8Array.of(255, 216, 255, 225, 0, 34, ...strToU8("Exif\0\0"), ...turn, ...drawn.subarray(2));
}

test("a page that a Word file encloses as a mail has its pictures", async () => {
  const mail = makeMail('<p>Enclosed</p><img src="sea.png">', "sea.png", "iVBORw0K");
  const page = await show(await draw(makeWord(mail), "docx"));
  expect(page.body.innerText).toContain("Enclosed");
  expect(page.querySelector("img")?.src).toBe("data:image/png;base64,iVBORw0K");
});

test("a Word file shows its text and its looks, and leads nowhere", async () => {
  const page = await show(await draw(WORD, "docx"));
  expect(page.body.innerText).toContain("Minutes");
  const [bold] = [...page.querySelectorAll("section span")].filter((span) => span.textContent === "Minutes");
  expect(getComputedStyle(bold ?? expect.unreachable("no text")).fontWeight).toBe("700");
  for (const text of ["<script>", "✓ Done", "Enclosed page"]) expect(page.body.innerText).toContain(text);
  expect(page.querySelector("script, [href], set")).toBeNull();
  expect([...page.querySelectorAll("*")].filter(({ shadowRoot }) => shadowRoot)).toEqual([]);

  const refused = new Promise((resolve) =>
    page.defaultView?.parent.document.addEventListener("securitypolicyviolation", resolve),
  );
  page.body.appendChild(Object.assign(page.createElement("a"), { href: "/elsewhere" })).click();
  expect(await refused).toMatchObject({ effectiveDirective: "frame-src" });
});

const say = (text: string) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`;
const line = (content: string) => `<w:p>${content}</w:p>`;
const readLines = (page: Document) =>
  page.body.innerText
    .replaceAll(/[\u00a0\u2003]/g, " ")
    .split(/\n+/)
    .filter(Boolean);

test("a Word file shows every word, however it is stored", async () => {
  const box = (text: string) => `<w:txbxContent>${line(say(text))}</w:txbxContent>`;
  const note = (id: number) =>
    `<w:r><w:rPr><w:vertAlign w:val="superscript"/></w:rPr><w:footnoteReference w:id="${id}"/></w:r>`;
  const stored = [
    `${say("At ")}<w:r><w:noBreakHyphen/><w:t>18 °C </w:t><w:sym w:font="Symbol" w:char="F0A3"/><w:cr/><w:t>Next</w:t></w:r>`,
    `${say("Figure ")}<w:fldSimple w:instr="SEQ Figure">${say("7")}</w:fldSimple>`,
    `<w:r><w:fldChar w:fldCharType="begin"><w:ffData><w:checkBox><w:default w:val="0"/><w:checked/></w:checkBox></w:ffData></w:fldChar><w:instrText>FORMCHECKBOX</w:instrText><w:fldChar w:fldCharType="end"/><w:t> Yes</w:t></w:r>`,
    `<w:moveFrom>${say("Old ")}</w:moveFrom><w:moveTo>${say("New ")}</w:moveTo><w:hyperlink><w:ins>${say("link")}</w:ins></w:hyperlink>`,
    `<w:r><w:ruby><w:rt>${say("nǐ")}</w:rt><w:rubyBase>${say("你")}</w:rubyBase></w:ruby></w:r>`,
    `${say("Boxes")}<w:r><w:drawing>${box("One")}</w:drawing></w:r><w:r><w:pict><w:group>${box("Two")}${box("Three")}</w:group></w:pict></w:r>`,
    `${say("First")}${note(1)}<w:r><w:br w:type="page"/></w:r>`,
    `${say("Second")}${note(2)}`,
  ];
  const notes = [1, 2].map((id) => `<w:footnote w:id="${id}">${line(say(`Note ${id}`))}</w:footnote>`);
  const word = packWord(stored.map(line).join(""), [["footnotes", "footnotes.xml"]], {
    "word/footnotes.xml": `<w:footnotes ${WORDS}>${notes.join("")}</w:footnotes>`,
  });
  const page = await show(await draw(word, "docx"));
  const shown =
    "At \u201118 °C ≤|Next|Figure 7|☒ Yes|New link|你nǐ|Boxes|One|Two|Three|First1|1 Note 1|Second2|2 Note 2";
  expect(readLines(page)).toEqual(shown.split("|"));
});

test("a Word file's lists have the numbers that its own program gives them", async () => {
  const level = (index: number, format: string, text: string) =>
    `<w:lvl w:ilvl="${index}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`;
  const item = (list: number, index?: number) =>
    line(
      `<w:pPr><w:numPr>${index ? `<w:ilvl w:val="${index}"/>` : ""}<w:numId w:val="${list}"/></w:numPr></w:pPr>${say("x")}`,
    );
  const numbering = `<w:numbering ${WORDS}>
    <w:abstractNum w:abstractNumId="0">${level(0, "upperLetter", "Annex %1")}${level(1, "decimal", "%1.%2")}</w:abstractNum>
    <w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num><w:num w:numId="2"><w:abstractNumId w:val="0"/></w:num>
    <w:num w:numId="3"><w:abstractNumId w:val="0"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride></w:num>
    </w:numbering>`;
  // The second list goes on with the first, and the third begins anew.
  const body = [item(1), item(1, 1), item(1, 1), item(2), item(2, 1), item(3), item(3)];
  const word = packWord(body.join(""), [["numbering", "numbering.xml"]], { "word/numbering.xml": numbering });
  const shown = ["Annex A x", "A.1 x", "A.2 x", "Annex B x", "B.1 x", "Annex A x", "Annex B x"];
  expect(readLines(await show(await draw(word, "docx")))).toEqual(shown);
});

test("a Word file's fields show what they have led to, and its pages their numbers", async () => {
  const mark = (kind: string, content = "") => `<w:r><w:fldChar w:fldCharType="${kind}">${content}</w:fldChar></w:r>`;
  const field = (code: string, result = "") =>
    `${mark("begin")}<w:r><w:instrText>${code}</w:instrText></w:r>${result && mark("separate") + say(result)}${mark("end")}`;
  const choice = `<w:ffData><w:ddList><w:result w:val="1"/><w:listEntry w:val="Tea"/><w:listEntry w:val="Milk"/></w:ddList></w:ffData>`;
  const letter = [
    `${say("Dear ")}${mark("begin")}<w:r><w:instrText>IF </w:instrText></w:r>${field("MERGEFIELD kind", "f")}${mark("separate")}${say("Ms")}${mark("end")}${say(" Li")}`,
    `${mark("begin", choice)}${mark("end")}`,
    field("MACROBUTTON None [Address]"),
    `<w:r><w:br w:type="page"/></w:r>${say("Bye")}`,
  ];
  const section = `<w:sectPr><w:footerReference w:type="default" r:id="r1"/></w:sectPr>`;
  const word = packWord(letter.map(line).join("") + section, [["footer", "footer1.xml"]], {
    "word/footer1.xml": `<w:ftr ${WORDS}>${line(`${field("PAGE")}${say(" of ")}${field("NUMPAGES", "9")}`)}</w:ftr>`,
  });
  const shown = ["Dear Ms Li", "Milk", "[Address]", "1 of 2", "Bye", "2 of 2"];
  expect(readLines(await show(await draw(word, "docx")))).toEqual(shown);
});

test("a Word file's sections begin a page only where they ask for it", async () => {
  const section = (type: string, header = "", more = "") =>
    `<w:sectPr>${header}<w:type w:val="${type}"/>${more}</w:sectPr>`;
  const end = (type: string, more = "") => `<w:pPr>${section(type, "", more)}</w:pPr>`;
  const edges = (left: number) => `<w:pgMar w:left="${left}" w:right="0"/>`;
  const newPage = `<w:r><w:br w:type="page"/></w:r>`;
  const texts = [
    line(end("continuous", edges(300)) + say("One") + `<w:r><w:footnoteReference w:id="1"/></w:r>`),
    line(end("continuous", edges(900)) + say("Two")),
    line(end("nextPage") + say("Three") + newPage),
    line(end("continuous") + say("Four")),
    line(end("continuous", `<w:pgSz w:w="9000" w:h="6000"/>`) + say("Lying")),
    line(end("nextPage") + say("Five")),
    line(say("Six")),
  ];
  const withHeader = section("continuous", `<w:headerReference w:type="default"/>`);
  const word = packWord(texts.join("") + withHeader, [["footnotes", "footnotes.xml"]], {
    "word/footnotes.xml": `<w:footnotes ${WORDS}><w:footnote w:id="1">${line(say("Note"))}</w:footnote></w:footnotes>`,
  });
  const page = await show(await draw(word, "docx"));
  const pages = [...page.querySelectorAll("section")].map((each) => each.innerText.split(/\s+/).join(" ").trim());
  expect(pages).toEqual(["One1 Two 1 Note", "Three", "Four", "Lying", "Five", "Six"]);
  const [left, further] = [...page.querySelectorAll("article p")].map((each) => each.getBoundingClientRect().left);
  expect(further).toBeGreaterThan(left as number);
});

test("a Word file's pages shrink to their window, and of wider ones the left side can be reached", async () => {
  const size = (width: number) => `<w:sectPr><w:pgSz w:w="${width}" w:h="12000"/></w:sectPr>`;
  const word = packWord(
    line(`<w:pPr>${size(12_000)}</w:pPr>${say("Upright")}`) + line(say("Lying")) + size(17_000),
    [],
    {},
  );
  const page = await show(await draw(word, "docx"));
  const [upright, lying] = [...page.querySelectorAll("section")].map((each) => each.getBoundingClientRect());
  const { width = 0 } = page.defaultView?.visualViewport ?? {};
  expect(upright?.left).toBeGreaterThan(0);
  expect(upright?.right).toBeLessThan(width);
  expect(lying?.right).toBeGreaterThan(width);
  expect(lying?.left).toBe(0);
});

test("a file full of large pictures stays light", async () => {
  // Noise, which no format makes small.
  const canvas = new OffscreenCanvas(2000, 2000);
  const dots = new ImageData(canvas.width, canvas.height);
  for (let i = 0; i < dots.data.length; i += 65_536) crypto.getRandomValues(dots.data.subarray(i, i + 65_536));
  canvas.getContext("2d")?.putImageData(dots, 0, 0);
  const word = makePicture("photo.png", new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer()));
  const html = await draw(word, "docx");
  expect(html.length).toBeLessThan(word.length);
  expect((await show(html)).querySelector<HTMLImageElement>("p img")?.naturalWidth).toBe(2000);
});

test("a photo isn't turned once more than its markup says", async () => {
  const page = await show(await draw(makePicture("photo.jpg", await makeUprightPhoto()), "docx"));
  expect(page.querySelector<HTMLImageElement>("p img")?.naturalWidth).toBe(200);
});

/** Twice as wide as high, with the note that Word puts into each. */
const placePhoto = (degrees: number, crop = "") =>
  `<a:pic><a:blipFill><a:blip r:embed="r1"><a:extLst><a:ext uri="{28A0092B}"/></a:extLst></a:blip>${crop}</a:blipFill>
  <a:spPr><a:xfrm rot="${degrees * 60_000}"><a:ext cx="1905000" cy="952500"/></a:xfrm></a:spPr></a:pic>`;

test.each([
  ["turned by 90 degrees", place(placePhoto(90)), 2],
  ["turned by 45 degrees", place(placePhoto(45)), 1],
  [
    "in front of the text",
    place(placePhoto(90)).replaceAll("w:inline>", "w:anchor>").replace("<w:anchor>", "$&<w:wrapNone/>"),
    2,
  ],
  ["in a turned group", place(`<a:wgp><a:grpSpPr><a:xfrm rot="1800000"/></a:grpSpPr>${placePhoto(60)}</a:wgp>`), 2],
  [
    "of older programs",
    `<w:pict><w:shape style="width:150pt;height:75pt;rotation:-90"><w:imagedata r:id="r1"/></w:shape></w:pict>`,
    2,
  ],
])("photos %s have room above each other", async (_, drawing, ratio) => {
  const page = await show(await draw(makePicture("photo.jpg", await makeUprightPhoto(), 2, drawing), "docx"));
  const [first, second] = [...page.querySelectorAll("img")].map((photo) => photo.getBoundingClientRect());
  expect(first?.width).toBeGreaterThan(20);
  expect(first?.height).toBeCloseTo(ratio * (first?.width ?? 0), 0);
  expect(second?.top).toBeGreaterThanOrEqual(first?.bottom ?? Infinity);
});

test("what is left of a cropped photo stands in its place", async () => {
  const drawing = place(placePhoto(90, `<a:srcRect l="50000"/>`));
  const page = await show(await draw(makePicture("photo.jpg", await makeUprightPhoto(), 1, drawing), "docx"));
  const photo = page.querySelector("img") ?? expect.unreachable("no photo");
  const whole = photo.getBoundingClientRect();
  const room = photo.parentElement?.getBoundingClientRect();
  // Its left half is the upper one now.
  expect((whole.top + whole.bottom) / 2).toBeCloseTo(room?.top ?? Infinity, 0);
  expect(whole.bottom).toBeCloseTo(room?.bottom ?? Infinity, 0);
});

test("a picture that stands on each page is there once", async () => {
  const dot = base64ToBytes("R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw==");
  const picture = new Uint8Array(100_000);
  picture.set(dot);
  const html = await draw(makePicture("logo.gif", picture, 50), "docx");
  expect(html.length).toBeLessThan(300_000);
  const images = [...(await show(html)).querySelectorAll("img")];
  expect(images.filter((image) => getComputedStyle(image).content.startsWith("url("))).toHaveLength(50);
});

test("a workbook shows a sheet at a time, its values as they are formatted", async () => {
  const page = await show(await draw(makeWorkbook(), "xlsx"));
  expect(page.querySelector("table")?.innerText).toMatch(/Paid\s+1\/31\/2026\s+25%/);
  expect(page.querySelector("td[colspan='2'][rowspan='2']")).not.toBeNull();
  expect(page.body.innerText).not.toContain("<script>");
  [...page.querySelectorAll("label")].find((label) => label.innerText === "Notes & more")?.click();
  expect(page.body.innerText).toContain("<script>");
});

test("cells show their whole values as their formats say, and a formula that nobody has computed", async () => {
  const cases: [code: string, value: number, text: string, color?: string][] = [
    ["General", 987654321, "987654321"],
    ["General", 4006381333931, "4006381333931"],
    ['[$-804]"周"aaa', 46384, "周一"],
    ['[DBNum2][$-804]General"元"', 100203, "壹拾万零贰佰零叁元"],
    ['[DBNum1][$-804]yyyy"年"m"月"d"日"', 46369, "二〇二六年十二月十三日"],
    ["dd.mm.yyyy hh:mm", 46384.5, "28.12.2026 12:00"],
    ['[$-804]yyyy"年"m"月"d"日";@', 46384, "2026年12月28日"],
    ["[$-407]d/\\ mmmm\\ yyyy;@", 46384, "28. Dezember 2026"],
    ['上午/下午h"时"', 0.75, "下午6时"],
    ["[h]:mm", 1.5, "36:00"],
    ["h:mm", -0.5, "######"],
    ["0.0 %", 0.125, "12.5 %"],
    ['0!.0,"万"', 123456, "12.3万"],
    ["0.0 kg", 12.5, "12.5 kg"],
    ["[$-407]#,##0", 1234, "1,234"],
    ["#,##0.00\\ [$€-407]", 1234.5, "1,234.50 €"],
    ["#,##0.00;[Red]#,##0.00", -1234567.5, "1,234,567.50", "rgb(255, 0, 0)"],
  ];
  const sheet = utils.aoa_to_sheet(cases.map(([, value]) => [value, "next"]));
  for (const [index, [code]] of cases.entries()) Object.assign(sheet[`A${index + 1}`], { z: code });
  Object.assign(sheet.B1, { t: "z", f: "SUM(A1:A2)" });
  const bytes = write(utils.book_new(sheet, "Bills"), { type: "array", bookType: "xlsx" });
  const page = await show(await draw(new Uint8Array(bytes), "xlsx"));
  const cells = [...page.querySelectorAll<HTMLElement>("td:nth-child(2)")].slice(0, cases.length);
  expect(cells.map((cell) => cell.innerText)).toEqual(cases.map(([, , text]) => text));
  expect(cells.filter((cell) => cell.scrollWidth > cell.clientWidth)).toEqual([]);
  expect(getComputedStyle(cells.at(-1) as HTMLElement).color).toBe(cases.at(-1)?.[3]);
  expect(page.body.innerText).toContain("=SUM(A1:A2)");
});

test.each([
  { name: "nothing", looks: "", usual: (digit: number) => Math.ceil((8 * digit + 5) / 8) * 8 },
  { name: "a usual width", looks: `<sheetFormatPr defaultColWidth="15"/>`, usual: (digit: number) => 15 * digit },
  {
    name: "a usual count",
    looks: `<sheetFormatPr baseColWidth="20"/>`,
    usual: (digit: number) => Math.ceil((20 * digit + 5) / 8) * 8,
  },
])("columns are as wide as their file says, which has $name for the others", async ({ looks, usual }) => {
  // The date is a text, and has room beside it.
  const sheet = utils.aoa_to_sheet([["2026年12月30日"]]);
  sheet["!cols"] = [{ width: 3.6 }, { width: 10 }, { width: 30 }, { level: 1 }];
  const parts = unzipSync(new Uint8Array(write(utils.book_new(sheet, "Shifts"), { type: "array", bookType: "xlsx" })));
  const part = "xl/worksheets/sheet1.xml";
  const told = strFromU8(parts[part] as Uint8Array).replace("<cols>", `${looks}<cols>`);
  const page = await show(await draw(pack({ ...parts, [part]: told }), "xlsx"));
  const heads = [...page.querySelectorAll("th")].slice(1, 6);
  // Each system has other fonts.
  const digits = page.querySelector("td")?.appendChild(document.createElement("span")) ?? expect.unreachable("no cell");
  digits.textContent = "0".repeat(100);
  const digit = Math.round(digits.getBoundingClientRect().width / 100);
  expect(heads.map((head) => Math.round(head.getBoundingClientRect().width))).toEqual(
    [3.6 * digit, 10 * digit, 30 * digit, usual(digit), usual(digit)].map(Math.round),
  );
});

test("a text says so that is cut within an amount", async () => {
  const texts = ["Invoice of 12,345,678,901,234,567 EUR", "No 7 for the garden of Mr Miller, 12,500 EUR"];
  const sheet = utils.aoa_to_sheet(texts.map((text) => [text, "next"]));
  sheet["!cols"] = [{ width: 16 }];
  const bytes = write(utils.book_new(sheet, "Bills"), { type: "array", bookType: "xlsx" });
  const page = await show(await draw(new Uint8Array(bytes), "xlsx"));
  const cells = [...page.querySelectorAll("tr")].slice(1, 3).map((row) => row.children[1]);
  const isMarked = (cell: Element | undefined) =>
    !!cell?.firstElementChild && getComputedStyle(cell.firstElementChild).textOverflow === "ellipsis";
  expect(cells.map(isMarked)).toEqual([true, false]);
});

test("amounts that are texts show whole, and a plan's heads leave its days narrow", async () => {
  const amounts =
    "31.12.2026|2026年12月30日|USD 1,234|1 234 567,50 zł|1 234,50 руб.|R$ 1.234,50|kr 1 234|12345元|1.234 Euro|≈ 1,234";
  const heads = "JAN 2026|KW 12|12 Jan|12月|Jan 5–11|-----|next";
  const sheet = utils.aoa_to_sheet([`${amounts}|${heads}`.split("|")]);
  sheet["!cols"] = Array.from({ length: 17 }, () => ({ wpx: 16 }));
  const bytes = write(utils.book_new(sheet, "Plan"), { type: "array", bookType: "xlsx" });
  const page = await show(await draw(new Uint8Array(bytes), "xlsx"));
  const whole = [...page.querySelectorAll("td")].filter((cell) => cell.scrollWidth <= cell.clientWidth);
  expect(whole.map((cell) => cell.innerText).filter(Boolean)).toEqual(amounts.split("|"));
});

test("a joined cell stands beside those of its rows that aren't hidden", async () => {
  const sheet = utils.aoa_to_sheet([
    ["Mill", 1],
    ["", 2],
    ["", 3],
    ["Farm", 4],
    ["", 5],
    ["Port", 6],
  ]);
  sheet["!merges"] = ["A1:A3", "A4:A5"].map(utils.decode_range);
  sheet["!rows"] = [{ hidden: true }, {}, {}, {}, { hidden: true }];
  const bytes = write(utils.book_new(sheet, "Orders"), { type: "array", bookType: "xlsx" });
  const page = await show(await draw(new Uint8Array(bytes), "xlsx"));
  const rows = [...page.querySelectorAll("tr")].map((row) => row.innerText.trim().split(/\s+/).join(" "));
  expect(rows.slice(1, 5)).toEqual(["2 Mill 2", "3 3", "4 Farm 4", "6 Port 6"]);
});

test("long words of a cell go on over the empty ones beside it, and turned ones stay in theirs", async () => {
  const long = "To be paid by the end of April";
  const sheet = utils.aoa_to_sheet([
    [long + long, null, "next"],
    [long, null, null, long, 1],
    [null, null, null, long, null, 1],
    [long, 1],
    ["Sales of all regions", null, "next"],
    [9_999_999_999_999, 9_999_999_999_999],
    [long],
    [null, "next"],
  ]);
  sheet["!merges"] = [utils.decode_range("A7:A8")];
  const parts = unzipSync(new Uint8Array(write(utils.book_new(sheet, "Bills"), { type: "array", bookType: "xlsx" })));
  const change = (name: string, ...changes: [string, string][]) => ({
    [name]: changes.reduce((text, [from, to]) => text.replace(from, to), strFromU8(parts[name] as Uint8Array)),
  });
  const looks = [`horizontal="right"`, `textRotation="30"`].map((look) => `<xf><alignment ${look}/></xf>`).join("");
  const styled = pack({
    ...parts,
    ...change("xl/styles.xml", ["</cellXfs>", `${looks}</cellXfs>`]),
    ...change(
      "xl/worksheets/sheet1.xml",
      [`r="D2"`, `r="D2" s="1"`],
      [`r="D3"`, `r="D3" s="1"`],
      [`r="A4"`, `r="A4" s="2"`],
    ),
  });
  const page = await show(await draw(styled, "xlsx"));
  const find = (place: string) => {
    const { r, c } = utils.decode_cell(place);
    return page.querySelectorAll("tr")[r + 1]?.children[c + 1] as HTMLElement;
  };
  const startOf = (place: string) => find(place).getBoundingClientRect().left;
  const measure = (place: string) => {
    const range = page.createRange();
    range.selectNodeContents(find(place));
    const words = range.getBoundingClientRect();
    const end = Math.min(words.right, find(place).firstElementChild?.getBoundingClientRect().right ?? Infinity);
    return { start: words.left, end, isWhole: end === words.right, isTurned: words.height > words.width };
  };
  expect(measure("A1").end).toBeGreaterThan(startOf("B1"));
  expect(measure("A1").end).toBeLessThanOrEqual(startOf("C1") + 1);
  expect(measure("A2")).toMatchObject({ isWhole: true });
  expect(measure("D2").start).toBeGreaterThan(measure("A2").end);
  expect(measure("D2").start).toBeLessThan(startOf("D2"));
  expect(measure("D2").end).toBeLessThanOrEqual(startOf("E2") + 1);
  expect(measure("D3")).toMatchObject({ isWhole: true });
  expect(Math.abs(measure("D3").end - startOf("E3"))).toBeLessThan(2);
  expect(measure("A4")).toMatchObject({ isTurned: true });
  // Numbers further down make its room wider.
  expect(measure("A5")).toMatchObject({ isWhole: true });
  expect(find("A7").scrollWidth).toBeGreaterThan(find("A7").clientWidth);
  expect(getComputedStyle(find("A7")).overflow).toBe("hidden");
});

test("days are counted as the workbook's program does", async () => {
  const sheet = utils.aoa_to_sheet([[-1.5, -10, 60]]);
  for (const [place, z] of Object.entries({ A1: "[h]:mm", B1: "yyyy-mm-dd", C1: "yyyy-mm-dd" }))
    Object.assign(sheet[place], { z });
  const book = utils.book_new(sheet, "Hours");
  const cases = [
    ["Microsoft Excel", false, "######|######|1900-02-29"],
    ["LibreOffice/7.4", false, "-36:00|1899-12-20|1900-02-28"],
    ["Microsoft Excel", true, "-36:00|-1904-01-11|1904-03-01"],
  ] as const;
  for (const [program, date1904, shown] of cases) {
    book.Workbook = { WBProps: { date1904 } };
    const parts = unzipSync(new Uint8Array(write(book, { type: "array", bookType: "xlsx" })));
    const named = {
      ...parts,
      "docProps/app.xml": strToU8(`<Properties><Application>${program}</Application></Properties>`),
    };
    const page = await show(await draw(zipSync(named), "xlsx"));
    expect([...page.querySelectorAll("td")].slice(0, 3).map((cell) => cell.innerText)).toEqual(shown.split("|"));
  }
});

test("a sheet shows its pictures and the words over its cells, and names a chart", async () => {
  const place = (column: number) =>
    `<from><col>${column}</col><row>2</row></from><to><col>${column + 2}</col><row>4</row></to>`;
  const box = "<txBody><a:p><a:r><a:t>Sales &lt;net&gt;</a:t></a:r></a:p></txBody>";
  const writeTwice = (first: string, second: string) =>
    `<AlternateContent><Choice><sp>${first}</sp></Choice><Fallback><sp>${second}</sp></Fallback></AlternateContent>`;
  const drawing = `<wsDr xmlns:a="${SHAPE}" xmlns:r="${OFFICE}"><twoCellAnchor>${place(1)}<a:blip r:embed="r1"/></twoCellAnchor>
    <twoCellAnchor>${place(4)}<graphicFrame/></twoCellAnchor>
    <twoCellAnchor>${place(6)}${writeTwice(box, box)}</twoCellAnchor>
    <twoCellAnchor>${place(6)}${writeTwice(box.replace("Sales", "Costs"), "<a:p><a:t> </a:t></a:p>")}</twoCellAnchor>
    <twoCellAnchor>${place(6)}<sp><nvSpPr><cNvPr hidden="1"/></nvSpPr>${box}</sp></twoCellAnchor></wsDr>`;
  const workbook = pack({
    ...unzipSync(makeWorkbook()),
    "xl/worksheets/_rels/sheet1.xml.rels": relate(["drawing", "../drawings/drawing1.xml"]),
    "xl/drawings/drawing1.xml": drawing,
    "xl/drawings/_rels/drawing1.xml.rels": relate(["image", "/xl/media/photo.jpg"]),
    "xl/media/photo.jpg": await makeUprightPhoto(),
  });
  const page = await show(await draw(workbook, "xlsx"));
  const picture = page.querySelector("img") ?? expect.unreachable("no picture");
  const [, , , column] = page.querySelectorAll("th");
  expect([picture.naturalWidth, picture.width, picture.height]).toEqual([100, 2 * (column?.offsetWidth ?? 0), 40]);
  expect(page.body.innerText.match(/(?:Sales|Costs) <net>/g)).toEqual(["Sales <net>", "Costs <net>"]);
  const thirdRow = page.querySelectorAll("tr")[3]?.getBoundingClientRect().top ?? Number.NaN;
  expect(picture.getBoundingClientRect().top).toBeCloseTo(thirdRow, 0);
  const chart = page.querySelector(".left-out") ?? expect.unreachable("no chart");
  expect(getComputedStyle(chart, "::before").content).toBe('"Not shown"');
});

test.each<OfficeKind>(["xls", "xlsx"])("a workbook of before 2007 that is named %s shows its values", async (kind) => {
  const old = write(utils.book_new(utils.aoa_to_sheet([["Paid", 12.5]]), "Bills"), {
    type: "array",
    bookType: "biff8",
  });
  const page = await show(await draw(new Uint8Array(old), kind));
  expect(page.querySelector("table")?.innerText).toMatch(/Paid\s+12.5/);
});

test("a page that is named as a workbook shows its values as they are written", async () => {
  const table = strToU8("<table><tr><td>1.234,50</td><td>007</td><td>2026-01-13</td></tr></table>");
  expect((await show(await draw(table, "xls"))).querySelector("table")?.innerText).toMatch(
    /1\.234,50\s+007\s+2026-01-13/,
  );
});

test("a small workbook with one long text in all of its cells stays light", async () => {
  const row = Array.from({ length: 20 }, () => "Long ".repeat(1000));
  const book = utils.book_new(utils.aoa_to_sheet(Array.from({ length: 2000 }, () => row)), "Bills");
  const bytes = new Uint8Array(write(book, { type: "array", bookType: "xlsx", bookSST: true, compression: true }));
  expect(bytes.length).toBeLessThan(500_000);
  expect((await draw(bytes, "xlsx")).length).toBeLessThan(5_000_000);
});

test("a workbook that joins all of its cells again and again is drawn at once", async () => {
  const sheet = utils.aoa_to_sheet([["Paid"]]);
  sheet["!merges"] = Array.from({ length: 20_000 }, (_, i) => ({ s: { r: i % 2, c: 0 }, e: { r: 4000, c: 20 } }));
  const bytes = new Uint8Array(write(utils.book_new(sheet, "Bills"), { type: "array", bookType: "xlsx" }));
  expect((await show(await draw(bytes, "xlsx"))).querySelector("td")?.innerText).toBe("Paid");
});

test("slides are drawn, with the numbers of their lists and their own", async () => {
  const page = await show(await draw(makeSlides("Minutes"), "pptx"));
  expect(page.querySelectorAll("body > svg")).toHaveLength(1);
  expect(page.querySelector("svg")?.textContent).toMatch(/Minutes\s*1\.x1\.x2\.x2\.x1\.xSlide 1\s*$/);
});

const CHART = "http://schemas.openxmlformats.org/drawingml/2006/chart";
const NAMED_CHART = `<a:graphic><a:graphicData uri="${CHART}"><c:chart xmlns:c="${CHART}" r:id="r2"/></a:graphicData></a:graphic>`;
const RED = `<a:srgbClr val="FF0000"/>`;
/** Red bars. */
const makeChart = (values: string, fill = `<a:solidFill>${RED}</a:solidFill>`) =>
  `<c:chartSpace xmlns:c="${CHART}" xmlns:a="${SHAPE}"><c:chart><c:autoTitleDeleted val="1"/><c:plotArea>
    <c:barChart><c:barDir val="col"/><c:ser><c:idx val="0"/><c:spPr>${fill}</c:spPr><c:val>${values}</c:val></c:ser></c:barChart>
    </c:plotArea></c:chart></c:chartSpace>`;
const LOSS = `<c:numLit><c:pt idx="0"><c:v>10</c:v></c:pt><c:pt idx="1"><c:v>-10</c:v></c:pt></c:numLit>`;

/** A slide with a title on its layout's ground, a chart of a loss, and a hidden slide. */
function makeTalk(): Uint8Array {
  const box = (name: string, y: number) =>
    `<${name}:xfrm><a:off x="0" y="${y}"/><a:ext cx="3810000" cy="3810000"/></${name}:xfrm>`;
  const fill = (color: string) => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`;
  const title = (looks: string) =>
    `<p:sp><p:nvSpPr><p:nvPr><p:ph type="title"/></p:nvPr></p:nvSpPr><p:spPr>${looks}</p:spPr><p:txBody><a:bodyPr/><a:p><a:r><a:t>Results</a:t></a:r></a:p></p:txBody></p:sp>`;
  const make = (kind: string, shapes: string, look = "") =>
    `<p:${kind} ${SHOW}${look}><p:cSld><p:spTree>${shapes}</p:spTree></p:cSld></p:${kind}>`;
  return pack({
    "[Content_Types].xml": `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"></Types>`,
    "_rels/.rels": relate(["officeDocument", "ppt/presentation.xml"]),
    "ppt/_rels/presentation.xml.rels": relate(["slide", "slides/slide1.xml"], ["slide", "slides/slide2.xml"]),
    "ppt/presentation.xml": `<p:presentation ${SHOW}><p:sldIdLst><p:sldId id="256" r:id="r2"/><p:sldId id="257" r:id="r1"/></p:sldIdLst><p:sldSz cx="3810000" cy="7620000"/></p:presentation>`,
    "ppt/slideLayouts/slideLayout1.xml": make("sldLayout", title(box("a", 0) + fill("112233"))),
    "ppt/slides/slide2.xml": make("sld", title(""), ' show="0"'),
    "ppt/slides/_rels/slide1.xml.rels": relate(
      ["slideLayout", "../slideLayouts/slideLayout1.xml"],
      ["chart", "../charts/chart1.xml"],
    ),
    "ppt/slides/slide1.xml": make(
      "sld",
      `${title("")}<p:graphicFrame>${box("p", 3_810_000)}${NAMED_CHART}</p:graphicFrame>`,
    ),
    "ppt/charts/chart1.xml": makeChart(LOSS),
  });
}

test("a slide has the grounds of its layout, and hidden ones don't show", async () => {
  const page = await show(await draw(makeTalk(), "pptx"));
  expect(page.querySelectorAll("body > svg")).toHaveLength(1);
  expect(page.querySelector("text")?.parentElement?.firstElementChild?.getAttribute("fill")).toBe("#112233");
});

/** A talk of one slide, which is hidden. */
const makeHidden = (shapes: string) =>
  pack({
    "_rels/.rels": relate(["officeDocument", "ppt/presentation.xml"]),
    "ppt/_rels/presentation.xml.rels": relate(["slide", "slides/slide1.xml"]),
    "ppt/presentation.xml": `<p:presentation ${SHOW}><p:sldIdLst><p:sldId id="256" r:id="r1"/></p:sldIdLst><p:sldSz cx="9525000" cy="9525000"/></p:presentation>`,
    "ppt/slides/slide1.xml": `<p:sld ${SHOW} show="0"><p:cSld><p:spTree>${shapes}</p:spTree></p:cSld></p:sld>`,
  });
const placeBox = (width: number, more = "") =>
  `<a:xfrm${more}><a:off x="0" y="0"/><a:ext cx="${width}" cy="952500"/></a:xfrm>`;
const writeText = (text: string, looks = "") =>
  `<p:txBody><a:bodyPr/><a:p><a:r><a:rPr sz="2000">${looks}</a:rPr><a:t>${text}</a:t></a:r></a:p></p:txBody>`;

test.each([
  ["a mirrored shape in a smaller group", ' flipH="1"', ""],
  ["a shape in a mirrored and smaller group", "", ' flipH="1"'],
])("the words on %s are neither mirrored nor smaller", async (_, shapeLooks, groupLooks) => {
  const inner = `<a:chOff x="0" y="0"/><a:chExt cx="1905000" cy="1905000"/>`;
  const group = placeBox(952_500, groupLooks).replace("</a:xfrm>", `${inner}$&`);
  const shape = `<p:sp><p:spPr>${placeBox(1_905_000, shapeLooks)}</p:spPr>${writeText("On")}</p:sp>`;
  const page = await show(await draw(makeHidden(`<p:grpSp><p:grpSpPr>${group}</p:grpSpPr>${shape}</p:grpSp>`), "pptx"));
  const [slide, text] = ["svg", "text"].map((name) => page.querySelector<SVGGraphicsElement>(name)?.getScreenCTM());
  expect((text?.a ?? 0) / (slide?.a ?? 0)).toBeCloseTo(1);
});

test("a slide's lines end within their box in whatever font", async () => {
  const fonts = ["Calibri", "Courier New", "Impact", "Times New Roman", "Verdana"];
  const shapes = fonts.map(
    (font) =>
      `<p:sp><p:spPr>${placeBox(3_000_000)}</p:spPr>${writeText("Mostly WWW and MMM through partners ".repeat(5), `<a:latin typeface="${font}"/>`)}</p:sp>`,
  );
  const page = await show(await draw(makeHidden(shapes.join("")), "pptx"));
  const widths = [...page.querySelectorAll("text")].map((text) => text.getBBox().width);
  expect(widths).toHaveLength(fonts.length);
  for (const width of widths) expect(width).toBeLessThan(315);
});

test("a bullet with a size of its own has the colour of its line", async () => {
  const text = writeText("On", `<a:solidFill><a:srgbClr val="DDE3F0"/></a:solidFill>`);
  const bullet = `<a:pPr><a:buSzPct val="100000"/><a:buChar char="•"/></a:pPr>`;
  const shape = `<p:sp><p:spPr>${placeBox(3_000_000)}</p:spPr>${text.replace("<a:p>", `$&${bullet}`)}</p:sp>`;
  const page = await show(await draw(makeHidden(shape), "pptx"));
  const letters = [...page.querySelectorAll("tspan")].map((each) => [each.textContent, each.getAttribute("fill")]);
  expect(letters).toEqual([
    ["•", "#dde3f0"],
    ["On", "#dde3f0"],
  ]);
});

test("a layout's shape that is filled as the ground has the colour of the slide's own", async () => {
  const shape = `<p:sp useBgFill="1"><p:spPr>${placeBox(952_500)}<a:prstGeom prst="rect"/></p:spPr>
    <p:style><a:fillRef idx="1"><a:srgbClr val="FFFFFF"/></a:fillRef></p:style></p:sp>`;
  const parts = unzipSync(makeTalk());
  const insert = (name: string, place: string, content: string) => ({
    [name]: strFromU8(parts[name] as Uint8Array).replace(place, `$&${content}`),
  });
  const ground = `<p:bg><p:bgPr><a:solidFill><a:srgbClr val="445566"/></a:solidFill></p:bgPr></p:bg>`;
  const talk = pack({
    ...parts,
    ...insert("ppt/slideLayouts/slideLayout1.xml", "<p:spTree>", shape),
    ...insert("ppt/slides/slide1.xml", "<p:cSld>", ground),
  });
  const page = await show(await draw(talk, "pptx"));
  expect(page.querySelectorAll(`rect[fill="#445566"]`)).toHaveLength(2);
});

test("a slide's table has the looks of a style that its file only names", async () => {
  const cell = (text: string) => `<a:tc>${writeText(text).replaceAll("p:txBody", "a:txBody")}</a:tc>`;
  const table = `<a:tbl><a:tblPr firstRow="1"><a:tableStyleId>{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}</a:tableStyleId></a:tblPr>
    <a:tblGrid><a:gridCol w="3000000"/></a:tblGrid><a:tr h="9525">${cell("Head")}</a:tr><a:tr h="9525">${cell("Cell")}</a:tr></a:tbl>`;
  const frame = `<p:graphicFrame>${placeBox(3_000_000).replaceAll("a:xfrm", "p:xfrm")}<a:graphic><a:graphicData uri="${SHAPE.replace("main", "table")}">${table}</a:graphicData></a:graphic></p:graphicFrame>`;
  const page = await show(await draw(makeHidden(frame), "pptx"));
  const [, head, cellBelow] = [...page.querySelectorAll("rect")].map((each) => each.getAttribute("fill"));
  const [headText] = [...page.querySelectorAll("tspan")].map((each) => each.getAttribute("fill"));
  expect(head).not.toBe(cellBelow);
  expect(headText).toBe("#ffffff");
});

const SIZE = `cx="3810000" cy="3810000"`;
const CHARTED_WORD = packWord(
  line(`<w:r><w:drawing><w:inline><w:extent ${SIZE}/>${NAMED_CHART}</w:inline></w:drawing></w:r>`),
  [
    ["theme", "theme/theme1.xml"],
    ["chart", "charts/chart1.xml"],
  ],
  {
    "word/charts/chart1.xml": makeChart(
      LOSS,
      // Each of the further ones would make its colour twice as long.
      `<a:pattFill><a:fgClr><a:srgbClr val="A00000"/></a:fgClr><a:bgClr>${RED}</a:bgClr>${"<a:pattFill>".repeat(40)}${"</a:pattFill>".repeat(40)}</a:pattFill>`,
    ),
  },
);
/** Its chart names the cells, as programs leave it that draw nothing themselves. */
function makeChartedWorkbook(second: Partial<CellObject> = { v: -10 }, stored = ""): Uint8Array {
  const sheet = utils.aoa_to_sheet([[10], [0]]);
  Object.assign(sheet.A2, second);
  const parts = unzipSync(
    new Uint8Array(write(utils.book_new(sheet, "Paid & owed"), { type: "array", bookType: "xlsx" })),
  );
  const book = strFromU8(parts["xl/workbook.xml"] as Uint8Array);
  return pack({
    ...parts,
    "xl/workbook.xml": book.replace("</workbook>", `<calcPr fullCalcOnLoad="1"/>$&`),
    "xl/worksheets/_rels/sheet1.xml.rels": relate(["drawing", "../drawings/drawing1.xml"]),
    "xl/drawings/drawing1.xml": `<wsDr xmlns:a="${SHAPE}" xmlns:r="${OFFICE}"><absoluteAnchor><pos x="95250" y="0"/><ext ${SIZE}/><graphicFrame>${NAMED_CHART}</graphicFrame></absoluteAnchor></wsDr>`,
    "xl/drawings/_rels/drawing1.xml.rels": relate(["image", "dot.gif"], ["chart", "../charts/chart1.xml"]),
    "xl/charts/chart1.xml": makeChart(`<c:numRef><c:f>'Paid &amp; owed'!$A$1:$A$2</c:f>${stored}</c:numRef>`),
  });
}

test.each<[string, Partial<CellObject>, string?]>([
  ["no value", { t: "z", f: "SUM(A1)" }],
  ["a 0 for each", { f: "SUM(A1)" }, `<c:numCache><c:pt idx="1"><c:v>0</c:v></c:pt></c:numCache>`],
])("a chart of formulas isn't drawn while their file has %s", async (_, formula, stored) => {
  const page = await show(await draw(makeChartedWorkbook(formula, stored), "xlsx"));
  expect(page.querySelector("img")).toBeNull();
  expect(page.querySelector(".left-out")).not.toBeNull();
});

test("a slide shows the picture of a chart that only newer programs know", async () => {
  const parts = unzipSync(makeTalk());
  const [before = "", frame = "", after = ""] = strFromU8(parts["ppt/slides/slide1.xml"] as Uint8Array).split(
    /(<p:graphicFrame>.*<\/p:graphicFrame>)/,
  );
  const picture = `<p:pic><p:blipFill><a:blip r:embed="r3"/></p:blipFill><p:spPr><a:xfrm><a:off x="0" y="0"/><a:ext ${SIZE}/></a:xfrm></p:spPr></p:pic>`;
  const choice = `<m:AlternateContent xmlns:m="http://schemas.openxmlformats.org/markup-compatibility/2006"><m:Choice>${frame}</m:Choice><m:Fallback>${picture}</m:Fallback></m:AlternateContent>`;
  const talk = pack({
    ...parts,
    "[Content_Types].xml": `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="gif" ContentType="image/gif"/></Types>`,
    "ppt/slides/slide1.xml": before + choice + after,
    "ppt/slides/_rels/slide1.xml.rels": relate(
      ["slideLayout", "../slideLayouts/slideLayout1.xml"],
      ["chart", "../charts/chart1.xml"],
      ["image", "../media/dot.gif"],
    ),
    "ppt/media/dot.gif": base64ToBytes("R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw=="),
  });
  const page = await show(await draw(talk, "pptx"));
  expect([...page.querySelectorAll("image")].map((image) => image.getAttribute("href"))).toEqual([
    expect.stringContaining("R0lGODlhAQAB"),
  ]);
});

test("a slide shows the pictures of tables that another program has made, or a field in their place", async () => {
  const makeObject = (picture: string, looks = "") =>
    `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="9"${looks}/></p:nvGraphicFramePr>${placeBox(952_500).replaceAll("a:xfrm", "p:xfrm")}
      <a:graphic><a:graphicData><m:AlternateContent xmlns:m="http://schemas.openxmlformats.org/markup-compatibility/2006">
      <m:Choice><p:oleObj/></m:Choice><m:Fallback><p:oleObj>${picture}</p:oleObj></m:Fallback></m:AlternateContent></a:graphicData></a:graphic></p:graphicFrame>`;
  const [gif = "", emf = ""] = ["r1", "r2"].map(
    (id) => `<p:pic><p:blipFill><a:blip r:embed="${id}"/></p:blipFill><p:spPr/></p:pic>`,
  );
  const objects = [makeObject(gif), makeObject(gif, ' hidden="1"'), makeObject(emf), makeObject("")];
  const talk = pack({
    ...unzipSync(makeHidden(objects.join(""))),
    "[Content_Types].xml": `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">
      <Default Extension="gif" ContentType="image/gif"/><Default Extension="emf" ContentType="image/x-emf"/></Types>`,
    "ppt/slides/_rels/slide1.xml.rels": relate(["image", "../media/dot.gif"], ["image", "../media/dot.emf"]),
    "ppt/media/dot.gif": base64ToBytes("R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw=="),
    "ppt/media/dot.emf": "?",
  });
  const page = await show(await draw(talk, "pptx"));
  const widths = (name: string) =>
    [...page.querySelectorAll(name)].map((each) => each.getBoundingClientRect().width > 0);
  expect([widths("image"), widths(".left-out")]).toEqual([[true], [true, true]]);
});

test("a slide names a chart of more points than a preview has time for", async () => {
  const parts = unzipSync(makeTalk());
  const slide = strFromU8(parts["ppt/slides/slide1.xml"] as Uint8Array);
  const name = `<p:nvGraphicFramePr><p:cNvPr id="9" name="Sales"/></p:nvGraphicFramePr>`;
  const talk = pack({
    ...parts,
    "ppt/slides/slide1.xml": slide.replace("<p:graphicFrame>", `$&${name}`),
    "ppt/charts/chart1.xml": makeChart(`<c:numLit><c:pt idx="990000000"><c:v>1</c:v></c:pt></c:numLit>`),
  });
  const page = await show(await draw(talk, "pptx"));
  expect(page.querySelector("svg")?.textContent).toContain("Sales");
});

test.each<[OfficeKind, Uint8Array]>([
  ["pptx", makeTalk()],
  ["docx", CHARTED_WORD],
  ["xlsx", makeChartedWorkbook()],
])("the chart of a %s file shows a loss below zero", async (kind, bytes) => {
  const page = await show(await draw(bytes, kind));
  const shown = page.querySelector("image, img") ?? expect.unreachable("no chart");
  const picture = new Image();
  picture.src = shown.getAttribute("href") ?? shown.getAttribute("src") ?? "";
  await picture.decode();
  // As sharp as the screen. A slide is shown larger than it is.
  expect(picture.naturalWidth).toBeGreaterThanOrEqual(400 * devicePixelRatio);
  const canvas = new OffscreenCanvas(100, 100);
  const brush = canvas.getContext("2d") as OffscreenCanvasRenderingContext2D;
  brush.drawImage(picture, 0, 0, 100, 100);
  const isRed = ([x, y]: [number, number]) => {
    const [red = 0, green] = brush.getImageData(x, y, 1, 1).data;
    return red > 200 && green === 0;
  };
  const places: [number, number][] = [
    [35, 25],
    [35, 70],
    [78, 25],
    [78, 70],
  ];
  expect(places.map(isRed)).toEqual([true, false, false, true]);
});

test.each<[string, OfficeKind, Uint8Array]>([
  ["is no package", "docx", strToU8("Minutes")],
  ["is of another format", "xlsx", WORD],
  ["unpacks to more than it may", "pptx", pack({ a: new Uint8Array(150_000_000) })],
  ["shows one slide again and again", "pptx", makeSlides("Long ".repeat(20_000), 2000)],
  ["would hold up who shows it", "docx", makeWord(ENDLESS)],
  ["has such a drawing as a picture", "docx", makePicture("endless.svg", ENDLESS)],
  ["has a picture for each letter", "docx", makeWord(makeMail("e".repeat(3800), "e", "A".repeat(100_000)))],
])("a file that %s has no preview", async (_, kind, bytes) => {
  await expect(draw(bytes, kind)).rejects.toThrow(UnreadableFileError);
});
