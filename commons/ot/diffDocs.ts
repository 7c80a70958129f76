import { getContainerBlocks, isContainerKey, type DocData } from "../doc/DocData.ts";
import { convertBlockOp, deleteBlockOp, insertBlockOp, insertContainerOp } from "./blockOps.ts";
import { composeOps, type DocOp } from "./DocType.ts";

function diffContainer(key: string, from: DocData, to: DocData): DocOp[] {
  const [old, now] = [from, to].map((doc) => getContainerBlocks(doc, key));
  if (!old || !now) return now ? [insertContainerOp(key, now)] : [];
  const places = new Map(now.map(({ id }, index) => [id, index]));
  const kept = new Map<string, (typeof old)[number]>();
  const removals: DocOp[] = [];
  let reached = -1;
  old.forEach((block, index) => {
    const place = places.get(block.id) ?? -1;
    if (place <= reached) return removals.unshift(deleteBlockOp(key, index));
    reached = place;
    return kept.set(block.id, block);
  });
  const changes = now.map((block, index) => {
    const stored = kept.get(block.id);
    if (!stored) return insertBlockOp(key, index, block);
    return stored === block ? null : convertBlockOp(key, index, stored, block);
  });
  return [...removals, ...changes.filter(Boolean)];
}

/** Leads from one state of a note's blocks to another when nobody can tell how it came about. Containers stay. */
export function diffDocs(from: DocData, to: DocData): DocOp {
  const keys = Object.keys(to).filter((key) => from[key] !== to[key] && isContainerKey(to, key));
  return composeOps(keys.flatMap((key) => diffContainer(key, from, to)));
}
