import { toDrawableAddress } from "../../../base/index.ts";
import { assert, type BoxData, type EmbedData } from "../../../commons/index.ts";
import { isComplexBlock, isEmbedBlock } from "../blocks/blockKinds.ts";
import { isBox } from "../blocks/box/boxElement.ts";
import { getAllBlocks as getBlocksOf, getAllBlocksInComplexBlock } from "../blocks/container/navigation.ts";
import { BOX_TYPE } from "../interface/enums.ts";
import { fromNowString } from "../utils/date.ts";
import type { Editor } from "./Editor.ts";

/** With `deep`, the blocks inside a complex block follow it. */
export function getAllBlocks(editor: Editor, { deep = false }: { deep?: boolean } = {}): HTMLElement[] {
  const blocks = getBlocksOf(editor.rootContainer());
  if (!deep) return blocks;
  return blocks.flatMap((block) => (isComplexBlock(block) ? [block, ...getAllBlocksInComplexBlock(block)] : block));
}

export function getEmbedBlockEmbedData(editor: Editor, block: HTMLElement): EmbedData {
  assert(isEmbedBlock(block), "not an embed block");
  return editor.getBlockData(block).embedData as EmbedData;
}

export function getBoxById(editor: Editor, id: string): HTMLElement | null {
  const element = editor.rootContainer().querySelector<HTMLElement>(`[id="${CSS.escape(id)}"]`);
  return isBox(element) ? element : null;
}

export function getBoxData(editor: Editor, id: string): BoxData {
  const data = editor.boxDataMap.get(id);
  assert(data, `no data for the box ${id}`);
  return data;
}

export function setBoxData(editor: Editor, id: string, data: BoxData): void {
  const known = editor.boxDataMap.get(id);
  assert(!known || (data.id === id && data.type === known.type), "a box changes neither id nor type");
  editor.boxDataMap.set(id, data);
}

export function getWikiBoxDataByLinkId(editor: Editor, linkId: string): BoxData | null {
  for (const data of editor.boxDataMap.values()) {
    // The map also holds boxes that have been deleted.
    if (data.type === BOX_TYPE.WIKI_LINK && data.linkId === linkId && getBoxById(editor, data.id)) return data;
  }
  return null;
}

/** Whether pictures and formulas have all arrived. */
export function isAllLoaded(editor: Editor): boolean {
  return !editor.rootContainer().querySelector(".loading, .box-math-loading");
}

export function getFocusedImage(editor: Editor): HTMLImageElement | null {
  if (!editor.focusedImage?.isConnected) editor.focusedImage = null;
  return editor.focusedImage;
}

export function setImageSelected(editor: Editor, block: HTMLElement, image: HTMLImageElement | null): void {
  if (editor.focusedImage === image) return;
  editor.focusedImage = image;
  editor.callbacks.onSelectImage?.(editor, block, image);
}

export function formatDate(editor: Editor, timeMs: number): string {
  return editor.callbacks.onFormatDate?.(editor, timeMs) ?? fromNowString(timeMs);
}

export function getUserAvatarUrl(editor: Editor, url: string | undefined, userId: string): string {
  // Of a comment it is what its writer's client says.
  return toDrawableAddress(url ?? "") || (editor.callbacks.onBuildUserAvatarUrl?.(editor, userId) ?? "");
}
