import type { DocData } from "../doc/DocData.ts";
import { Characters } from "./Characters.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { settleEncryptedTexts } from "./encryptedTexts.ts";
import { keepDiscussions } from "./keepDiscussions.ts";
import { followMergedCells } from "./mergedCells.ts";
import { mergeSources } from "./mergedSources.ts";
import { MergedTexts } from "./MergedTexts.ts";

/**
 * What has to be done after a merge so that nothing that anybody has said is lost, and each word stands in the text in
 * which it was written. `mineOp` and `theirOp` both lead on from `base`, and `merging` is `mineOp` as it came to apply
 * after `theirOp`. Only one of the two sides may do it, or words would stand there twice.
 */
export function followTexts(base: DocData, mineOp: DocOp, theirOp: DocOp, merging: DocOp): DocOp {
  const characters = new Characters();
  const [own, others] = [characters.follow(base, mineOp), characters.follow(base, theirOp)];
  const shared = new Set([...own.touched].filter((id) => others.touched.has(id)));
  const keep = (merge: () => DocData) =>
    composeOps([
      keepDiscussions(base, [own.doc, others.doc], merge),
      settleEncryptedTexts(base, own.doc, others.doc, merge),
      mergeSources(base, own.doc, others.doc, merge),
    ]);
  if (shared.size === 0) return keep(() => DocType.apply(others.doc, merging));

  // Who joins a line to the one above puts its text where others write.
  for (const { linesAbove } of [own, others]) {
    let last: string | undefined;
    for (const [line, above] of linesAbove) {
      if (above !== last && shared.has(above)) shared.add(line.id);
      last = above;
    }
  }
  const [mine, theirs] = [characters.findMoves(own, shared), characters.findMoves(others, shared)];
  const merged = characters.follow(theirs.doc, merging, characters.repeat(mine));
  const cells = followMergedCells(base, mine.doc, theirs.doc, merged.doc);
  // Lines come out of merged cells as they are.
  const brought = characters.follow(merged.doc, cells, (_length, _id, line) => line && characters.of(line));
  const result = { ...brought, after: [...merged.after, ...brought.after] };
  const texts = new MergedTexts(base, mine, theirs, result, characters).settle();
  return composeOps([cells, texts, keep(() => DocType.apply(brought.doc, texts))]);
}
