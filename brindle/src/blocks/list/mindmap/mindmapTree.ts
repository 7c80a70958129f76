import { isVirtualNode } from "../../text-element/textLength.ts";
import { isList } from "../../blockKinds.ts";
import { getNextBlock, getPreviousBlock } from "../../container/navigation.ts";
import { getLevel, getLi, isTextOnly } from "../listElement.ts";

export interface MindmapNode {
  /** Plain text. */
  label: string;
  children: MindmapNode[];
}

export function isMappable(block: HTMLElement | null): boolean {
  return block !== null && isList(block) && !isTextOnly(block);
}

/** The unbroken row of items with markers around the given one. */
export function getRun(item: HTMLElement): [HTMLElement, ...HTMLElement[]] {
  let first = item;
  for (let block = getPreviousBlock(item); block && isMappable(block); block = getPreviousBlock(block)) first = block;
  const run: [HTMLElement, ...HTMLElement[]] = [first];
  for (let block = getNextBlock(first); block && isMappable(block); block = getNextBlock(block)) run.push(block);
  return run;
}

/** An item hangs from the nearest earlier one of a smaller level. Several without one get a common root. */
export function block2MindmapNode(run: readonly HTMLElement[]): MindmapNode {
  const root: MindmapNode = { label: "root", children: [] };
  const ancestors: { level: number; node: MindmapNode }[] = [];
  for (const item of run) {
    const level = getLevel(item);
    while ((ancestors.at(-1)?.level ?? 0) >= level) ancestors.pop();
    const node = { label: getLabel(item), children: [] };
    (ancestors.at(-1)?.node ?? root).children.push(node);
    ancestors.push({ level, node });
  }
  const [top, second] = root.children;
  return top && !second ? top : root;
}

/** What the item shows, boxes included, without the carets of others. */
function getLabel(item: HTMLElement): string {
  return Array.from(getLi(item).childNodes, (node) => (isVirtualNode(node) ? "" : node.textContent)).join("");
}
