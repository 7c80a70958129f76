import { extensionOf, toErrorMessage } from "../../../base/index.ts";
import {
  changeResourceIdToUrl,
  type DocData,
  fromBase64ToUint8Array,
  getAllResources,
  removeResources,
} from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";

export function getDataResources(doc: DocData): string[] {
  return getAllResources(doc).filter((source) => source.startsWith("data:"));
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
 * Makes ordinary resources of the data addresses in a document, in place. What cannot be stored is taken out, so that
 * the text around it arrives: the placeholder of a page that loads its pictures late, or a file that the service refuses.
 */
export async function uploadDataResources(editor: Editor, doc: DocData): Promise<void> {
  const names = new Map<string, string>();
  const lost = new Set<string>();
  for (const address of getDataResources(doc)) {
    try {
      names.set(address, await editor.uploadResource(toFile(address)));
    } catch (error) {
      console.warn(`a picture was left out: ${toErrorMessage(error)}`);
      lost.add(address);
    }
  }
  if (lost.size > 0) removeResources(doc, lost);
  changeResourceIdToUrl(doc, "", "", (_base, source) => names.get(source) ?? source);
}
