import { extensionOf } from "../../../base/index.ts";
import {
  changeResourceIdToUrl,
  type DocData,
  fromBase64ToUint8Array,
  getAllResources,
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
  return new File([bytes], `${Date.now()}.${extension}`, { type });
}

/** Makes ordinary resources of the data addresses in a document, in place. A failure leaves the document as it was. */
export async function uploadDataResources(editor: Editor, doc: DocData): Promise<void> {
  const names = new Map<string, string>();
  for (const address of getDataResources(doc)) names.set(address, await editor.uploadResource(toFile(address)));
  changeResourceIdToUrl(doc, "", "", (_base, source) => names.get(source) ?? source);
}
