// The page form of a list item: its content is an "ol" with one "li", which holds the text. Nothing here stores.
import { assert, getListNumber } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { hasClass } from "../../utils/dom.ts";
import { getBlockContent } from "../blockElement.ts";
import { isList, isTextTypeBlock } from "../blockKinds.ts";
import { getAllBlocks, getBlocksInGroup, setBlockGroup } from "../container/navigation.ts";
import type { ListChanges } from "./ListRules.ts";
import { LEVEL_MAX, type ListItem } from "./ListTree.ts";

export type CheckStatus = "checked" | "unchecked";
export type ListKind = "ordered" | "unordered" | "checkbox";

export const LIST_KINDS = { toOrderedList: "ordered", toUnorderedList: "unordered", toCheckbox: "checkbox" } as const;
const TEXT_ONLY_CLASS = "editor-list-text-only";

export function isListConversion(command: string): command is keyof typeof LIST_KINDS {
  return Object.hasOwn(LIST_KINDS, command);
}

export function getOL(block: HTMLElement): HTMLOListElement {
  const content = getBlockContent(block);
  assert(content instanceof HTMLOListElement, "not a list item");
  return content;
}

export function getLi(block: HTMLElement): HTMLElement {
  const item = getOL(block).firstElementChild;
  assert(item instanceof HTMLLIElement, "the list item has no text element");
  return item;
}

export function getStart(block: HTMLElement): number {
  return getOL(block).start;
}

export function getLevel(block: HTMLElement): number {
  return Number(getOL(block).getAttribute("level") ?? 1);
}

export function getGroupId(block: HTMLElement): string {
  const groupId = getOL(block).getAttribute("groupId");
  assert(groupId, "the list item has no group");
  return groupId;
}

export function isOrdered(block: HTMLElement): boolean {
  return hasClass(getBlockContent(block), EDITOR_CLASS.ORDERED);
}

export function isCheckbox(block: HTMLElement): boolean {
  return hasClass(getBlockContent(block), EDITOR_CLASS.CHECKBOX);
}

export function getCheckStatus(block: HTMLElement): CheckStatus | undefined {
  if (!isCheckbox(block)) return undefined;
  return hasClass(getBlockContent(block), EDITOR_CLASS.CHECKED) ? "checked" : "unchecked";
}

export function isTextOnly(block: HTMLElement): boolean {
  return hasClass(getBlockContent(block), TEXT_ONLY_CLASS);
}

export function getListItem(block: HTMLElement): ListItem {
  const content = getOL(block);
  return {
    level: Number(content.getAttribute("level")),
    ordered: content.classList.contains(EDITOR_CLASS.ORDERED),
    start: content.start,
    groupId: content.getAttribute("groupId") ?? "",
    textOnly: content.classList.contains(TEXT_ONLY_CLASS),
  };
}

export function isSameTypeList(a: HTMLElement, b: HTMLElement): boolean {
  return isList(a) && isList(b) && isCheckbox(a) === isCheckbox(b) && isOrdered(a) === isOrdered(b);
}

/** Whether the block is an item that shows the marker of that kind. */
export function isListOfKind(block: HTMLElement, kind: ListKind): boolean {
  return isList(block) && !isTextOnly(block) && getKind(block) === kind;
}

function getKind(block: HTMLElement): ListKind {
  if (isCheckbox(block)) return "checkbox";
  return isOrdered(block) ? "ordered" : "unordered";
}

/** Whether the blocks hold a list item and no text block of another kind. A paragraph counts as "unordered". */
export function isAllTypeList(blocks: readonly HTMLElement[], kind: ListKind, { allowTextOnly = false } = {}): boolean {
  const fits = (block: HTMLElement) => getKind(block) === kind && (allowTextOnly || !isTextOnly(block));
  return blocks.some(isList) && blocks.filter(isTextTypeBlock).every(fits);
}

export function getListsByLevel(container: HTMLElement, level: number, from: number, to: number): HTMLElement[] {
  return getAllBlocks(container)
    .slice(from, to + 1)
    .filter((block) => isList(block) && getLevel(block) === level);
}

export function getFirstListByGroup(container: HTMLElement, groupId: string): HTMLElement | undefined {
  return getBlocksInGroup(container, groupId)[0];
}

/** The number as it shows before the ".". */
export function getListDataStart(editor: Editor, level: number, start: number): string {
  return editor.callbacks.onGetListNumber?.(editor, level, start) ?? getListNumber(level, start);
}

/** Shows the given fields and leaves the others. The block need not be in the page yet. */
export function showListFields(
  editor: Editor,
  block: HTMLElement,
  { level, start, ordered, groupId }: ListChanges,
): void {
  const content = getOL(block);
  if (level !== undefined) {
    assert(Number.isInteger(level) && level >= 1 && level <= LEVEL_MAX, `invalid list level: ${level}`);
    content.classList.remove(`level${getLevel(block)}`);
    content.classList.add(`level${level}`);
    content.setAttribute("level", String(level));
  }
  if (start !== undefined) {
    assert(typeof start === "number", "invalid list start");
    content.start = start;
  }
  if (ordered !== undefined) {
    content.classList.toggle(EDITOR_CLASS.ORDERED, ordered);
    content.classList.toggle(EDITOR_CLASS.UNORDERED, !ordered);
  }
  if (groupId) {
    content.setAttribute("groupId", groupId);
    setBlockGroup(block, getGroupId(block));
  }
  getLi(block).dataset.start = getListDataStart(editor, getLevel(block), content.start);
  getLi(block).ariaLevel = String(getLevel(block));
  editor.tellListPlacesSoon();
}

export function setTextOnly(block: HTMLElement, textOnly: boolean): void {
  getOL(block).classList.toggle(TEXT_ONLY_CLASS, textOnly);
  block.classList.toggle("list-text-only", textOnly);
}
