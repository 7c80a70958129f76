import { delay } from "../../../../base/index.ts";
import { changeResourceIdToUrl, type DocData, getAllResources } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { isReservedMediaSrc } from "../../interface/enums.ts";

/** On a network that has stalled, the paste goes ahead after this time and the request goes on beside it. */
const REGISTER_PATIENCE_MS = 5000;

/** The HTTP address of the editor's document; "" when no service holds it. */
export function getDocAddress(editor: Editor): string {
  return /^wss?:\/\//.test(editor.options.serverUrl ?? "") ? editor.apiServer() : "";
}

function isResourceName(source: string): boolean {
  return !/^(https?|file|data|blob):/.test(source) && !isReservedMediaSrc(source);
}

/**
 * Makes the resources that a document from elsewhere names usable in this one, rewriting it where needed. The source
 * address comes from the clipboard, so from anybody: a host must not send credentials there unchecked.
 */
export async function addResourceFromDoc(editor: Editor, doc: DocData): Promise<void> {
  const source = doc.meta?.apiServer;
  const own = getDocAddress(editor);
  if (typeof source !== "string" || !/^https?:\/\//.test(source) || source === own) return;
  const names = getAllResources(doc).filter(isResourceName);
  if (names.length === 0) return;
  if (own && !editor.isLocal() && source.startsWith(`${editor.editorServer()}/`)) {
    await Promise.race([editor.addResources(names), delay(REGISTER_PATIENCE_MS)]);
    return;
  }
  const answer = await editor.callbacks.onCopyResourcesFromOtherServer?.(editor, source, names);
  const copied = new Map(Object.entries(answer ?? {}));
  changeResourceIdToUrl(doc, source, "", (_base, name) =>
    isResourceName(name) ? copied.get(name) || `${source}/resources/${encodeURIComponent(name)}` : name,
  );
}
