// The classes by which the items of a shown map are known.
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";

const FIRST_CLASS = "editor-in-mindmap-first";
const ROOT_CLASS_PREFIX = "editor-mindmap-root-";

export function isViewingAsMindmap(block: HTMLElement): boolean {
  return block.className.includes(ROOT_CLASS_PREFIX);
}

/** The map takes the place of its first item; the others are hidden. */
export function markMindmapItem(item: HTMLElement, first: HTMLElement, shown: boolean): void {
  item.classList.toggle(ROOT_CLASS_PREFIX + encodeURIComponent(first.id), shown);
  item.classList.toggle(item === first ? FIRST_CLASS : EDITOR_CLASS.HIDDEN, shown);
}
