// Pictures of a pasted document that nobody else could open: they are in the document itself, or on this computer.
import { extensionOf, toErrorMessage } from "../../../../base/index.ts";
import {
  type DocData,
  fromBase64ToUint8Array,
  genId,
  isEmbedDocBlock,
  isOfficeHtml,
  removeResources,
} from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { describeFile, findWaiting, startUpload } from "../../editor/uploads/insertMedia.ts";
import { ReservedMediaSrcType } from "../../interface/enums.ts";
import { downloadImageToFile } from "../../utils/downloader.ts";
import { flattenBlocks } from "./cloneDocument.ts";

interface LocalPicture {
  address: string;
  uploadId: string;
  embedType: string;
  /** Of one that the document holds. The others are read once they have their place. */
  file?: File;
}

function isReadable(address: string, html = ""): boolean {
  // Only office programs leave the pictures of a copied text in files.
  return isOfficeHtml(html) || html.includes('content="LibreOffice ') || URL.parse(address)?.origin === location.origin;
}

async function download(editor: Editor, address: string): Promise<File> {
  const { onDownloadImage } = editor.callbacks;
  const file = await (onDownloadImage?.(editor, address, downloadImageToFile) ?? downloadImageToFile(address));
  if (!file?.type.startsWith("image/")) throw new Error("it is no picture, or cannot be read");
  return file;
}

function toFile(address: string): File {
  const comma = address.indexOf(",");
  const [type = "", ...parameters] = address.slice("data:".length, comma).toLowerCase().split(";");
  const extension = extensionOf(type);
  if (!extension) throw new Error(`unknown media type: ${type}`);
  const content = address.slice(comma + 1).replace(/(%[\da-f]{2})+/gi, decodeURIComponent);
  const bytes = parameters.includes("base64") ? fromBase64ToUint8Array(content) : content;
  if (bytes.length === 0) throw new Error("no content");
  return new File([bytes], `${Date.now()}.${extension}`, { type });
}

function findPicture(address: string, embedType: string, html?: string): LocalPicture {
  const picture = { address, embedType, uploadId: genId() };
  if (/^data:/i.test(address)) return { ...picture, file: toFile(address) };
  if (!isReadable(address, html)) throw new Error("it is only on the computer where it was copied");
  return picture;
}

/**
 * Puts placeholders in their place, as a pasted file has them, and answers what uploads those that are in the note by
 * then. What cannot be read is taken out, such as the placeholder of a page that loads its pictures late. Without the HTML
 * that the document was pasted with, only what it holds itself is looked at.
 */
export function detachLocalPictures(editor: Editor, doc: DocData, html?: string): () => void {
  const isLocal = html === undefined ? /^data:/i : /^(data|blob|file):/i;
  const pictures = new Map<string, LocalPicture>();
  const lost = new Set<string>();
  for (const block of flattenBlocks(doc).filter(isEmbedDocBlock)) {
    const { src = "" } = block.embedData;
    if (!isLocal.test(src) || lost.has(src)) continue;
    try {
      const picture = pictures.get(src) ?? findPicture(src, block.embedType, html);
      pictures.set(src, picture);
      const { uploadId, file } = picture;
      block.embedData = { src: ReservedMediaSrcType.Loading, ...(file && describeFile(editor, file)), uploadId };
    } catch (error) {
      console.warn(`a picture was left out: ${toErrorMessage(error)}`);
      lost.add(src);
    }
  }
  if (lost.size > 0) removeResources(doc, lost);
  return () => {
    for (const picture of pictures.values())
      if (findWaiting(editor, picture.uploadId).length > 0) void editor.runUpload(() => upload(editor, picture));
  };
}

async function upload(editor: Editor, { address, uploadId, embedType, file }: LocalPicture): Promise<void> {
  try {
    const read = file ?? (await download(editor, address));
    const fileFields = describeFile(editor, read);
    startUpload(editor, { uploadId, file: read, embedType, fileFields, operator: "clipboard" });
  } catch (error) {
    console.warn(`a picture was left out: ${toErrorMessage(error)}`);
    for (const block of findWaiting(editor, uploadId)) editor.deleteBlock(block, { fromUndo: true, localAction: true });
  }
}
