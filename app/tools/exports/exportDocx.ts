import { isLiteNote, Logger } from "../../../base/index.ts";
import {
  boxToText,
  createEmptyDoc,
  doc2markdown,
  type DocBlock,
  type DocData,
  type DocxExportOptions,
  genId,
  isEmbedDocBlock,
  md5Hex,
  type TextOp,
} from "../../../commons/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { CdnUrlConfig } from "../../editorext/CdnUrlConfig.ts";
import { dataUrlToArrayBuffer } from "../../viewkit/uploadResource.ts";
import { downloadObjectToArrayBuffer } from "../../uikit/imageViewer/download.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { getNoteViewUrl } from "../../store/notes/resourceUrls.ts";
import { getAbsentFile, getCollabResourceUrl, readCollabDoc, readLitePage } from "./noteContent.ts";
import { readLiteNote } from "../../viewers/lite/readLiteNote.ts";
import { svgToPng } from "./svgToPng.ts";

const TEMPLATE_PATH = "/docx/template.dotx";
const SVG_ADDRESS = "data:image/svg+xml,";

/** The embeds that are drawn from their source. */
const DRAWN_KINDS = ["math", "mermaid", "flowchart", "plantuml"] as const;
type DrawnKind = (typeof DRAWN_KINDS)[number];

async function readPicture(note: DocEntity, name: string): ReturnType<DocxExportOptions["readImage"]> {
  // An upload that is still under way has no bytes here. A note that others write must not name a file of this disk.
  if (name === "loading" || name === "progress" || /^file:/i.test(name)) return undefined;
  const url = isCoEditNote(note.type)
    ? getCollabResourceUrl(note, name)
    : URL.parse(name, getNoteViewUrl(note.kbGuid, note.docGuid))?.href;
  const file = url ? await downloadObjectToArrayBuffer(url) : null;
  if (!file || !(name.endsWith(".svg") || file.contentType.includes("/svg"))) return file?.buffer;
  const png = await svgToPng(new TextDecoder().decode(file.buffer));
  return png ? { bytes: dataUrlToArrayBuffer(png.dataUrl), pixelRatio: png.pixelRatio } : file.buffer;
}

/** The address of a picture that is drawn here; nothing for a source that is faulty, or where nothing can be drawn. */
async function draw(kind: DrawnKind, source: unknown): Promise<string | undefined> {
  if (typeof source !== "string" || !source.trim()) return undefined;
  try {
    const svg = await window.Brindle.drawSource(CdnUrlConfig, kind, source.trim());
    return `${SVG_ADDRESS}${encodeURIComponent(svg)}`;
  } catch (err) {
    Logger.warn("failed to draw for a Word file", { err });
    return undefined;
  }
}

/**
 * Due dates, links to notes and files would each be written as a blank, as would a formula without a picture. The one
 * that a note keeps may not be on this device, and Markdown has none.
 */
async function getTextsByBox({ attributes: box = {} }: TextOp): Promise<TextOp[] | undefined> {
  if (box.type === "math") {
    if (String(box.src).startsWith(SVG_ADDRESS)) return undefined;
    const src = await draw("math", box.tex);
    if (src) return [{ insert: " ", attributes: { ...box, src } }];
    if (box.src) return undefined;
  } else if (!["calendar", "wiki-link", "file"].includes(String(box.type))) return undefined;
  return [{ insert: boxToText(box) }];
}

const withBlocks = (...blocks: DocBlock[]): DocData => ({ ...createEmptyDoc(), blocks });
const line = (insert: string): DocBlock => ({ id: genId(), type: "text", text: [{ insert }] });

/** An attached file stands as its name, a formula or diagram as its picture, or as its source where it has none. */
async function replaceBlock(block: DocBlock): Promise<DocData | undefined> {
  if (!isEmbedDocBlock(block)) return undefined;
  const { embedType, embedData } = block;
  if (embedType === "office")
    return typeof embedData.fileName === "string" ? withBlocks(line(embedData.fileName)) : undefined;
  const kind = DRAWN_KINDS.find((each) => each === embedType);
  // A server that draws PlantUML knows more than we do, and its picture is kept.
  if (kind && !(kind === "plantuml" && embedData.src)) {
    const src = await draw(kind, embedData[kind === "math" ? "mathjaxText" : `${kind}Text`]);
    if (src) return withBlocks({ ...block, embedType: "image", embedData: { src } });
  }
  if (embedData.src && ["image", "drawio", "plantuml", "mermaid"].includes(embedType)) return undefined;
  const source = /^(?:`{3}|\$\$).*\n([^]*)\n.*$/.exec(doc2markdown(withBlocks(block)).trim())?.[1];
  if (source === undefined) return undefined;
  return { ...withBlocks({ id: genId(), type: "code", children: ["_lines"] }), _lines: source.split("\n").map(line) };
}

/** @param onMissing Hears the name of each picture that can't be fetched. It stands in the document in its place. */
export async function exportDocx(note: DocEntity, onMissing: (name: string) => void): Promise<Uint8Array> {
  if (!isCoEditNote(note.type) && !isLiteNote(note.type)) throw new Error("unsupported note type");
  const template = await downloadObjectToArrayBuffer(location.origin + TEMPLATE_PATH);
  const file = await window.Brindle.doc2docx({
    appId: note.kbGuid,
    docId: note.docGuid,
    template: template?.buffer,
    data: isCoEditNote(note.type) ? await readCollabDoc(note) : readLiteNote(await readLitePage(note), note.title).doc,
    md5: md5Hex,
    async readImage(_appId, _docId, name) {
      const picture = await readPicture(note, name);
      if (!picture) onMissing(name);
      return picture;
    },
    async getDocByBlock(_appId, _docId, block) {
      const absent = getAbsentFile(block);
      if (absent === undefined) return replaceBlock(block);
      onMissing(absent);
      return withBlocks(line(absent));
    },
    getTextsByBox,
  });
  return new Uint8Array(await file.arrayBuffer());
}
