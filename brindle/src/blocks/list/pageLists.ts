// The list rules, applied to the blocks in the page.
import { assert } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { getBlockHeadingSafe, isHeadingBlock } from "../blockFields.ts";
import { isList } from "../blockKinds.ts";
import { getBlocksInGroup, getNextBlock, getParentContainer, getPreviousBlock } from "../container/navigation.ts";
import { getGroupId, getLevel, getListItem, getStart, showListFields } from "./listElement.ts";
import { type ListChanges, ListRules, type RenumberOptions } from "./ListRules.ts";
import type { ListTreeNode } from "./ListTree.ts";

interface TouchedGroup {
  container: HTMLElement;
  groupId: string;
  level: number;
  /** The number to begin with; the first demand holds. Without one, the number of the item that is first by then. */
  start?: number;
  fromUndo?: boolean;
}

/** The groups waiting to be renumbered; null outside `keepingListsNumbered`. */
let touchedGroups: Map<string, TouchedGroup> | null = null;

function touchGroup(groups: Map<string, TouchedGroup>, block: HTMLElement): TouchedGroup {
  const [container, groupId, level] = [getParentContainer(block), getGroupId(block), getLevel(block)];
  const key = `${container.id} ${groupId} ${level}`;
  const group = groups.get(key) ?? { container, groupId, level };
  groups.set(key, group);
  return group;
}

/** Puts renumbering off while a larger edit runs. */
class PageListRules extends ListRules<HTMLElement> {
  override renumber(block: HTMLElement, options: RenumberOptions = {}): void {
    if (!touchedGroups) return super.renumber(block, options);
    const group = touchGroup(touchedGroups, block);
    group.fromUndo = options.fromUndo;
    if (options.resetStart) group.start ??= options.start ?? 1;
  }
}

/** Relations and operations of list items. */
export const listTree: ListRules<HTMLElement> = new PageListRules({
  getPrevious: getPreviousBlock,
  getNext: getNextBlock,
  isList,
  getItem: getListItem,
  getHeading: getBlockHeadingSafe,
  getGroup: (block) => getBlocksInGroup(getParentContainer(block), getGroupId(block)),
  isStrict: (block) => getEditor(block).options.strictList === true,
  change(block, changes, fromUndo) {
    const editor = getEditor(block);
    showListFields(editor, block, changes);
    if (isHeadingBlock(block)) editor.scheduleTocUpdate();
    editor.updateBlockData(block, { id: block.id, ...changes }, { fromUndo, updateBlock: false, partial: true });
  },
});

/** Renumbers the block's group. */
export function fixBrotherListStart(_editor: Editor, block: HTMLElement, options?: RenumberOptions): void {
  listTree.renumber(block, options);
}

/** Changes and stores one item, and renumbers the groups concerned unless `noFixStart` is set. */
export function modifyList(
  block: HTMLElement,
  changes: ListChanges,
  options?: { noFixStart?: boolean; resetStart?: boolean },
): void {
  listTree.modify(block, changes, options);
}

/** Files the children of a deleted item under what now stands before them. */
export function fixListParent(_editor: Editor, orphans: readonly ListTreeNode<HTMLElement>[]): void {
  listTree.adoptOrphans(orphans);
}

/**
 * Runs edits of list items, then renumbers each group they touched, once. Wrap an edit of many blocks in it: renumbering
 * after every single item would take time in the square of the list's length.
 */
export function keepingListsNumbered<Result>(work: () => Result): Result {
  if (touchedGroups) return work();
  const groups = (touchedGroups = new Map<string, TouchedGroup>());
  try {
    return work();
  } finally {
    touchedGroups = null;
    for (const { container, groupId, level, start, fromUndo } of groups.values()) {
      const item = getBlocksInGroup(container, groupId).find((block) => getLevel(block) === level);
      if (item?.isConnected) listTree.renumber(item, { resetStart: start !== undefined, start, fromUndo });
    }
  }
}

/** Call inside `keepingListsNumbered` before a block goes, so that its list begins with the same number afterwards. */
export function noteListChange(block: HTMLElement): void {
  assert(touchedGroups, "no list edit is running");
  if (!isList(block)) return;
  const group = touchGroup(touchedGroups, block);
  group.start ??= getStart(listTree.getAllNonTextOnlyBrothers(block, { withSelf: true })[0] ?? block);
}
