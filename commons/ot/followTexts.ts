import type { DocData } from "../doc/DocData.ts";
import { Characters } from "./Characters.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { settleEncryptedTexts } from "./encryptedTexts.ts";
import { keepFiles } from "./keepFiles.ts";
import { keepDiscussions } from "./keepDiscussions.ts";
import { followMergedCells } from "./mergedCells.ts";
import { mergeSources } from "./mergedSources.ts";
import { MergedTexts } from "./MergedTexts.ts";

/**
 * What has to be done after a merge so that nothing that anybody has said is lost, and each word stands in the text in
 * which it was written. `myOp` and `theirOp` both lead on from `base`, and `merging` is `myOp` as it came to apply after
 * `theirOp`. Only one of the two sides may do it, or words would stand there twice.
 * @param isWayBack `myOp` takes a step back. Nobody wants a file again that they had replaced.
 */
export function followTexts(base: DocData, myOp: DocOp, theirOp: DocOp, merging: DocOp, isWayBack = false): DocOp {
  const characters = new Characters();
  const [myResult, theirResult] = [characters.follow(base, myOp), characters.follow(base, theirOp)];
  const shared = new Set([...myResult.touched].filter((id) => theirResult.touched.has(id)));
  const keep = (merge: () => DocData) =>
    composeOps([
      keepDiscussions(base, [myResult.doc, theirResult.doc], merge),
      settleEncryptedTexts(base, myResult.doc, theirResult.doc, merge),
      mergeSources(base, myResult.doc, theirResult.doc, merge),
      isWayBack ? null : keepFiles(base, myResult.doc, theirResult.doc, merge),
    ]);
  if (shared.size === 0) return keep(() => DocType.apply(theirResult.doc, merging));

  // Ann joins "call Bob" to "buy milk", behind which Ben writes "now": that belongs before her text, "buy milk now call Bob".
  for (const { linesAbove } of [myResult, theirResult]) {
    let last: string | undefined;
    for (const [line, above] of linesAbove) {
      if (above !== last && shared.has(above)) shared.add(line.id);
      last = above;
    }
  }
  const replaced = characters.findReplaced(myResult, theirResult);
  const [mine, theirs] = [
    characters.findMoves(myResult, shared, replaced),
    characters.findMoves(theirResult, shared, replaced),
  ];
  const merged = characters.follow(theirs.doc, merging, characters.repeat(mine));
  const cells = followMergedCells(base, mine.doc, theirs.doc, merged.doc);
  // Lines come out of merged cells as they are.
  const brought = characters.follow(merged.doc, cells, (_length, _id, line) => line && characters.of(line));
  const result = { ...brought, after: [...merged.after, ...brought.after] };
  const texts = new MergedTexts(base, mine, theirs, result, characters).settle(replaced);
  return composeOps([cells, texts, keep(() => DocType.apply(brought.doc, texts))]);
}
