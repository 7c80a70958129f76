// An attached file is stored whole. Of two that have come into the place of one, a merge of fields keeps one side's: Ann and
// Ben save "plan.txt" anew, and the other version gets a card of its own, "plan (2).txt".
import { numberFileName } from "../../base/index.ts";
import { blocksInOrder } from "../doc/commentThreads.ts";
import { type DocData, type EmbedDocBlock, isEmbedDocBlock, isPlaceholder } from "../doc/DocData.ts";
import { genId } from "../doc/genId.ts";
import { insertBlockOp } from "./blockOps.ts";
import { composeOps, type DocOp } from "./DocType.ts";

/** By their ids. A file that is on its way has replaced none. */
function readCards(doc: DocData): Map<string, EmbedDocBlock> {
  const cards = new Map<string, EmbedDocBlock>();
  for (const { block } of blocksInOrder(doc))
    if (isEmbedDocBlock(block) && block.embedType === "office" && !isPlaceholder(block)) cards.set(block.id, block);
  return cards;
}

/** What has to be done after a merge so that both versions of a file are there that two have replaced. */
export function keepFiles(base: DocData, mine: DocData, theirs: DocData, merge: () => DocData): DocOp {
  const cards = readCards(base);
  if (cards.size === 0) return null;
  const [myCards, theirCards] = [readCards(mine), readCards(theirs)];
  const versions = new Map<string, EmbedDocBlock[]>();
  for (const [id, before] of cards) {
    const [my, their] = [myCards.get(id), theirCards.get(id)];
    if (my && their && new Set([before, my, their].map(({ embedData }) => embedData.src)).size === 3)
      versions.set(id, [my, their]);
  }
  if (versions.size === 0) return null;
  const merged = blocksInOrder(merge());
  // From the last to the first, so that the places hold.
  return composeOps(
    merged.toReversed().map(({ key, index, block }) => {
      const other = versions
        .get(block.id)
        ?.find(({ embedData }) => isEmbedDocBlock(block) && embedData.src !== block.embedData.src);
      if (!other) return null;
      const { fileName: name } = other.embedData;
      const fileName = typeof name === "string" ? numberFileName(name, []) : name;
      const card = { ...other, id: genId(), comments: undefined, embedData: { ...other.embedData, fileName } };
      return insertBlockOp(key, index + 1, card);
    }),
  );
}
