// Every step from block to block goes through this file, so that only it and `BlockList` know how blocks are laid out
// in the page. A block's index here is its index in the stored list of its container.
import { assert, ROOT_CONTAINER } from "../../../../commons/index.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { BLOCK_ATTR, NODE_TYPE } from "../../interface/enums.ts";
import { getClosestElement, hasClass } from "../../utils/dom.ts";
import { isBlock, isContainer } from "../blockElement.ts";
import { BlockList } from "./BlockList.ts";
import { Stretches } from "./Stretches.ts";

const BLOCK_SELECTOR = `[${BLOCK_ATTR.NODE_TYPE}="${NODE_TYPE.BLOCK}"]`;
const CONTAINER_SELECTOR = `.${EDITOR_CLASS.CONTAINER}`;

const lists = new WeakMap<HTMLElement, BlockList>();

function listOf(container: HTMLElement): BlockList {
  let list = lists.get(container);
  if (!list) lists.set(container, (list = new BlockList(container)));
  return list;
}

function closest(node: Node | null | undefined, selector: string): HTMLElement | null {
  return (node && getClosestElement(node)?.closest<HTMLElement>(selector)) ?? null;
}

/** The nearest block at or above the node. */
export function getParentBlock(node: Node | null | undefined): HTMLElement | null {
  return closest(node, BLOCK_SELECTOR);
}

/** As `getParentBlock`, but a block inside a complex block answers with that one. */
export function getTopBlock(node: Node | null | undefined): HTMLElement | null {
  const block = getParentBlock(node);
  return getParentBlock(block?.parentElement) ?? block;
}

/** The nearest container at or above the node. */
export function getParentContainer(node: Node): HTMLElement {
  const container = closest(node, CONTAINER_SELECTOR);
  assert(container, "the node is in no container");
  return container;
}

export function inSameContainer(a: Node, b: Node): boolean {
  return getParentContainer(a) === getParentContainer(b);
}

export function getRootContainer(node: Node): HTMLElement | null {
  return closest(node, `.${EDITOR_CLASS.ROOT_CONTAINER}`);
}

export function isMainContainer(container: HTMLElement): boolean {
  return hasClass(container, EDITOR_CLASS.ROOT_CONTAINER);
}

export function getContainerId(container: HTMLElement): string {
  return container.id;
}

/** The key of the container's list in the stored document. */
export function getContainerKey(container: HTMLElement): string {
  return isMainContainer(container) ? ROOT_CONTAINER : container.id;
}

export function getBlockCount(container: HTMLElement): number {
  return listOf(container).all.length;
}

/** -1 gives the last block. */
export function getBlockByIndex(container: HTMLElement, index: number): HTMLElement {
  const blocks = listOf(container).all;
  const block = blocks[index === -1 ? blocks.length - 1 : index];
  assert(block, `no block at index ${index}`);
  return block;
}

export function getBlockIndex(block: HTMLElement): number {
  return listOf(getParentContainer(block)).indexOf(block);
}

export function getFirstBlock(container: HTMLElement): HTMLElement {
  return getBlockByIndex(container, 0);
}

export function getLastBlock(container: HTMLElement): HTMLElement {
  return getBlockByIndex(container, -1);
}

/** A copy, so the container may change while it is walked. */
export function getAllBlocks(container: HTMLElement): HTMLElement[] {
  return listOf(container).all.slice();
}

/** For a container that may hold a long note. Call before it has blocks. */
export function layOutInStretches(container: HTMLElement): void {
  lists.set(container, new BlockList(container, new Stretches(container)));
}

/** Whether the browser skips what is far from the screen, as in a long note. */
export function isInStretches(container: HTMLElement): boolean {
  return container.shadowRoot !== null;
}

/** For a note that opens: its first screen is painted before `onPainted` runs and the rest is laid out. */
export function layOutGradually(container: HTMLElement, onPainted: () => void): void {
  const { stretches } = listOf(container);
  if (stretches) stretches.layOutGradually(onPainted);
  else onPainted();
}

/** Call before a jump to something far in the container. */
export function settleHeights(container: HTMLElement): void {
  listOf(container).stretches?.settleHeights();
}

/** Call when the selection has changed, before the next key. */
export function followCaret(container: HTMLElement): void {
  listOf(container).stretches?.followCaret();
}

/** Call when blocks of a container were hidden or shown. */
export function layOutAnew(container: HTMLElement, blocks: readonly HTMLElement[]): void {
  listOf(container).stretches?.layOutAnew(blocks);
}

function step(block: HTMLElement, side: "previousElementSibling" | "nextElementSibling"): HTMLElement | null {
  let sibling = block[side];
  while (sibling && !isBlock(sibling)) sibling = sibling[side];
  return sibling instanceof HTMLElement ? sibling : null;
}

export function getPreviousBlock(block: HTMLElement): HTMLElement | null {
  return step(block, "previousElementSibling");
}

export function getNextBlock(block: HTMLElement): HTMLElement | null {
  return step(block, "nextElementSibling");
}

/** The child containers of a complex block, in the order of its `children`. */
export function getChildContainers(block: HTMLElement): HTMLElement[] {
  const containers = block.querySelectorAll<HTMLElement>(".sub-container");
  return [...containers].filter((container) => getParentBlock(container) === block);
}

export function getAllBlocksInComplexBlock(block: HTMLElement): HTMLElement[] {
  return getChildContainers(block).flatMap(getAllBlocks);
}

/** Two editors may show the same note, so an id is unique only below one root. */
function findById(root: HTMLElement, id: string): HTMLElement | null {
  const first = document.getElementById(id);
  if (first && root.contains(first)) return first;
  return id && (first || !root.isConnected) ? root.querySelector<HTMLElement>(`#${CSS.escape(id)}`) : null;
}

export function findBlockById(root: HTMLElement, id: string): HTMLElement | null {
  const element = findById(root, id);
  return isBlock(element) ? element : null;
}

/** The stored key "blocks" names the root too. */
export function findContainerById(root: HTMLElement, id: string): HTMLElement | null {
  const element = id === ROOT_CONTAINER ? root : findById(root, id);
  return isContainer(element) ? element : null;
}

/** The blocks of the container that were filed under the group with `setBlockGroup`, in document order. Not a copy. */
export function getBlocksInGroup(container: HTMLElement, groupId: string): readonly HTMLElement[] {
  return listOf(container).inGroup(groupId);
}

/** Files a block under a group, before or after its insertion. The members of a group need not be neighbours. */
export function setBlockGroup(block: HTMLElement, groupId: string): void {
  BlockList.setGroup(block, groupId, block.parentElement ? listOf(block.parentElement) : undefined);
}

/** Index -1 appends. */
export function insertBlockElements(container: HTMLElement, index: number, blocks: readonly HTMLElement[]): void {
  const count = getBlockCount(container);
  assert(index >= -1 && index <= count, `no place at index ${index}`);
  listOf(container).insert(index === -1 ? count : index, blocks);
}

export function removeBlockElement(block: HTMLElement): void {
  listOf(getParentContainer(block)).remove(block);
}

/** Removes what the browser's own editing has left between the blocks. */
export function removeStrayNodes(container: HTMLElement): void {
  for (const node of Array.from(container.childNodes)) {
    if (!isBlock(node)) node.remove();
  }
}
