import { Document, Header, ImageRun, Packer, Paragraph } from "docx";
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
  const bytes = new Uint8Array(await Packer.toArrayBuffer(document));
  return new Blob([template ? applyTemplate(bytes, template) : bytes], { type: DOCX_TYPE });
}
