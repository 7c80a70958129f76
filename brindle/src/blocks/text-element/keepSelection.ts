import { getEditor } from "../../editor/registry.ts";
import type { RichTextOperations } from "../../text/RichTextOperations.ts";
import { isBoxInput } from "../box/boxElement.ts";
import { getParentBlock } from "../container/navigation.ts";
import { getTextElementLength } from "./textLength.ts";
import { getPagePoint, getTextCaretPos, type PagePoint } from "./TextRange.ts";

/** Set during `rewritingManyTexts`: the blocks that hold an end of the selection. */
let selectedBlocks: (HTMLElement | null)[] | null = null;

/**
 * For work that changes many texts and leaves the selection alone. While that is not in a note, each look at it lays
 * the page out, so it is looked at only once.
 */
export function rewritingManyTexts(work: () => void): void {
  selectedBlocks = readEnds(document.getSelection()).map(([node]) => getParentBlock(node));
  try {
    work();
  } finally {
    selectedBlocks = null;
  }
}

/** Runs a redraw, and moves the ends of the page's selection that lie in the text element through the change. */
export function keepSelection(
  textElement: HTMLElement,
  change: RichTextOperations,
  redraw: () => void,
  holdsCaret = false,
): void {
  if (selectedBlocks?.every((block) => !block?.contains(textElement))) return redraw();
  const selection = document.getSelection();
  const offsetOf = ([node, offset]: PagePoint) =>
    textElement.contains(node) && !isBoxInput(node, offset) ? getTextCaretPos(textElement, node, offset) : null;
  const before = readEnds(selection);
  const offsets = before.map(offsetOf);
  if (offsets.every((offset) => offset === null)) return redraw();

  getEditor(textElement).keepingOwnSelections(() => {
    redraw();
    const length = getTextElementLength(textElement);
    const [anchor, focus] = before.map((point, index) => {
      const offset = offsets[index] ?? null;
      if (offset === null) return point;
      // Text that arrives right at the end of a selection stays outside it.
      const isEnd = offset > (offsets[1 - index] ?? offset);
      return getPagePoint(textElement, Math.min(change.transformOffset(offset, isEnd || holdsCaret), length));
    });
    if (!anchor || !focus) return;
    const wanted = [...anchor, ...focus];
    // Setting an equal selection would still move a caret from the end of a wrapped line to the next one.
    const now = readEnds(selection).flat();
    const differsFrom = (ends: unknown[]) => wanted.some((part, index) => part !== ends[index]);
    if (differsFrom(now)) selection?.setBaseAndExtent(...anchor, ...focus);
    else if (differsFrom(before.flat())) queueMicrotask(reportMove);
  });
}

/** The browser moves a selection out of text that goes, as when a line is emptied, and tells nobody. */
function reportMove(): void {
  document.dispatchEvent(new Event("selectionchange"));
}

function readEnds(selection: Selection | null): PagePoint[] {
  if (!selection?.anchorNode || !selection.focusNode) return [];
  return [
    [selection.anchorNode, selection.anchorOffset],
    [selection.focusNode, selection.focusOffset],
  ];
}
