import * as word from "docx";
import { zipSync } from "fflate";
import { afterAll, beforeAll, expect, test } from "vitest";
import { doc2markdown, type DocData, getAllResources } from "../../commons/index.ts";
import { RawEditor } from "../editing/testing/RawEditor.ts";
import { ROLE } from "../teams/KnowledgeBases.ts";
import type { Client } from "../testing/Client.ts";
import { TestServer } from "../testing/TestServer.ts";

const PICTURE = Buffer.from("not looked at");

let server: TestServer;
let ann: Client, reader: Client;
let kbGuid: string;

beforeAll(async () => {
  server = await TestServer.start();
  [ann, reader] = await Promise.all([server.signUp(), server.signUp()]);
  kbGuid = await ann.createGroup([[reader, ROLE.reader]]);
});
afterAll(() => server.close());

async function formOf(content: word.FileChild[] | string | Uint8Array<ArrayBuffer>, title?: string): Promise<FormData> {
  const numbering = { config: [{ reference: "n", levels: [{ level: 0, format: "decimal" as const }] }] };
  const footnotes = { 1: { children: [new word.Paragraph("Source")] } };
  const bytes = !Array.isArray(content)
    ? content
    : await word.Packer.toArrayBuffer(new word.Document({ numbering, footnotes, sections: [{ children: content }] }));
  const form = new FormData();
  if (title) form.append("title", title);
  form.append("data", new Blob([bytes]), "Other.docx");
  return form;
}

async function importNote(content: word.FileChild[]) {
  const record = await ann.post<{ docGuid: string }>(`/ks/import/${kbGuid}`, await formOf(content, "报告"));
  return { record, note: await RawEditor.of(ann, kbGuid, record.docGuid) };
}

async function dataOf(note: RawEditor): Promise<DocData> {
  return JSON.parse(((await note.json("/versions/latest")) as { data: string }).data) as DocData;
}

const paragraph = (...children: word.ParagraphChild[]) => new word.Paragraph({ children });
const link = (address: string) => new word.ExternalHyperlink({ link: address, children: [new word.TextRun("link")] });

test("a Word file becomes a collaborative note with its text, lists and pictures", async () => {
  const numbering = { reference: "n", level: 0 };
  const { record, note } = await importNote([
    new word.Paragraph({ text: "章", heading: "Heading2" }),
    paragraph(new word.TextRun({ text: "bold", bold: true }), new word.TextRun(" "), link("https://example.com/")),
    paragraph(link("javascript:alert(1)"), new word.FootnoteReferenceRun(1)),
    new word.Paragraph({ text: "one", numbering }),
    new word.Paragraph({ text: "inner", bullet: { level: 1 } }),
    new word.Paragraph({ text: "two", numbering }),
    paragraph(new word.ImageRun({ type: "png", data: PICTURE, transformation: { width: 1, height: 1 } })),
  ]);
  expect(record).toMatchObject({ title: "报告", type: "collaboration", kbGuid });
  const data = await dataOf(note);
  const markdown = doc2markdown(data);
  expect(markdown).toMatch(/^# 报告\s+## 章\s+\*\*bold\*\* \[link\]\(https:\/\/example.com\/\)\s+link/);
  expect(markdown).toMatch(/1\. one\s+[-*] inner\s+2\. two\s+!\[.*\]\(.*\.png\)\s+.*1.*Source/);
  expect(markdown).not.toContain("javascript");
  expect(await (await note.http(`/resources/${getAllResources(data).join()}`)).text()).toBe(PICTURE.toString());
});

test("merged cells stay merged, and a short row is filled up", async () => {
  const cell = (spans = {}) => new word.TableCell({ ...spans, children: [new word.Paragraph("x")] });
  const rows = [[cell({ rowSpan: 2 }), cell({ columnSpan: 2 })], [cell(), cell()], [cell()]];
  const { note } = await importNote([
    new word.Table({ rows: rows.map((children) => new word.TableRow({ children })) }),
  ]);
  const table = (await dataOf(note)).blocks[1];
  const [tall, wide] = table?.children ?? [];
  expect(table).toMatchObject({ rows: 3, cols: 3, [`${tall}_rowSpan`]: 2, [`${wide}_colSpan`]: 2 });
  expect(table?.children).toHaveLength(7);
});

test("an open note takes a file's content", async () => {
  const { note } = await importNote([new word.Paragraph("first")]);
  expect((await note.http("/import/docx", await formOf([new word.Paragraph("second")]))).status).toBe(200);
  expect(doc2markdown(await dataOf(note))).toMatch(/^# Other\s+second\s*$/);
});

test("readers, and files that are none, make no note", async () => {
  const listNotes = async () => (await ann.changes("note", kbGuid)).map(({ docGuid }) => String(docGuid)).toSorted();
  const before = await listNotes();
  await expect(reader.post(`/ks/import/${kbGuid}`, await formOf([]))).rejects.toMatchObject({ code: 2005 });
  const tooLarge = zipSync({ "word/document.xml": new Uint8Array(101_000_000) }, { level: 1 });
  const refused: [Parameters<typeof formOf>[0], string][] = [
    ["plain text", "no Word document"],
    ["PK broken", "no Word document"],
    [tooLarge as Uint8Array<ArrayBuffer>, "The file is too large"],
    [[new word.Paragraph("a".repeat(31_000_000))], "The text is too large"],
  ];
  const importing = refused.map(async ([content, reason]) => {
    await expect(ann.post(`/ks/import/${kbGuid}`, await formOf(content))).rejects.toThrow(reason);
  });
  await Promise.all(importing);
  expect(await listNotes()).toEqual(before);
});
