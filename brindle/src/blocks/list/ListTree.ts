export const LEVEL_MAX = 8;

export interface ListItem {
  level: number;
  ordered: boolean;
  start: number;
  groupId: string;
  /** A further paragraph of the list: it shows no marker and takes no number. */
  textOnly: boolean;
}

/** What the list rules need to know of a sequence of blocks. */
export interface ListOutline<Block> {
  getPrevious(block: Block): Block | null;
  getNext(block: Block): Block | null;
  isList(block: Block): boolean;
  getItem(block: Block): ListItem;
  getHeading(block: Block): number | undefined;
  /** The items of the block's container that have its group id, itself included, in document order. */
  getGroup(block: Block): readonly Block[];
}

export interface ListTreeNode<Block> {
  block: Block;
  children: ListTreeNode<Block>[];
}

export function flattenTree<Block>(nodes: readonly ListTreeNode<Block>[]): Block[] {
  return nodes.flatMap(({ block, children }) => [block, ...flattenTree(children)]);
}

/**
 * The relations between list items. A list is no container: items are "brothers" when they share group id and level,
 * whatever stands between them, and parents and children follow from order and level.
 */
export class ListTree<Block> {
  constructor(protected readonly outline: ListOutline<Block>) {}

  getAllBrothers(block: Block, { withSelf = false } = {}): Block[] {
    const { level } = this.outline.getItem(block);
    return this.outline
      .getGroup(block)
      .filter((other) => this.isOfLevel(other, level) && (withSelf || other !== block));
  }

  getAllNonTextOnlyBrothers(block: Block, options: { withSelf?: boolean } = {}): Block[] {
    return this.withoutTextOnly(this.getAllBrothers(block, options));
  }

  /** Nearest first. */
  getPreviousBrothers(block: Block): Block[] {
    const brothers = this.getAllBrothers(block, { withSelf: true });
    return brothers.slice(0, brothers.indexOf(block)).toReversed();
  }

  getNextBrothers(block: Block, { skipTextOnly = false } = {}): Block[] {
    const brothers = this.getAllBrothers(block, { withSelf: true });
    const later = brothers.slice(brothers.indexOf(block) + 1);
    return skipTextOnly ? this.withoutTextOnly(later) : later;
  }

  getPreviousBrother(block: Block): Block | undefined {
    return this.findBrother(block, "back");
  }

  getNextBrother(block: Block): Block | undefined {
    return this.findBrother(block, "forward");
  }

  getPreviousNonTextOnlyBrother(block: Block): Block | undefined {
    return this.findBrother(block, "back", { skipTextOnly: true });
  }

  getNextNonTextOnlyBrother(block: Block): Block | undefined {
    return this.findBrother(block, "forward", { skipTextOnly: true });
  }

  getFirstBrother(block: Block): Block {
    return this.getPreviousBrothers(block).at(-1) ?? block;
  }

  findNextNonBrotherList(block: Block): Block | undefined {
    const { groupId } = this.outline.getItem(block);
    return this.findItem(block, "forward", (item) => item.groupId !== groupId);
  }

  /** Looks at the run of list items right before the block only. */
  getPreviousNonTextOnlyList(block: Block): Block | undefined {
    return this.findInRun(block, "back", (item) => !item.textOnly);
  }

  getFirstChild(block: Block): Block | undefined {
    const next = this.findItem(block, "forward", () => true);
    return next && this.outline.getItem(next).level > this.outline.getItem(block).level ? next : undefined;
  }

  getLastChild(block: Block): Block | undefined {
    return this.getChildren(block).at(-1);
  }

  getAllChildren(block: Block): ListTreeNode<Block>[] {
    return this.getChildren(block).map((child) => ({ block: child, children: this.getAllChildren(child) }));
  }

  getAllChildrenFlat(block: Block): Block[] {
    return flattenTree(this.getAllChildren(block));
  }

  getParentListBlock(block: Block): Block | undefined {
    const before = this.outline.getPrevious(this.getFirstBrother(block));
    if (!before || !this.outline.isList(before)) return undefined;
    return this.outline.getItem(before).level === this.outline.getItem(block).level - 1 ? before : undefined;
  }

  /** Nearest first. */
  getAllParentsListBlock(block: Block): Block[] {
    const parent = this.getParentListBlock(block);
    return parent ? [parent, ...this.getAllParentsListBlock(parent)] : [];
  }

  /** The earlier item whose group the block joins when it moves to the level. */
  findPreviousBrother(block: Block, level: number, ordered: boolean, heading?: number): Block | undefined {
    const { outline } = this;
    if (heading) {
      const found = this.find(block, "back", (other) => (outline.getHeading(other) ?? Infinity) <= heading);
      const fits = found && outline.getHeading(found) === heading && outline.isList(found);
      return fits ? found : undefined;
    }
    const found = this.findInRun(
      block,
      "back",
      (item) => item.level < level || (item.level === level && item.ordered === ordered && !item.textOnly),
    );
    return found && outline.getItem(found).level === level && !outline.getHeading(found) ? found : undefined;
  }

  /** The later item whose group the block joins when it moves to the level. */
  findNextBrother(block: Block, level: number, ordered: boolean, heading?: number): Block | undefined {
    const fits = (item: ListItem, other: Block) =>
      item.level === level && item.ordered === ordered && !item.textOnly && this.outline.getHeading(other) === heading;
    // An item of a higher rank starts another branch, whose children are not this block's brothers.
    const found = this.findInRun(block, "forward", (item, other) => item.level < level || fits(item, other));
    return found && this.outline.getItem(found).level === level ? found : undefined;
  }

  /** The nearest list item that passes the test; other blocks are passed over. */
  protected findItem(from: Block, direction: "back" | "forward", test: (item: ListItem) => boolean): Block | undefined {
    return this.find(from, direction, (block) => this.outline.isList(block) && test(this.outline.getItem(block)));
  }

  protected withoutTextOnly(blocks: Block[]): Block[] {
    return blocks.filter((block) => !this.outline.getItem(block).textOnly);
  }

  private isOfLevel(member: Block, level: number): boolean {
    const own = this.outline.getItem(member).level;
    if (own !== level) console.warn(`invalid level: block level: ${level}, test level: ${own}`);
    return own === level;
  }

  /** The nearest one. It reads no item beyond that, since a command may ask this of every item of a long list. */
  private findBrother(block: Block, direction: "back" | "forward", { skipTextOnly = false } = {}): Block | undefined {
    const { level } = this.outline.getItem(block);
    const group = this.outline.getGroup(block);
    const step = direction === "back" ? -1 : 1;
    for (let index = group.indexOf(block) + step; ; index += step) {
      const other = group[index];
      if (!other || (this.isOfLevel(other, level) && !(skipTextOnly && this.outline.getItem(other).textOnly)))
        return other;
    }
  }

  /** As `findItem`, but the first other block ends the search. */
  private findInRun(
    from: Block,
    direction: "back" | "forward",
    test: (item: ListItem, block: Block) => boolean,
  ): Block | undefined {
    const found = this.find(
      from,
      direction,
      (block) => !this.outline.isList(block) || test(this.outline.getItem(block), block),
    );
    return found && this.outline.isList(found) ? found : undefined;
  }

  private find(from: Block, direction: "back" | "forward", test: (block: Block) => boolean): Block | undefined {
    const step = (block: Block) =>
      direction === "back" ? this.outline.getPrevious(block) : this.outline.getNext(block);
    let block = step(from);
    while (block && !test(block)) block = step(block);
    return block ?? undefined;
  }

  private getChildren(block: Block): Block[] {
    const first = this.getFirstChild(block);
    return first ? [first, ...this.getNextBrothers(first)] : [];
  }
}
