import type { EmbedData } from "../../../commons/index.ts";
import { createEmbedBlockData } from "../blocks/blockData.ts";
import { getNextBlock, getParentContainer } from "../blocks/container/navigation.ts";
import type { InsertBlockOptions, UpdateBlockDataOptions } from "../interface/editOptions.ts";
import { BLOCK_TYPE, EMBED_TYPE } from "../interface/enums.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";

/** `index` is as for `insertBlock`. Without a container, or with a negative index, the caret's container is meant. */
export function insertEmbed(
  editor: Editor,
  container: HTMLElement | null,
  index: number,
  embedType: string,
  embedData: EmbedData,
  options?: InsertBlockOptions,
): HTMLElement {
  requireWritable(editor);
  const { startBlock, collapsed } = editor.getSelectionDetail();
  const target = (!container || index < 0) && collapsed && startBlock ? getParentContainer(startBlock) : container;
  const data = createEmbedBlockData(editor, embedType, embedData);
  const fixed = { fromUndo: false, focusToBlock: true, localAction: true };
  return editor.insertBlock(target, index, BLOCK_TYPE.EMBED, data, { ...options, ...fixed });
}

export function insertHorizontalLine(
  editor: Editor,
  container: HTMLElement | null,
  index: number,
  options?: InsertBlockOptions,
): HTMLElement {
  const line = insertEmbed(editor, container, index, EMBED_TYPE.HR, {}, options);
  const next = getNextBlock(line);
  if (next) editor.selectBlock(next, 0);
  return line;
}

/** Replaces the embed's own data. What all blocks have, such as alignment, lock and comments, stays. */
export function updateEmbedData(
  editor: Editor,
  block: HTMLElement,
  embedData: EmbedData,
  options?: UpdateBlockDataOptions,
): void {
  requireWritable(editor, block);
  const data = { ...editor.getBlockData(block), embedData };
  editor.updateBlockData(block, data, { fromUndo: false, updateBlock: true, partial: false, ...options });
}
