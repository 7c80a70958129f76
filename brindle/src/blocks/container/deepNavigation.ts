// Steps in reading order, which lead into and out of complex blocks.
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { BLOCK_ATTR } from "../../interface/enums.ts";
import { getDomRect, getScrollContainer } from "../../utils/dom.ts";
import { isVisible } from "../blockElement.ts";
import { getParentComplexBlock, isComplexBlock } from "../blockKinds.ts";
import {
  getAllBlocks,
  getAllBlocksInComplexBlock,
  getNextBlock,
  getParentBlock,
  getPreviousBlock,
} from "./navigation.ts";

const PROBE_STEP_PX = 10;

function stepInDeep(block: HTMLElement, forward: boolean): HTMLElement | null {
  const sibling = forward ? getNextBlock(block) : getPreviousBlock(block);
  if (sibling) return (isComplexBlock(sibling) && getAllBlocksInComplexBlock(sibling).at(forward ? 0 : -1)) || sibling;
  const owner = getParentComplexBlock(block);
  if (!owner) return null;
  const inner = getAllBlocksInComplexBlock(owner);
  return inner[inner.indexOf(block) + (forward ? 1 : -1)] ?? stepInDeep(owner, forward);
}

function stepToVisible(block: HTMLElement, forward: boolean): HTMLElement | null {
  let next = stepInDeep(block, forward);
  // A block inside a folded table has no `display: none` of its own.
  while (next && !(isVisible(next) && isVisible(getParentComplexBlock(next) ?? next))) next = stepInDeep(next, forward);
  return next;
}

export function getPreviousBlockInDeep(block: HTMLElement): HTMLElement | null {
  return stepInDeep(block, false);
}

export function getNextBlockInDeep(block: HTMLElement): HTMLElement | null {
  return stepInDeep(block, true);
}

export function getPreviousVisibleBlockInDeep(block: HTMLElement): HTMLElement | null {
  return stepToVisible(block, false);
}

export function getNextVisibleBlockInDeep(block: HTMLElement): HTMLElement | null {
  return stepToVisible(block, true);
}

/** Searches the whole note: not for work done on every key. */
export function getAllTypedBlocks(editor: Editor, type: string): HTMLElement[] {
  const selector = `.${EDITOR_CLASS.BLOCK}[${BLOCK_ATTR.BLOCK_TYPE}="${CSS.escape(type)}"]`;
  return [...editor.rootContainer().querySelectorAll<HTMLElement>(selector)];
}

/** With `deep`, the inner blocks of each complex block stand in its place. */
export function getEditorAllBlocks(editor: Editor, options: { deep?: boolean } = {}): HTMLElement[] {
  const blocks = getAllBlocks(editor.rootContainer());
  return options.deep
    ? blocks.flatMap((block) => (isComplexBlock(block) ? getAllBlocksInComplexBlock(block) : block))
    : blocks;
}

/** The block at the top of the part of the note that is scrolled into view. */
export function getFirstVisibleBlock(editor: Editor): HTMLElement | null {
  const root = editor.rootContainer();
  const scroller = getScrollContainer(editor.rootElement);
  const view = getDomRect(scroller);
  // Comments may take more than half of the view.
  const { left, width } = root.getBoundingClientRect();
  const x = left + width / 2;
  for (let y = view.top + PROBE_STEP_PX; y < view.bottom; y += PROBE_STEP_PX) {
    const blocks = document.elementsFromPoint(x, y).map(getParentBlock);
    const block = blocks.find((candidate) => root.contains(candidate));
    if (block) return block;
    // After a jump in a long note, the browser still skips what is there.
    const stretch = root.shadowRoot?.elementFromPoint(x, y);
    const skipped = stretch instanceof HTMLSlotElement ? stretch.assignedElements() : [];
    const first = skipped.find((candidate) => candidate.getBoundingClientRect().bottom > y);
    if (first) return getParentBlock(first);
  }
  // No point of the window leads into a note behind another tab. To measure all of a long one would take too long.
  const isReached = (element: Element) => element.getBoundingClientRect().bottom > view.top + PROBE_STEP_PX;
  const stretches = [...(root.shadowRoot?.querySelectorAll("slot") ?? [])];
  const stretch = stretches.find(isReached)?.assignedElements().find(isReached);
  return stretch ? getParentBlock(stretch) : (stretches.length === 0 && getAllBlocks(root).find(isReached)) || null;
}
