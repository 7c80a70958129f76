/** Where a boundary of the page's selection stands, and where it must go to be in a block's content. */
import { findEditor } from "../../editor/registry.ts";
import { isBlockContent, isContainer } from "../blockElement.ts";
import { getTextElement, isComplexBlock, isEmbedBlock, isTextTypeBlock } from "../blockKinds.ts";
import { findParentBox, getParentBox, isBoxInput } from "../box/boxElement.ts";
import {
  getAllBlocksInComplexBlock,
  getBlockByIndex,
  getBlockCount,
  getChildContainers,
  getNextBlock,
  getParentBlock,
} from "../container/navigation.ts";
import { getChildRange } from "../text-element/TextRange.ts";

/**
 * The cases differ in what they carry: an invalid spot has no block, a container stands for
 * itself, and a spot between the child containers of a complex block brings one of them along as a
 * reference point.
 */
export type CaretType =
  | { type: "invalid" }
  | { type: "container"; container: HTMLElement }
  | { type: "in_complex_block"; block: HTMLElement; nearbyContainer: HTMLElement }
  | {
      type: "block" | "block_content" | "box" | "in_embed" | "complex_block" | "complex_block_content";
      block: HTMLElement;
    };

/** Without an offset nothing has to move; without a block nothing can take the caret. */
export interface MoveTarget {
  block?: HTMLElement;
  offset?: number;
}

/**
 * The order of the checks matters. Containers are recognised before the parent block is looked up,
 * and a node that is the block itself is settled before its content. In a text block, a node
 * outside the text element counts as the block, not its content.
 */
export function getCaretType(node: Node): CaretType {
  if (!findEditor(node)) return { type: "invalid" };
  if (node instanceof HTMLElement && isContainer(node)) return { type: "container", container: node };
  const block = getParentBlock(node);
  if (!block) return { type: "invalid" };
  const complex = isComplexBlock(block);
  if (node === block) return { type: complex ? "complex_block" : "block", block };
  if (isTextTypeBlock(block)) {
    if (!getTextElement(block).contains(node)) return { type: "block", block };
    return { type: findParentBox(node) ? "box" : "block_content", block };
  }
  if (node instanceof HTMLElement && isBlockContent(node)) {
    return { type: complex ? "complex_block_content" : "block_content", block };
  }
  if (!complex) return { type: "in_embed", block };
  const [nearbyContainer] = getChildContainers(block);
  return nearbyContainer ? { type: "in_complex_block", block, nearbyContainer } : { type: "complex_block", block };
}

/**
 * An empty result means the boundary can stay where it is or that there is nowhere to put it. The
 * edge matters where one spot can resolve to either side, as with boxes, embeds and the end of a
 * container.
 */
export function tryMoveCaretToBlock(node: Node, offset: number, edge: "start" | "end"): MoveTarget {
  const caret = getCaretType(node);
  switch (caret.type) {
    case "invalid":
      return {};
    case "block_content":
      if (!isEmbedBlock(caret.block)) return {};
      if (edge === "start") return offset === 0 ? {} : { block: caret.block, offset: 0 };
      // Both 1 and -1 already mean the end of an embed, so neither needs a move. An end boundary
      // at 0 becomes -1.
      return Math.abs(offset) === 1 ? {} : { block: caret.block, offset: -1 };
    case "container": {
      const count = getBlockCount(caret.container);
      if (count === 0) return {};
      // The offset counts the blocks before the boundary. With three blocks, offset 1 gives the
      // start of the second, while offset 3 has no block behind it and falls through to the last
      // one.
      if (offset < count) return { block: getBlockByIndex(caret.container, offset), offset: 0 };
      // A range that runs to the end of the container takes the last block in.
      return { block: getBlockByIndex(caret.container, -1), offset: edge === "end" ? -1 : 0 };
    }
    case "box": {
      const box = getParentBox(node);
      if (isBoxInput(node, offset) || !box.parentElement) return {};
      // A start goes in front of the box and an end goes behind it, so a range touching a box
      // takes it in whole.
      return { block: caret.block, offset: getChildRange(box.parentElement, box)[edge] };
    }
    case "in_embed":
      return { block: caret.block, offset: offset === 0 ? 0 : 1 };
    case "block":
      return { block: caret.block, offset: offset === 0 ? 0 : -1 };
    case "complex_block":
    case "complex_block_content":
      return moveIntoComplexBlock(caret.block, offset === 0);
    case "in_complex_block": {
      // The bit is set when the container comes after the node, so the caret enters at its first
      // block. The index then doubles as the offset: 0 is the first block's start, -1 the last
      // block's end.
      const isBefore = node.compareDocumentPosition(caret.nearbyContainer) & Node.DOCUMENT_POSITION_FOLLOWING;
      const index = isBefore ? 0 : -1;
      return { block: getBlockByIndex(caret.nearbyContainer, index), offset: index };
    }
  }
}

/**
 * Index and offset share a value here too. With no inner block to enter, the caret goes to the
 * start of the next block, and the block is undefined when there is none.
 */
function moveIntoComplexBlock(complexBlock: HTMLElement, toStart: boolean): MoveTarget {
  const index = toStart ? 0 : -1;
  const block = getAllBlocksInComplexBlock(complexBlock).at(index);
  if (block) return { block, offset: index };
  console.warn("can not select an empty complex block");
  return { block: getNextBlock(complexBlock) ?? undefined, offset: 0 };
}
