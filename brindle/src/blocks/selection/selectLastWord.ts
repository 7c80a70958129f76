import { splitWords } from "../../text/splitWords.ts";
import { getTextElement, isTextTypeBlock } from "../blockKinds.ts";
import { convertToTextWithFillChar } from "../text-element/textLength.ts";
import { getLineEndOffset, getUnitRect, isLineBreakAt } from "./lineGeometry.ts";
import { selectBlocksWithDirect } from "./selectBlocks.ts";
import { hasBlocks, type SelectionDetail } from "./SelectionDetail.ts";

/**
 * The browser takes a press for the nearest gap between two letters, and so a double click on the right half of a line's
 * last letter, or just behind it, for one on the blank or break that ends the line. This selects the word, as a text
 * field does.
 */
export function selectLastWord(detail: SelectionDetail, { clientX, clientY }: MouseEvent): void {
  if (!hasBlocks(detail) || !isTextTypeBlock(detail.startBlock)) return;
  const { startBlock: block, startOffset: end } = detail;
  const text = convertToTextWithFillChar(getTextElement(block));
  const isLineEnd = isLineBreakAt(block, end) || text.slice(end, getLineEndOffset(block, end - 1)).trim() === "";
  const letter = isLineEnd ? getUnitRect(block, end - 1) : undefined;
  // Further away, people mean the place behind the line.
  if (!letter || clientX < letter.left || clientX > letter.right + letter.height) return;
  if (clientY < letter.top - letter.height / 2 || clientY > letter.bottom + letter.height / 2) return;
  const word = splitWords(text.slice(0, end)).at(-1);
  // Backwards, so that Shift and a click before the word take it in.
  if (word?.isWordLike) selectBlocksWithDirect(block, word.index, block, end, -1);
}
