// The source of a diagram or formula is stored whole. Of what two have written in one, a merge of fields keeps one side's.
import { omit, pickBy } from "es-toolkit";
import { blocksInOrder } from "../doc/commentThreads.ts";
import { type DocData, isEmbedDocBlock, type TextOp } from "../doc/DocData.ts";
import { toPlainText } from "../text/richText.ts";
import { updateBlockOp } from "./blockOps.ts";
import { composeOps, type DocOp } from "./DocType.ts";
import { ENCRYPT_TEXT } from "./encryptedTexts.ts";
import { RichTextType } from "./RichTextType.ts";

/** "mermaidText", for example. */
export const SOURCE_FIELD = /Text$/;

type Fields = Record<string, unknown>;

/** By the ids of their blocks. */
function readSources(doc: DocData): Map<string, Fields> {
  const found = new Map<string, Fields>();
  for (const { block } of blocksInOrder(doc))
    if (isEmbedDocBlock(block) && block.embedType !== ENCRYPT_TEXT)
      found.set(
        block.id,
        pickBy(block.embedData as Fields, (value, field) => SOURCE_FIELD.test(field) && typeof value === "string"),
      );
  return found;
}

const toText = (insert: string): TextOp[] => (insert ? [{ insert }] : []);

/** Puts together what two have made of one text. */
export function mergeSource(before: string, mine: string, theirs: string): string {
  const [myChange = [], theirChange = []] = [mine, theirs].map((text) =>
    RichTextType.diff(toText(before), toText(text)),
  );
  const merging = RichTextType.transform(myChange, theirChange, "left");
  return toPlainText(RichTextType.apply(toText(theirs), merging) as TextOp[]);
}

/** Where a place in a text is once that has become another. */
export function followOffset(before: string, after: string, offset: number): number {
  return RichTextType.transformCursor(offset, RichTextType.diff(toText(before), toText(after)), false);
}

/** What has to be done after a merge so that a source has what both have written in it. */
export function mergeSources(base: DocData, mine: DocData, theirs: DocData, merge: () => DocData): DocOp {
  const sources = readSources(base);
  if (sources.size === 0) return null;
  const [myTexts, theirTexts] = [readSources(mine), readSources(theirs)];
  const merged = new Map<string, Fields>();
  for (const [id, fields] of sources) {
    for (const [field, before] of Object.entries(fields)) {
      const texts = [before, myTexts.get(id)?.[field], theirTexts.get(id)?.[field]];
      if (texts.includes(undefined) || new Set(texts).size < 3) continue;
      merged.set(id, { ...merged.get(id), [field]: mergeSource(...(texts as [string, string, string])) });
    }
  }
  if (merged.size === 0) return null;
  return composeOps(
    blocksInOrder(merge()).map(({ key, index, block }) => {
      const texts = merged.get(block.id);
      if (!texts || !isEmbedDocBlock(block)) return null;
      // A stored picture shows what one side has written.
      return updateBlockOp(key, index, block, { ...block, embedData: { ...omit(block.embedData, ["src"]), ...texts } });
    }),
  );
}
