import { mapValues, pickBy } from "es-toolkit";
import type { TextAttributes, TextOp } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { readBlockText } from "../blockData.ts";
import { isCodeLineBlock, isTextTypeBlock } from "../blockKinds.ts";
import { isBoxData } from "../box/boxData.ts";
import { isLinkLike } from "../link/linkAddress.ts";
import { type BlockSelection, hasBlocks } from "../selection/SelectionDetail.ts";

function getLook(attributes: TextAttributes = {}): TextAttributes {
  return pickBy(attributes, (_value, key) => /^(inline-)?style-|^link$/.test(String(key)));
}

/** In code, text has no look of its own. */
export function takesStyles(block: HTMLElement): boolean {
  return isTextTypeBlock(block) && !isCodeLineBlock(block);
}

/** Other words for a link lead where it did, but not what replaces an address or reaches beyond the link. */
function changesLabel({ startBlock, startOffset, endBlock, endOffset }: BlockSelection, first: TextOp): boolean {
  if (startBlock !== endBlock) return false;
  const text = readBlockText(startBlock);
  const selected = text.sub(startOffset, (endOffset < 0 ? text.getLength() : endOffset) - startOffset).ops;
  const isAddress = selected[0]?.insert === first.insert && isLinkLike(first.insert);
  return !isAddress && selected.every(({ attributes }) => attributes?.link === first.attributes?.link);
}

/** Clears a selection for text that is typed in its place, and that then looks like the first letter that goes. */
export function keepingLook(editor: Editor, detail: BlockSelection, clear: () => void): void {
  const { startBlock, startOffset } = detail;
  const first = takesStyles(startBlock) ? readBlockText(startBlock).getOpAt(startOffset).at(-1) : undefined;
  const look = getLook(first?.attributes);
  if (first && !changesLabel(detail, first)) delete look.link;
  clear();
  const caret = editor.getSelectionDetail();
  if (!first || isBoxData(first) || !hasBlocks(caret) || !takesStyles(caret.startBlock)) return;
  // What the browser would go on with.
  const before = getLook(readBlockText(caret.startBlock).getOpAt(caret.startOffset)[0]?.attributes);
  editor.clearWaitingCommand();
  editor.addWaitingCommand({ ...mapValues(before, () => false), ...look });
}
