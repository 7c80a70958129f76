import { delay } from "../../../../base/index.ts";
import { type DocData, genId, getAllResources, isEmbedDocBlock, renameSources } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { replaceSources } from "../../editor/uploads/replaceSources.ts";
import { EMBED_TYPE, isReservedMediaSrc, ReservedMediaSrcType } from "../../interface/enums.ts";
import { flattenBlocks } from "./cloneDocument.ts";

/** On a network that has stalled, a snapshot goes in after this time and the request goes on beside it. */
const REGISTER_PATIENCE_MS = 5000;
/** Embeds that are nothing without their file. */
const FILE_TYPES = new Set<string>([EMBED_TYPE.IMAGE, EMBED_TYPE.AUDIO, EMBED_TYPE.VIDEO, EMBED_TYPE.OFFICE]);

/** The HTTP address of the editor's document; "" when no service holds it. */
export function getDocAddress(editor: Editor): string {
  return /^wss?:\/\//.test(editor.options.serverUrl ?? "") ? editor.apiServer() : "";
}

function isResourceName(source: string): boolean {
  return !/^(https?|file|data|blob):/.test(source) && !isReservedMediaSrc(source);
}

interface ForeignResources {
  /** The note that has them. The clipboard says so, and so anybody: a host must not send credentials there unchecked. */
  source: string;
  names: string[];
  /** Then they keep their names, and only have to be given to this note too. */
  isSameService: boolean;
}

function findForeignResources(editor: Editor, doc: DocData): ForeignResources | undefined {
  const source = doc.meta?.apiServer;
  const own = getDocAddress(editor);
  if (typeof source !== "string" || !/^https?:\/\//.test(source) || source === own) return undefined;
  const names = getAllResources(doc).filter(isResourceName);
  const isSameService = own !== "" && !editor.isLocal() && source.startsWith(`${editor.editorServer()}/`);
  return names.length > 0 ? { source, names, isSameService } : undefined;
}

async function copyFromOtherServer(editor: Editor, { source, names }: ForeignResources): Promise<Map<string, string>> {
  const answer = await editor.callbacks.onCopyResourcesFromOtherServer?.(editor, source, names);
  return new Map(Object.entries(answer ?? {}));
}

function writeAddresses(doc: DocData, source: string, copied?: ReadonlyMap<string, string>): void {
  renameSources(doc, (name) => (isResourceName(name) ? copied?.get(name) || toAddress(source, name) : name));
}

function toAddress(source: string, name: string): string {
  return `${source}/resources/${encodeURIComponent(name)}`;
}

/** Makes the resources that a document from elsewhere names usable in this one, rewriting it where needed. */
export async function addResourceFromDoc(editor: Editor, doc: DocData): Promise<void> {
  const foreign = findForeignResources(editor, doc);
  if (!foreign) return;
  if (foreign.isSameService) await Promise.race([editor.addResources(foreign.names), delay(REGISTER_PATIENCE_MS)]);
  else writeAddresses(doc, foreign.source, await copyFromOtherServer(editor, foreign));
}

/**
 * As `addResourceFromDoc`, but nobody waits. What another service has is copied once the document is in the note, by the
 * call of the answer; until then its blocks are placeholders, as for a pasted file.
 */
export function bringResources(editor: Editor, doc: DocData): (() => void) | undefined {
  const foreign = findForeignResources(editor, doc);
  if (!foreign) return undefined;
  if (foreign.isSameService) {
    void editor.addResources(foreign.names);
    return undefined;
  }
  const { source } = foreign;
  writeAddresses(doc, source);
  const sources = setPlaceholders(doc, `${source}/resources/`);
  return () =>
    void editor.runUpload(async () => {
      const copied = await copyFromOtherServer(editor, foreign);
      const copies = new Map(Array.from(copied, ([name, copy]) => [toAddress(source, name), copy]));
      if (editor.isValid()) replaceSources(editor, copies, sources);
    });
}

/** Answers the sources of the files for which placeholders wait, by the ids of these. */
function setPlaceholders(doc: DocData, prefix: string): Map<string, string> {
  const sources = new Map<string, string>();
  for (const { embedType, embedData } of flattenBlocks(doc).filter(isEmbedDocBlock)) {
    if (!FILE_TYPES.has(embedType) || !embedData.src?.includes(prefix)) continue;
    const uploadId = genId();
    sources.set(uploadId, embedData.src);
    Object.assign(embedData, { src: ReservedMediaSrcType.Progress, uploadId });
  }
  return sources;
}
