import { type BlockRefIndex, type DocRef, NO_VERSION } from "./BlockRefIndex.ts";

/** A note beside the one in the middle: on the right if that links to it, on the left if it links to that. */
export interface MindMapChild {
  /** The guid, ":" and the side, since a note may stand on both. */
  id: string;
  label: string;
  side: "left" | "right";
  docExists: boolean;
}

export interface MindMapNode {
  id: string;
  label: string;
  children: MindMapChild[];
}

export function getMindMapDataOfNote(index: BlockRefIndex, docGuid: string, label: string): MindMapNode {
  const on = (side: MindMapChild["side"], notes: DocRef[]) =>
    notes.map(({ id, title, ver }) => ({ id: `${id}:${side}`, label: title, side, docExists: ver > NO_VERSION }));
  return {
    id: docGuid,
    label,
    children: [...on("right", index.findDocRefs(docGuid)), ...on("left", index.findDocRefsBy(docGuid))],
  };
}
