import { getContainerBlocks, isContainerKey, type DocData, type TextOp } from "./DocData.ts";

/**
 * A copy without comments and without their anchors in blocks and texts, or without those of some threads. Anchors inside
 * embed data stay.
 */
export function removeComments(doc: DocData, isRemoved: (groupId: unknown) => boolean = () => true): DocData {
  const copy = structuredClone(doc);
  for (const key of Object.keys(copy)) {
    if (!isContainerKey(copy, key)) continue;
    for (const block of getContainerBlocks(copy, key) ?? []) {
      const comments = block.comments?.filter((groupId) => !isRemoved(groupId));
      if (comments?.length) block.comments = comments;
      else delete block.comments;
      for (const op of block.text ?? []) removeAnchors(op, isRemoved);
    }
  }
  copy.comments = {};
  copy.commentators = [];
  return copy;
}

function removeAnchors(op: TextOp, isRemoved: (groupId: unknown) => boolean): void {
  if (!op.attributes) return;
  const isAnchor = (name: string) => name === "commentId" || name.startsWith("comment-");
  const kept = Object.entries(op.attributes).filter(([name, value]) => !(isAnchor(name) && isRemoved(value)));
  if (kept.length > 0) op.attributes = Object.fromEntries(kept);
  else delete op.attributes;
}
