import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { getNextBlock, getPreviousBlock, removeBlockElement } from "../container/navigation.ts";
import { getSelectionDetail } from "./readSelection.ts";
import { selectBlock } from "./selectBlocks.ts";
import { hasBlocks } from "./SelectionDetail.ts";

/** Takes blocks, in their order, off the page because somebody else deleted them: no undo step, no operation. */
export function remoteDeleteBlocks(
  container: HTMLElement,
  blocks: readonly HTMLElement[],
  options: { fixCaret?: boolean } = {},
): void {
  const editor = getEditor(container);
  const doomed = new Set<Element>(blocks);
  const findDoomed = (block: HTMLElement | undefined) => {
    let element: HTMLElement | null = block ?? null;
    while (element && !doomed.has(element)) element = element.parentElement;
    return element;
  };
  if (editor.isComposing() && findDoomed(getSelectionDetail(editor).startBlock)) editor.endComposition();
  // Once for all: each move has the browser lay the page out.
  if (options.fixCaret) moveCaretOff(editor, findDoomed);
  for (const block of blocks.toReversed()) removeBlockElement(block);
}

/** A selection that is elsewhere, in another field for instance, is left there. */
function moveCaretOff(editor: Editor, findDoomed: (block: HTMLElement) => HTMLElement | null): void {
  const detail = getSelectionDetail(editor);
  if (!hasBlocks(detail)) return;
  const [start, end] = [findDoomed(detail.startBlock), findDoomed(detail.endBlock)];
  if (start && end) {
    const findLeft = (step: (block: HTMLElement) => HTMLElement | null) => {
      let block = step(start);
      while (block && findDoomed(block)) block = step(block);
      return block;
    };
    const previous = findLeft(getPreviousBlock);
    const next = previous ? null : findLeft(getNextBlock);
    if (previous) selectBlock(previous, -1);
    else if (next) selectBlock(next, 0);
  } else if (start) {
    selectBlock(detail.endBlock, 0);
  } else if (end) {
    selectBlock(detail.startBlock, detail.startOffset);
  }
}
