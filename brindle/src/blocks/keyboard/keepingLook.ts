import { mapValues, pickBy } from "es-toolkit";
import type { TextAttributes } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { isEmptyTextBlock, readBlockText } from "../blockData.ts";
import { isCodeLineBlock, isTextTypeBlock } from "../blockKinds.ts";
import { isBoxData } from "../box/boxData.ts";
import { findOldLink } from "../link/typedLabel.ts";
import { type BlockSelection, hasBlocks } from "../selection/SelectionDetail.ts";

function getLook(attributes: TextAttributes = {}): TextAttributes {
  return pickBy(attributes, (_value, key) => /^(inline-)?style-|^link$/.test(String(key)));
}

/** In code, text has no look of its own. */
export function takesStyles(block: HTMLElement): boolean {
  return isTextTypeBlock(block) && !isCodeLineBlock(block);
}

/** Clears a selection for text that is typed in its place, and that then looks like the first letter that goes. */
export function keepingLook(editor: Editor, detail: BlockSelection, clear: () => void): void {
  const { startBlock, startOffset, endBlock, endOffset } = detail;
  const text = takesStyles(startBlock) ? readBlockText(startBlock) : null;
  const first = text?.getOpAt(startOffset).at(-1);
  const end = endOffset < 0 ? text?.getLength() : endOffset;
  editor.oldLink = text && end && startBlock === endBlock ? findOldLink(text, startOffset, end) : null;
  clear();
  const caret = editor.getSelectionDetail();
  if (!first || isBoxData(first) || !hasBlocks(caret) || !takesStyles(caret.startBlock)) return;
  const look = getLook(first.attributes);
  if (!editor.oldLink) delete look.link;
  // An empty line may become a list or a heading, which code never does.
  if (isEmptyTextBlock(caret.startBlock)) delete look["style-code"];
  // What the browser would go on with.
  const before = getLook(readBlockText(caret.startBlock).getOpAt(caret.startOffset)[0]?.attributes);
  editor.clearWaitingCommand();
  editor.addWaitingCommand({ ...mapValues(before, () => false), ...look });
}
