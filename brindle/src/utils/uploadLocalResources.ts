import { extensionOf, toErrorMessage } from "../../../base/index.ts";
import {
  changeResourceIdToUrl,
  type DocData,
  fromBase64ToUint8Array,
  getAllResources,
  isOfficeHtml,
  removeResources,
} from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { downloadImageToFile } from "./downloader.ts";

/** Those that nobody else could open, if the document was pasted with this HTML; else only what it holds itself. */
export function getLocalResources(doc: DocData, html?: string): string[] {
  const isLocal = html === undefined ? /^data:/i : /^(data|blob|file):/i;
  return getAllResources(doc).filter((source) => isLocal.test(source));
}

/** Only office programs leave the pictures of a copied text in files. */
async function readLocalResource(editor: Editor, address: string, html = ""): Promise<File> {
  if (/^data:/i.test(address)) return toFile(address);
  const { onDownloadImage } = editor.callbacks;
  const mayRead = /^blob:/i.test(address) || isOfficeHtml(html);
  const file =
    mayRead && (await (onDownloadImage?.(editor, address, downloadImageToFile) ?? downloadImageToFile(address)));
  if (!file || !file.type.startsWith("image/")) throw new Error("it is only on the computer where it was copied");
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

/**
 * Makes ordinary resources of a document's local ones, in place. What cannot be stored is taken out, so that
 * the text around it arrives: the placeholder of a page that loads its pictures late, or a file that the service refuses.
 */
export async function uploadLocalResources(editor: Editor, doc: DocData, html?: string): Promise<void> {
  const names = new Map<string, string>();
  const lost = new Set<string>();
  for (const address of getLocalResources(doc, html)) {
    try {
      names.set(address, await editor.uploadResource(await readLocalResource(editor, address, html)));
    } catch (error) {
      console.warn(`a picture was left out: ${toErrorMessage(error)}`);
      lost.add(address);
    }
  }
  if (lost.size > 0) removeResources(doc, lost);
  changeResourceIdToUrl(doc, "", "", (_base, source) => names.get(source) ?? source);
}
