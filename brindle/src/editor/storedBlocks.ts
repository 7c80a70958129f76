// From the page to the document. A block's index in its container is its index in the stored list.
import { assert, type DocBlock, getContainerBlocks } from "../../../commons/index.ts";
import { getBlockIndex, getContainerKey, getParentContainer } from "../blocks/container/navigation.ts";
import type { DocContainer } from "../ot/DocContainer.ts";
import { type BlockData, docData2BlockData } from "../text/BlockData.ts";
import type { Editor } from "./Editor.ts";

export function getOpenDoc(editor: Editor): DocContainer {
  assert(editor.doc, "no document is open");
  return editor.doc;
}

export function getStoredBlockAt(editor: Editor, container: HTMLElement, index: number): DocBlock {
  const key = getContainerKey(container);
  const stored = getContainerBlocks(editor.data(), key)?.[index];
  assert(stored, `the document has no block ${index} in ${key}`);
  return stored;
}

/** The document's own record: read it, never change it. */
export function getStoredBlock(editor: Editor, block: HTMLElement): DocBlock {
  return getStoredBlockAt(editor, getParentContainer(block), getBlockIndex(block));
}

export function getBlockDataFromDoc(editor: Editor, block: HTMLElement): BlockData {
  return docData2BlockData(structuredClone(getStoredBlock(editor, block)));
}

export function getChildContainerData(editor: Editor, id: string): DocBlock[] {
  // While remote changes are held back, the page follows the document as it was before them. That lacks what is inserted
  // here meanwhile.
  const before = editor.compositionLockData?.doc;
  const blocks = (before && getContainerBlocks(before, id)) ?? getContainerBlocks(editor.data(), id);
  assert(blocks, `the document has no container ${id}`);
  return blocks;
}
