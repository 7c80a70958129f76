import { withoutExtraMarks } from "../../../base/index.ts";
import type { DocBlock, DocData } from "../../../commons/index.ts";

/** A note that a wiki link names; it may not exist. */
export interface DocTarget {
  docId: string;
  title: string;
}

interface BlockAnalysis {
  /** With each wiki link as "[[name]]". */
  text: string;
  /** Note guids, each once. */
  docLinks: string[];
  /** "noteGuid:blockId", each once. */
  blockLinks: string[];
  docTargets: DocTarget[];
}

const holdsText = ({ type }: DocBlock) => type === "text" || type === "list";
/** For lists, not for writing it back. */
const textOf = (value: unknown) => (typeof value === "string" ? withoutExtraMarks(value) : "");

function analyzeText(block: DocBlock): BlockAnalysis {
  let text = "";
  const docLinks = new Set<string>();
  const blockLinks = new Set<string>();
  const docTargets: DocTarget[] = [];
  for (const { insert, attributes = {} } of block.text ?? []) {
    const isWikiLink = attributes.type === "wiki-link";
    const [name, linkId, blockId] = [textOf(attributes.name), textOf(attributes.linkId), textOf(attributes.blockId)];
    text += textOf(insert);
    if (attributes.box && name) text += isWikiLink ? `[[${name}]]` : name;
    if (!isWikiLink || !linkId) continue;
    if (blockId) blockLinks.add(`${linkId}:${blockId}`);
    else docLinks.add(linkId);
    if (!blockId && name) docTargets.push({ docId: linkId, title: name });
  }
  return { text: text.trim(), docLinks: [...docLinks], blockLinks: [...blockLinks], docTargets };
}

function analyzeSnapshot(json: string): BlockAnalysis | undefined {
  try {
    const { blocks, meta } = JSON.parse(json) as DocData;
    const inserts = blocks.filter(holdsText).flatMap(({ text = [] }) => text.map(({ insert }) => textOf(insert)));
    const source = `${textOf(meta?.docId)}:${textOf(meta?.firstBlockId)}`;
    return { text: inserts.join("").trim(), docLinks: [], blockLinks: [source], docTargets: [] };
  } catch {
    // A damaged snapshot shows nothing, so it refers to nothing.
    return undefined;
  }
}

/** Nothing for a block that is not indexed: only text, list items and snapshots are. */
export function analyzeBlock(block: DocBlock): BlockAnalysis | undefined {
  if (holdsText(block)) return analyzeText(block);
  if (block.type !== "embed" || block.embedType !== "snapshot") return undefined;
  return analyzeSnapshot(textOf((block.embedData as { doc?: unknown } | undefined)?.doc));
}
