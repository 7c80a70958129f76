import { genId } from "../../../../commons/index.ts";
import { getEditor } from "../../editor/registry.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import type { BlockData } from "../../text/BlockData.ts";
import { readBlockText, saveData } from "../blockData.ts";
import { getBlockPadding } from "../blockFields.ts";
import { createSplittedBlockData } from "../blockHooks.ts";
import { getBlockIndex, getParentContainer } from "../container/navigation.ts";
import { unfoldHeading, writeBlockText } from "../selection/blockTextEdits.ts";

/**
 * Moves the text after the offset into a new block below, which is returned. With `keepFormat` that block has the
 * fields of the first; a block split off at the very end is always a fresh one. Opens no undo group.
 */
export function splitTextBlock(
  block: HTMLElement,
  offset: number,
  options: { keepFormat?: boolean } = {},
): HTMLElement {
  const editor = getEditor(block);
  unfoldHeading(block);
  const [head, text] = readBlockText(block).split(offset);
  const id = genId();
  const padding = getBlockPadding(block);
  let data: BlockData = {
    type: BLOCK_TYPE.TEXT,
    ...(padding && { padding }),
    ...createSplittedBlockData(block),
    id,
    text,
  };
  if (text.getLength() > 0) {
    writeBlockText(block, head);
    data = options.keepFormat ? { ...saveData(block), id, text } : { id, type: data.type, text };
    delete data.lock;
    if (editor.isTitleBlock(block)) delete data.heading;
  }
  const placement = { fromUndo: false, focusToBlock: false, localAction: true };
  return editor.insertBlock(getParentContainer(block), getBlockIndex(block) + 1, data.type, data, placement);
}
