import type { DocData } from "../doc/DocData.ts";
import type { Branch } from "./branches.ts";
import { followCarriedText } from "./carriedText.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { keepLostWords } from "./lostWords.ts";
import { followMergedCells } from "./mergedCells.ts";
import { followMovedBlocks, joinTwins } from "./movedBlocks.ts";

/**
 * What has to be done after a merge so that no word is lost and each stands in the text in which it was written. Both
 * branches have gone on from `base`, and `merged` holds both. Only one of the two may do it, or words would stand there
 * twice.
 */
export function followTexts(base: DocData, mine: Branch, theirs: Branch, merged: DocData): DocOp {
  const ops: DocOp[] = [];
  let result = merged;
  const add = (op: DocOp) => {
    ops.push(op);
    result = DocType.apply(result, op);
  };
  add(joinTwins(base, mine.doc, theirs.doc, result));
  add(followCarriedText(base, mine, theirs, result));
  add(followMergedCells(base, mine.doc, theirs.doc, result));
  add(keepLostWords(base, mine, theirs, result));
  add(followMovedBlocks(base, mine.doc, theirs.doc, result));
  return composeOps(ops);
}
