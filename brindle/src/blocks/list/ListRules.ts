import { genId } from "../../../../commons/index.ts";
import { flattenTree, LEVEL_MAX, type ListItem, type ListOutline, ListTree, type ListTreeNode } from "./ListTree.ts";

export type ListChanges = Partial<Omit<ListItem, "textOnly">> & { viewAsMindmap?: boolean };

export interface RenumberOptions {
  fromUndo?: boolean;
  /** Count from `start`, or from 1, instead of from the first item's number. */
  resetStart?: boolean;
  start?: number;
}

interface EditableListOutline<Block> extends ListOutline<Block> {
  /** Shows and stores the changes. */
  change(block: Block, changes: ListChanges, fromUndo?: boolean): void;
  /** In a strict list an item's children follow it to another level, and no level is skipped. */
  isStrict(block: Block): boolean;
}

/** How list items are numbered, indented and regrouped. The caller makes one undo step of each operation. */
export class ListRules<Block> extends ListTree<Block> {
  constructor(protected override readonly outline: EditableListOutline<Block>) {
    super(outline);
  }

  /** Gives the numbered items of the block's group consecutive numbers. */
  renumber(block: Block, { fromUndo, resetStart, start = 1 }: RenumberOptions = {}): void {
    let first = resetStart ? start : undefined;
    this.getAllNonTextOnlyBrothers(block, { withSelf: true }).forEach((item, index) => {
      const current = this.outline.getItem(item).start;
      first ??= current;
      if (current !== first + index) this.outline.change(item, { start: first + index }, fromUndo);
    });
  }

  /** Changes one item, then renumbers the group that it left and the one that it is in. */
  modify(block: Block, changes: ListChanges, { noFixStart = false, resetStart = false } = {}): void {
    const formerBrother = !noFixStart && (this.getPreviousBrother(block) ?? this.getNextBrother(block));
    this.outline.change(block, changes);
    if (formerBrother) this.renumber(formerBrother, { resetStart });
    if (!noFixStart) this.renumber(block, { resetStart });
  }

  canIndent(block: Block): boolean {
    if (this.outline.getItem(block).level >= LEVEL_MAX) return false;
    if (!this.outline.isStrict(block)) return true;
    const fits = (child: Block) => this.outline.getItem(child).level < LEVEL_MAX;
    return this.getPreviousBrother(block) !== undefined && this.getAllChildrenFlat(block).every(fits);
  }

  canOutdent(block: Block): boolean {
    return this.outline.getItem(block).level > 1;
  }

  indent(block: Block): void {
    const { outline } = this;
    const { level, ordered } = outline.getItem(block);
    const previousBrother = this.getPreviousBrother(block);
    if (outline.isStrict(block) && previousBrother) return this.indentUnder(block, previousBrother);
    const joinable = (other: Block | null) => {
      const item = other && outline.isList(other) ? outline.getItem(other) : undefined;
      return other && item?.level === level + 1 && item.ordered === ordered ? other : undefined;
    };
    const place = this.placeBeside(joinable(outline.getPrevious(block)), joinable(outline.getNext(block)));
    this.modify(block, { ...place, level: level + 1 }, { resetStart: !previousBrother });
  }

  outdent(block: Block): void {
    if (this.outline.isStrict(block)) return this.outdentWithBrothers(block);
    const { level, ordered, start, textOnly } = this.outline.getItem(block);
    const wanted = [block, level - 1, ordered, this.outline.getHeading(block)] as const;
    const isFirst = !textOnly && !this.getPreviousNonTextOnlyBrother(block);
    const second = isFirst && this.getNextNonTextOnlyBrother(block);
    const previous = this.findPreviousBrother(...wanted);
    const place = this.placeBeside(previous, previous ? undefined : this.findNextBrother(...wanted));
    this.modify(block, { ...place, level: level - 1 });
    // The items left behind would otherwise begin with their second number.
    if (second) this.renumber(second, { resetStart: true, start });
  }

  /** Whether there is an earlier numbered group of the item's level that it does not already continue. */
  canContinue(block: Block): boolean {
    const { level, start } = this.outline.getItem(block);
    const found = this.findItem(
      block,
      "back",
      (item) => item.ordered && !item.textOnly && (item.level <= level || item.start + 1 === start),
    );
    const item = found && this.outline.getItem(found);
    return !!item && item.level === level && item.start + 1 !== start;
  }

  /** Joins the item and its later brothers to the numbered group before them. */
  continueNumbering(block: Block): void {
    const { level } = this.outline.getItem(block);
    const target = this.findItem(block, "back", (item) => item.ordered && !item.textOnly && item.level <= level);
    const item = target && this.outline.getItem(target);
    if (item && item.level === level) this.moveTail(block, item.groupId, item.start + 1);
  }

  /** Makes a new group, counting from `start`, of the item and its later brothers. */
  restartNumbering(block: Block, start = 1): void {
    this.moveTail(block, genId(), start);
  }

  /** Files the children of a deleted item under what now stands before them. */
  adoptOrphans(orphans: readonly ListTreeNode<Block>[]): void {
    const first = orphans[0]?.block;
    const home = first && this.findHome(first);
    if (!first || !home) return;
    const shift = this.outline.isStrict(first) ? this.outline.getItem(first).level - home.level : 0;
    for (const { block, children } of orphans) {
      const { level } = this.outline.getItem(block);
      // A group holds one level only, so an orphan that stays deeper than its new home keeps its own.
      this.outline.change(block, {
        level: level - shift,
        ...(level - shift === home.level && { groupId: home.groupId }),
      });
      if (shift > 0)
        for (const child of flattenTree(children))
          this.outline.change(child, { level: this.outline.getItem(child).level - shift });
    }
    this.renumber(first);
  }

  /** Nothing when the orphan already stands right after a fitting parent. */
  private findHome(orphan: Block): { level: number; groupId: string } | undefined {
    const { outline } = this;
    const { level } = outline.getItem(orphan);
    const before = outline.getPrevious(orphan);
    if (before && outline.isList(before)) {
      const item = outline.getItem(before);
      if (item.level === level - 1) return undefined;
      if (item.level === level) return item;
      const parents = this.getAllParentsListBlock(before);
      for (let target = level; target >= 2; target--) {
        const parent = parents.find((other) => [target, target - 1].includes(outline.getItem(other).level));
        if (!parent) continue;
        const brother = outline.getItem(parent).level === target ? parent : this.getFirstChild(parent);
        return { level: target, groupId: brother ? outline.getItem(brother).groupId : genId() };
      }
    }
    return { level: 1, groupId: genId() };
  }

  /** The group and number for an item that follows `previous`, else precedes `next`, else stands alone. */
  private placeBeside(previous: Block | undefined, next: Block | undefined): { groupId: string; start: number } {
    const neighbour = previous ?? next;
    if (!neighbour) return { groupId: genId(), start: 1 };
    const { groupId, start } = this.outline.getItem(neighbour);
    return { groupId, start: previous ? start + 1 : Math.max(start - 1, 1) };
  }

  private moveTail(block: Block, groupId: string, start: number): void {
    const items = this.withoutTextOnly([block, ...this.getNextBrothers(block)]);
    items.forEach((item, index) => this.outline.change(item, { groupId, start: start + index }));
  }

  /** Moves whole subtrees by one level; each set of children becomes a group of its own. */
  private shiftSubtrees(nodes: readonly ListTreeNode<Block>[], by: 1 | -1): void {
    const groupId = genId();
    for (const { block, children } of nodes) {
      this.outline.change(block, { groupId, level: this.outline.getItem(block).level + by });
      this.shiftSubtrees(children, by);
    }
  }

  private indentUnder(block: Block, parent: Block): void {
    const children = this.getAllChildren(block);
    const lastChild = this.getLastChild(parent);
    const { ordered } = this.outline.getItem(lastChild ?? parent);
    this.modify(block, {
      ...this.placeBeside(lastChild, undefined),
      ordered,
      level: this.outline.getItem(parent).level + 1,
    });
    this.shiftSubtrees(children, 1);
  }

  private outdentWithBrothers(block: Block): void {
    const { level, ordered: ownOrdered } = this.outline.getItem(block);
    const parent = this.getParentListBlock(block);
    const { groupId, start } = this.placeBeside(parent, undefined);
    const ordered = parent ? this.outline.getItem(parent).ordered : ownOrdered;
    const moving = [block, ...this.getNextBrothers(block)].map((item) => ({
      item,
      children: this.getAllChildren(item),
    }));
    moving.forEach(({ item, children }, index) => {
      this.outline.change(item, { groupId, ordered, start: start + index, level: level - 1 });
      this.shiftSubtrees(children, -1);
    });
    this.renumber(block);
  }
}
