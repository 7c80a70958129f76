import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { getNextBlock, getPreviousBlock, removeBlockElement } from "../container/navigation.ts";
import { getSelectionDetail } from "./readSelection.ts";
import { selectBlock } from "./selectBlocks.ts";
import { hasBlocks } from "./SelectionDetail.ts";

/** Takes neighbouring blocks off the page because somebody else deleted them: no undo step, no operation. */
export function remoteDeleteBlocks(
  container: HTMLElement,
  blocks: readonly HTMLElement[],
  options: { fixCaret?: boolean } = {},
): void {
  const editor = getEditor(container);
  const isDoomed = (block: HTMLElement | null | undefined) => blocks.some((doomed) => doomed.contains(block ?? null));
  if (editor.isComposing() && isDoomed(getSelectionDetail(editor).startBlock)) editor.endComposition();
  if (options.fixCaret) moveCaretOff(editor, blocks, isDoomed);
  blocks.forEach(removeBlockElement);
}

/** A selection that is elsewhere, in another field for instance, is left there. */
function moveCaretOff(editor: Editor, blocks: readonly HTMLElement[], isDoomed: (block: HTMLElement) => boolean): void {
  const detail = getSelectionDetail(editor);
  const [first, last] = [blocks[0], blocks.at(-1)];
  if (!hasBlocks(detail) || !first || !last) return;
  const [losesStart, losesEnd] = [isDoomed(detail.startBlock), isDoomed(detail.endBlock)];
  if (losesStart && losesEnd) {
    const [previous, next] = [getPreviousBlock(first), getNextBlock(last)];
    if (previous) selectBlock(previous, -1);
    else if (next) selectBlock(next, 0);
  } else if (losesStart) {
    selectBlock(detail.endBlock, 0);
  } else if (losesEnd) {
    selectBlock(detail.startBlock, detail.startOffset);
  }
}
