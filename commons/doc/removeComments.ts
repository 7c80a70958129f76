import { getContainerBlocks, isContainerKey, type DocData, type TextOp } from "./DocData.ts";

/** A copy without comments and without their anchors in blocks and texts. Anchors inside embed data stay. */
export function removeComments(doc: DocData): DocData {
  const copy = structuredClone(doc);
  for (const key of Object.keys(copy)) {
    if (!isContainerKey(copy, key)) continue;
    for (const block of getContainerBlocks(copy, key) ?? []) {
      delete block.comments;
      block.text?.forEach(removeAnchors);
    }
  }
  copy.comments = {};
  copy.commentators = [];
  return copy;
}

function removeAnchors(op: TextOp): void {
  if (!op.attributes) return;
  const kept = Object.entries(op.attributes).filter(([name]) => name !== "commentId" && !name.startsWith("comment-"));
  if (kept.length > 0) op.attributes = Object.fromEntries(kept);
  else delete op.attributes;
}
