import { assert } from "../support/assert.ts";
import { createTextBlockData } from "./createDoc.ts";
import { getContainerBlocks, isEmbedDocBlock, type DocBlock, type DocData } from "./DocData.ts";

export type ResourceUrlBuilder = (baseUrl: string, reference: string, token: string) => string;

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

/** Replaces resource names by addresses, in place. */
export function changeResourceIdToUrl(
  doc: DocData,
  baseUrl: string,
  token: string,
  buildUrl: ResourceUrlBuilder = buildServerUrl,
): void {
  forEachSource(doc, (holder, isEmbed) => {
    if (holder.src.startsWith("http")) return;
    const references = isEmbed ? holder.src.split("|") : [holder.src];
    holder.src = references.map((reference) => buildUrl(baseUrl, reference, token)).join("|");
  });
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
