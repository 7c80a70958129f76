import { type DocBlock, type DocData, genId, getContainerBlocks } from "../../../../commons/index.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import { storedToBlockData } from "../blockData.ts";
import { replaceChildrenId } from "../blockHooks.ts";
import { isComplexBlockType } from "../blockKinds.ts";
import { complexHooks } from "../complexHooks.ts";

/** The blocks, each followed by those in its child containers, at any depth. */
export function flattenBlocks(doc: DocData, blocks: DocBlock[] = doc.blocks): DocBlock[] {
  return blocks.flatMap((block) => [
    block,
    ...(block.children ?? []).flatMap((id) => flattenBlocks(doc, getContainerBlocks(doc, id) ?? [])),
  ]);
}

/** For a place that takes no table and no code, where these don't nest: of them only the lines are left. */
export function unwrapComplexBlocks(doc: DocData, blocks: DocBlock[] = doc.blocks): DocBlock[] {
  return flattenBlocks(doc, blocks)
    .filter((block) => !hasContainers(block))
    .map((block) => (block.type === BLOCK_TYPE.CODE_LINE ? { ...block, type: BLOCK_TYPE.TEXT } : block));
}

export function hasContainers(block: DocBlock): boolean {
  return isComplexBlockType(block.type) || Boolean(block.children?.length);
}

export function removeLocks(doc: DocData): void {
  for (const block of flattenBlocks(doc)) delete block.lock;
}

/** A block of a type that we don't know must not share its containers with the original either. */
function withNewContainers(doc: DocData, { text, ...fields }: DocBlock): DocBlock {
  const data = storedToBlockData(fields);
  if (isComplexBlockType(data.type)) replaceChildrenId(data.type, doc, data);
  else complexHooks.replaceChildrenId(doc, data);
  const { text: _none, ...renamed } = data;
  return { ...renamed, ...(text && { text }) };
}

function renewIds(doc: DocData, blocks: DocBlock[]): void {
  blocks.forEach((original, index) => {
    const block = (blocks[index] = original.children ? withNewContainers(doc, original) : original);
    block.id = genId();
    for (const { attributes } of block.text ?? []) {
      if (attributes?.box) attributes.id = genId();
    }
    for (const id of block.children ?? []) renewIds(doc, getContainerBlocks(doc, id) ?? []);
  });
}

/** A copy that can be stored beside the original: every block, container and box has a new id. Lists keep their groups. */
export function cloneDocument(doc: DocData): DocData {
  const clone = structuredClone(doc);
  renewIds(clone, clone.blocks);
  return clone;
}
