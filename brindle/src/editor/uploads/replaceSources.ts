import { type DocBlock, isEmbedDocBlock, renameSources } from "../../../../commons/index.ts";
import type { Editor } from "../Editor.ts";
import { amendBlocks } from "./amendBlocks.ts";

type Names = ReadonlyMap<string, string>;

/**
 * Gives pictures, files and boxes new sources, wherever the note has them by now. Placeholders get theirs back first:
 * `awaited` has it by their `uploadId`.
 */
export function replaceSources(editor: Editor, names: Names, awaited: Names = new Map()): void {
  amendBlocks(editor, (block) => replaceInBlock(block, names, awaited));
}

/** The same block when there is nothing to replace. */
function replaceInBlock(block: DocBlock, names: Names, awaited: Names): DocBlock {
  const embedData = isEmbedDocBlock(block) ? block.embedData : undefined;
  const source = awaited.get(embedData?.uploadId ?? "");
  const holders = embedData ? [embedData] : (block.text ?? []).map(({ attributes }) => attributes);
  const isNamed = holders.some(
    (holder) => typeof holder?.src === "string" && holder.src.split("|").some((name) => names.has(name)),
  );
  if (!source && !isNamed) return block;
  const copy = structuredClone(block);
  if (source && isEmbedDocBlock(copy)) {
    copy.embedData.src = source;
    delete copy.embedData.uploadId;
  }
  renameSources({ blocks: [copy], comments: {} }, (name) => names.get(name) ?? name);
  return copy;
}
