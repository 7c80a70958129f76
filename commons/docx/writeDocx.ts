import { Document, Header, ImageRun, Packer, Paragraph } from "docx";
import { unzipSync, type Zippable, zipSync } from "fflate";
import { ROOT_CONTAINER } from "../doc/DocData.ts";
import { assert } from "../support/assert.ts";
import { applyTemplate } from "./applyTemplate.ts";
import { DocxContentBuilder } from "./DocxContentBuilder.ts";
import type { BackgroundImageOptions, DocxExportOptions } from "./DocxExportOptions.ts";

const CONTENT_WIDTH_PX = 720;
/** In twips: a letter sheet with margins of an inch. */
const PAGE = { size: { width: 12_240, height: 15_840 }, margin: { top: 1440, bottom: 1440, left: 1440, right: 1440 } };
const DOCX_TYPE = "application/vnd.openxmlformats-officedocument.wordprocessingml.document";

/** The note as a Word file. Failures of the options' functions, and a damaged template or table, reject it. */
export async function writeDocx(options: DocxExportOptions, headerPicture?: BackgroundImageOptions): Promise<Blob> {
  const { data: doc, template } = options;
  assert(doc.blocks, "data must have blocks");
  const builder = new DocxContentBuilder(options);
  const children = await builder.convertBlocksOfDoc(doc.blocks, { key: ROOT_CONTAINER, doc, width: CONTENT_WIDTH_PX });
  const header =
    headerPicture && new Header({ children: [new Paragraph({ children: [new ImageRun(headerPicture)] })] });
  const document = new Document({
    creator: "Orvella",
    lastModifiedBy: "Orvella",
    numbering: { config: builder.numbering.config },
    sections: [{ properties: { page: PAGE }, headers: { default: header }, children }],
  });
  const parts = unzipSync(new Uint8Array(await Packer.toArrayBuffer(document)));
  builder.pictures.putInto(parts);
  if (template) applyTemplate(parts, template);
  // Pictures are compressed already.
  const entries = Object.entries(parts).map(([name, bytes]) => [
    name,
    [bytes, { level: name.startsWith("word/media/") ? 0 : 6 }],
  ]);
  return new Blob([zipSync(Object.fromEntries(entries) as Zippable)], { type: DOCX_TYPE });
}
