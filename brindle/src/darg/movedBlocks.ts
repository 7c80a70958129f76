// Which blocks a drag takes along, and what they become at their new place.
import { genId } from "../../../commons/index.ts";
import { saveData } from "../blocks/blockData.ts";
import { deleteNotAllowed, isComplexBlock, isEmbedBlock, isList, isTableBlock } from "../blocks/blockKinds.ts";
import {
  getAllBlocksInComplexBlock,
  getBlockIndex,
  getNextBlock,
  getParentContainer,
  getTopBlock,
  isMainContainer,
} from "../blocks/container/navigation.ts";
import { getBlockEmbedType } from "../blocks/Embed.ts";
import { collapseHeadingBlock, isCollapsed, withFoldedSection } from "../blocks/HeadingBlock.ts";
import { getGroupId, getLevel, getStart, isSameTypeList } from "../blocks/list/listElement.ts";
import { LEVEL_MAX } from "../blocks/list/ListTree.ts";
import { fixBrotherListStart, keepingListsNumbered, listTree } from "../blocks/list/pageLists.ts";
import type { Editor } from "../editor/Editor.ts";
import { BLOCK_TYPE, EMBED_TYPE } from "../interface/enums.ts";
import type { BlockData } from "../text/BlockData.ts";

/** Of the note's width, for a web page that is dropped into a table or beside one. */
const WEB_PAGE_WIDTH_SHARE = 0.6;

function takesChildren({ options }: Editor): boolean {
  return Boolean(options.strictList && !options.disableDragListChildren);
}

/** The block and, in a strict list, its descendants. */
export function getVisibleDragSet(editor: Editor, block: HTMLElement): HTMLElement[] {
  const hasChildren = isList(block) && !isCollapsed(block) && takesChildren(editor);
  return hasChildren ? [block, ...listTree.getAllChildrenFlat(block)] : [block];
}

/** With the blocks that a folded heading hides. */
export function getDragSet(editor: Editor, block: HTMLElement): HTMLElement[] {
  return isCollapsed(block) ? withFoldedSection(block) : getVisibleDragSet(editor, block);
}

/** Such a block never goes into a cell. It may be a placeholder. */
export function hasContainers(block: HTMLElement): boolean {
  return isComplexBlock(block) || (isEmbedBlock(block) && saveData(block).children !== undefined);
}

/** How a list item fits in after the reference. `childGroupId` is the group that its children then continue. */
function placeListItem(editor: Editor, item: HTMLElement, reference: HTMLElement) {
  const strict = editor.options.strictList === true;
  const level = getLevel(item);
  const fits = (other: HTMLElement) => isSameTypeList(item, other) && getLevel(other) === level;
  const joining = (other: HTMLElement | null | undefined) => (other ? getGroupId(other) : genId());
  if (!isList(reference)) {
    const next = getNextBlock(reference);
    return { level: strict ? 1 : level, start: 1, groupId: joining(next && fits(next) ? next : null) };
  }
  const referenceLevel = getLevel(reference);
  const child = listTree.getFirstChild(reference);
  if (referenceLevel < level) {
    const childLevel = strict ? referenceLevel + 1 : level;
    return { level: childLevel, start: 1, groupId: joining(child && getLevel(child) === childLevel ? child : null) };
  }
  const joins = strict || fits(reference);
  return {
    level: strict ? referenceLevel : level,
    start: joins ? getStart(reference) + 1 : 1,
    groupId: joining(joins ? reference : null),
    childGroupId: strict && child ? getGroupId(child) : undefined,
  };
}

/** The data of the drag set under new ids. A complex block keeps its containers, and what others write there meanwhile. */
function cloneBlocksData(editor: Editor, blocks: HTMLElement[], reference: HTMLElement): BlockData[] {
  const records = blocks.map((block): BlockData => ({ ...saveData(block), id: genId() }));
  const [dragged] = blocks;
  const [own, ...children] = records;
  const items = children.filter(({ type }) => type === BLOCK_TYPE.LIST);
  const groups = new Map<unknown, string>();
  if (dragged && own && isList(dragged)) {
    const { childGroupId, ...place } = placeListItem(editor, dragged, reference);
    Object.assign(own, place);
    const shift = place.level - getLevel(dragged);
    for (const item of items) item.level = Math.max(1, Math.min(Number(item.level ?? 1) + shift, LEVEL_MAX));
    if (childGroupId && items[0]) groups.set(items[0].groupId, childGroupId);
  }
  for (const item of items) {
    const groupId = groups.get(item.groupId) ?? genId();
    groups.set(item.groupId, groupId);
    item.groupId = groupId;
  }

  const top = getTopBlock(reference);
  if (dragged && own && top && isTableBlock(top) && isEmbedBlock(dragged)) {
    const embedData = own.embedData as { width?: number };
    if (getBlockEmbedType(dragged) === EMBED_TYPE.WEBPAGE && !embedData.width) {
      own.embedData = { ...embedData, width: Math.floor(WEB_PAGE_WIDTH_SHARE * editor.rootContainer().offsetWidth) };
    }
  }
  return records;
}

/** Asked first: a block that is inserted and then cannot be deleted would be there twice. */
function isRemovable(editor: Editor, block: HTMLElement): boolean {
  const all = isComplexBlock(block) ? [block, ...getAllBlocksInComplexBlock(block)] : [block];
  return !deleteNotAllowed(block) && !editor.isTitleBlock(block) && all.every(editor.isBlockWritable);
}

/** Moves the block's drag set behind the reference in one undo step. Answers the new block, or null when nothing moved. */
export function moveBlocksAfter(editor: Editor, block: HTMLElement, reference: HTMLElement): HTMLElement | null {
  const blocks = getDragSet(editor, block);
  const container = getParentContainer(reference);
  const index = getBlockIndex(withFoldedSection(reference).at(-1) ?? reference) + 1;
  const from = getBlockIndex(block);
  const staysPut = container === getParentContainer(block) && index >= from && index <= from + blocks.length;
  if (staysPut || !editor.canInsertBlockAt(container, index)) return null;
  if (!blocks.every((moved) => isRemovable(editor, moved))) return null;
  if (!isMainContainer(container) && (blocks.some(hasContainers) || !editor.isBlockWritable(reference))) return null;

  const records = cloneBlocksData(editor, blocks, reference);
  const folds = blocks.map(isCollapsed);
  editor.bringCaretTo(block);
  return editor.inUndoGroup(() => {
    const moved = keepingListsNumbered(() => {
      const inserted = editor.batchInsertBlocks(container, index, records);
      // Unfolded and one by one: the section now holds the copy, if that went in right below it.
      if (isCollapsed(block)) {
        for (const heading of blocks.filter(isCollapsed)) editor.expandHeadingBlock(heading);
        for (const old of blocks.toReversed()) editor.deleteBlock(old, { localAction: true });
      } else {
        editor.deleteBlock(block, { localAction: true, withChildren: takesChildren(editor) });
      }
      for (const item of inserted.filter(isList)) fixBrotherListStart(editor, item);
      return inserted;
    });
    for (const heading of moved.filter((_, at) => folds[at]).toReversed()) collapseHeadingBlock(heading);
    const [first = null] = moved;
    if (first) editor.selectBlock(first, 0);
    return first;
  });
}
