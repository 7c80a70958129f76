import { readFile } from "node:fs/promises";
import * as word from "docx";
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { expect, test } from "vitest";
import { outline } from "../../commons/testing/outline.ts";
import { readWordFile } from "./readWordFile.ts";

async function read(bytes: Buffer) {
  return outline(await readWordFile(bytes, "T", (picture) => Promise.resolve(picture.toString())))?.slice(1);
}

const readSample = async (name: string) => read(await readFile(new URL(`samples/${name}`, import.meta.url)));

test("lists have the numbers that a word processor shows, and headings none that it hides", async () => {
  expect((await readSample("lists.docx"))?.slice(0, 20)).toEqual([
    "h1 First chapter",
    "L1:1 one",
    "L2:1 inner a",
    "L3:1 deep i",
    "L2:2 inner b",
    "L1:2 two",
    "Between",
    "L1:3 three goes on",
    "h2 Restart",
    "L1:1 eins",
    "L1:2 zwei",
    "L1:1 uno",
    "L1:2 dos",
    "L2:1 dos.uno",
    "L1:5 fifth",
    "L1:6 sixth",
    "L1:• dot",
    "L2:• ring",
    "L3:• square",
    "L1:• dot",
  ]);
});

test("an old file brings its notes and text boxes along, and keeps its punctuation", async () => {
  expect((await readSample("notes.doc"))?.map((line) => line.trim())).toEqual([
    "“引号”和——正文",
    "More",
    "After it",
    "In a box",
    "A footnote",
    "An endnote",
  ]);
});

test("an old file's optional hyphens vanish, and its fixed ones stay", async () => {
  const bytes = await readFile(new URL("samples/notes.doc", import.meta.url));
  const utf16 = (text: string) => Buffer.from(text, "utf16le");
  for (const [written, text] of [
    ["After it", "After\u001fit"],
    ["In a box", "In\u001ea box"],
  ] as const)
    utf16(text).copy(bytes, bytes.indexOf(utf16(written)));
  expect((await read(bytes))?.map((line) => line.trim())).toEqual(expect.arrayContaining(["Afterit", "In\u2011a box"]));
});

test("equations and fields keep what they show", async () => {
  const run = (text: string) => [new word.MathRun(text)];
  const equation = new word.Math({
    children: [
      ...run("x="),
      new word.MathFraction({
        numerator: [...run("a+"), new word.MathSuperScript({ children: run("b"), superScript: run("2") })],
        denominator: [new word.MathRadical({ children: run("c<1") })],
      }),
      ...run("+f"),
      new word.MathRoundBrackets({ children: run("x") }),
      new word.MathSum({ children: run("i"), subScript: run("i=1"), superScript: run("n") }),
    ],
  });
  const children = [
    new word.Paragraph({ children: [new word.TextRun("So "), equation, new word.SimpleField("PAGE", "7")] }),
  ];
  expect(await read(await word.Packer.toBuffer(new word.Document({ sections: [{ children }] })))).toEqual([
    "So x=(a+b^2)/(√(c<1))+f(x)∑_(i=1)^n i7",
  ]);
});

test("pictures of old and grouped drawings follow their paragraph, also in a table", async () => {
  const picture = (name: string) =>
    new word.ImageRun({ type: "png", data: Buffer.from(name), transformation: { width: 1, height: 1 } });
  const drawing = (name: string) => new word.Paragraph({ children: [picture(name), new word.TextRun(`by ${name}`)] });
  const cell = new word.TableCell({ children: [drawing("Bea")] });
  const children = [drawing("Ann"), new word.Table({ rows: [new word.TableRow({ children: [cell] })] })];
  const parts = unzipSync(await word.Packer.toBuffer(new word.Document({ sections: [{ children }] })));
  // As word processors write them, beside a newer form that not every reader knows.
  const body = strFromU8(parts["word/document.xml"] ?? new Uint8Array()).replace(
    /<w:drawing>[^]*?r:embed="(\w+)"[^]*?<\/w:drawing>/g,
    '<w:pict><v:group><v:shape><v:imagedata r:id="$1"/></v:shape></v:group></w:pict>',
  );
  parts["word/document.xml"] = strToU8(body);
  expect(await read(Buffer.from(zipSync(parts)))).toEqual(["by Ann", "image Ann", "table(1) by Bea¶image Bea"]);
});
