import { assert, type BlockAlign } from "../../../commons/index.ts";
import * as fields from "../blocks/blockFields.ts";
import { getBlockMarker } from "../blocks/blockMarker.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import type { BlockData } from "../text/BlockData.ts";
import type { Editor } from "./Editor.ts";
import { requireWritable } from "./permissions.ts";

const MAX_PADDING = 12;
const DEFAULT_BLINK_MS = 2000;

/** For fields that the page shows already. */
function store(editor: Editor, block: HTMLElement, data: Partial<BlockData>): void {
  editor.updateBlockData(block, data, { partial: true });
  editor.updateCommandStatus();
}

export function setBlockPadding(editor: Editor, block: HTMLElement, padding: number): void {
  if (!(padding >= 0 && padding <= MAX_PADDING)) return;
  fields.setBlockPadding(block, padding);
  store(editor, block, { padding: padding || undefined });
}

export function indentBlock(editor: Editor, block: HTMLElement): void {
  requireWritable(editor, block);
  setBlockPadding(editor, block, (fields.getBlockPadding(block) ?? 0) + 1);
}

export function outdentBlock(editor: Editor, block: HTMLElement): void {
  requireWritable(editor, block);
  setBlockPadding(editor, block, (fields.getBlockPadding(block) ?? 0) - 1);
}

export function setBlockStyleState(editor: Editor, block: HTMLElement, style: string, on: boolean): void {
  fields.setBlockStyleState(block, style, on);
  store(editor, block, { styles: fields.getBlockStyles(block) });
}

/** An empty value goes back to the type's default. */
export function alignBlock(editor: Editor, block: HTMLElement, align?: BlockAlign | "" | null): void {
  fields.updateBlockAlign(block, align);
  store(editor, block, align ? { align } : {});
}

export function setBlockQuoted(editor: Editor, block: HTMLElement, quoted: boolean): void {
  editor.inUndoGroup(() => {
    fields.setBlockQuoted(block, quoted);
    store(editor, block, { quoted });
  });
}

export function addBlockInlineStyle(editor: Editor, block: HTMLElement, style: string): void {
  editor.inUndoGroup(() => {
    fields.addBlockInlineStyle(block, style);
    store(editor, block, { inlineStyle: fields.getBlockInlineStyle(block) });
  });
}

/** Drawing makes no undo step. */
const MARKER_UPDATE = { fromUndo: true, updateBlock: true, partial: true };

export function setBlockMarkerData(
  editor: Editor,
  block: HTMLElement,
  markerData: string,
  markerWidth: number,
  source: unknown,
): void {
  assert(source !== undefined, "the marker tool gave no source");
  editor.updateBlockData(block, { markerData, markerWidth, markerExpired: false }, MARKER_UPDATE);
}

export function setBlockMarkerExpired(editor: Editor, block: HTMLElement, markerExpired: boolean): void {
  if (getBlockMarker(block).markerData) editor.updateBlockData(block, { markerExpired }, MARKER_UPDATE);
}

export function isBlockMarkerExpired(block: HTMLElement): boolean {
  return getBlockMarker(block).markerExpired ?? true;
}

export function blinkBlock(editor: Editor, block: HTMLElement, durationMs = 0): void {
  block.classList.add(EDITOR_CLASS.FLASH);
  editor.later(() => block.classList.remove(EDITOR_CLASS.FLASH), durationMs > 0 ? durationMs : DEFAULT_BLINK_MS);
}
