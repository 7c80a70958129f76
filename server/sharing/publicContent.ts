import {
  type DocBlock,
  type DocData,
  getContainerBlocks,
  isContainerKey,
  removeComments,
} from "../../commons/index.ts";

/**
 * What a reader of the note sees, and nothing else of its document: no comments, no locks, which name their owner and
 * hold a digest of their pass phrase, and no container that has outlived its table or code block.
 */
export function publicContent(stored: DocData): DocData {
  const doc = removeComments(stored);
  const content: DocData = { blocks: doc.blocks, comments: {} };
  // The list grows while it is walked.
  const containers: DocBlock[][] = [doc.blocks];
  for (const blocks of containers) {
    for (const block of blocks) {
      delete block.lock;
      for (const id of block.children ?? []) {
        const children = isContainerKey(doc, id) && !Object.hasOwn(content, id) && getContainerBlocks(doc, id);
        if (!children) continue;
        content[id] = children;
        containers.push(children);
      }
    }
  }
  return content;
}
