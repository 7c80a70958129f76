import { assert } from "../support/assert.ts";
import { createTextBlockData } from "./createDoc.ts";
import { getContainerBlocks, isEmbedDocBlock, type DocBlock, type DocData, type EmbedData } from "./DocData.ts";
import { imageKey } from "./imageKey.ts";

export type ResourceUrlBuilder = (baseUrl: string, reference: string, token: string) => string;

/** What imageKey() makes. */
const IMAGE_KEY = /^[\da-f]{32}_/;

/** The record of an embed or an inline box that names resources. */
type SourceHolder = { src: string };

function hasSource(record: Record<string, unknown> | undefined): record is SourceHolder {
  return typeof record?.src === "string" && record.src !== "";
}

function forEachSource(doc: DocData, visit: (holder: SourceHolder, isEmbed: boolean) => void): void {
  // A container is entered once, so that one which names itself cannot hold us for ever.
  const entered = new Set<string>();
  const walk = (blocks: DocBlock[]) => {
    for (const block of blocks) {
      if (isEmbedDocBlock(block)) {
        if (hasSource(block.embedData)) visit(block.embedData, true);
      } else if (block.type === "text" || block.type === "list" || block.type === "heading") {
        assert(block.text, "text block without text");
        for (const { insert, attributes } of block.text) {
          if (insert === " " && attributes?.box === true && hasSource(attributes)) visit(attributes, false);
        }
      }
      for (const containerId of block.children ?? []) {
        if (entered.has(containerId)) continue;
        entered.add(containerId);
        walk(getContainerBlocks(doc, containerId) ?? []);
      }
    }
  };
  walk(doc.blocks);
}

/** Every resource name and address that the document refers to, once each, in document order. */
export function getAllResources(doc: DocData): string[] {
  const references = new Set<string>();
  forEachSource(doc, ({ src }, isEmbed) => {
    for (const reference of isEmbed ? src.split("|") : [src]) references.add(reference);
  });
  return [...references];
}

const buildServerUrl: ResourceUrlBuilder = (baseUrl, reference, token) =>
  /^(https?|data|blob):/.test(reference)
    ? reference
    : `${baseUrl}/resources/${encodeURIComponent(reference)}?token=${token}`;

/** Gives what the document refers to other names or addresses, in place. */
export function renameSources(doc: DocData, rename: (source: string) => string): void {
  forEachSource(doc, (holder, isEmbed) => {
    const sources = isEmbed ? holder.src.split("|") : [holder.src];
    const renamed = sources.map(rename);
    if (isEmbed) sources.forEach((source, index) => renameFields(holder, source, renamed[index] ?? source));
    holder.src = renamed.join("|");
  });
}

/** A picture's size, caption and comments lie under keys that are made from its source. */
function renameFields(embedData: EmbedData, source: string, renamed: string): void {
  if (source === renamed || !Object.keys(embedData).some((key) => IMAGE_KEY.test(key))) return;
  const [prefix, newPrefix] = [imageKey(source, ""), imageKey(renamed, "")];
  for (const [key, value] of Object.entries(embedData)) {
    if (!key.startsWith(prefix)) continue;
    delete embedData[key];
    embedData[newPrefix + key.slice(prefix.length)] = value;
  }
}

/** Replaces resource names by addresses, in place. */
export function changeResourceIdToUrl(
  doc: DocData,
  baseUrl: string,
  token: string,
  buildUrl: ResourceUrlBuilder = buildServerUrl,
): void {
  renameSources(doc, (source) => (source.startsWith("http") ? source : buildUrl(baseUrl, source, token)));
}

/** Takes these resources out of the document, in place, together with the blocks and boxes that are nothing without them. */
export function removeResources(doc: DocData, names: ReadonlySet<string>): void {
  const gone = new Set<SourceHolder>();
  forEachSource(doc, (holder, isEmbed) => {
    const kept = (isEmbed ? holder.src.split("|") : [holder.src]).filter((name) => !names.has(name));
    if (kept.length === 0) gone.add(holder);
    else holder.src = kept.join("|");
  });
  const isLeft = (record: object | undefined) => !record || !gone.has(record as SourceHolder);
  const clean = (blocks: DocBlock[]) => {
    const kept = blocks.filter((block) => !isEmbedDocBlock(block) || isLeft(block.embedData));
    // No container may run empty.
    blocks.splice(0, blocks.length, ...(kept.length > 0 ? kept : [createTextBlockData()]));
    for (const block of blocks) {
      if (block.text) block.text = block.text.filter(({ attributes }) => isLeft(attributes));
      for (const id of block.children ?? []) clean(getContainerBlocks(doc, id) ?? []);
    }
  };
  clean(doc.blocks);
}
