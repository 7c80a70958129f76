export interface ListItem {
  /** False for a row that stands for something else than an item. */
  selectable?: boolean;
}

/** Where the keyboard cursor stands, and the fixed end of a range; both by key. */
export interface ListCursor {
  focused?: string;
  anchor?: string;
  /** What stood before and behind the selected items, for when those have gone. */
  neighbours?: { before?: string; behind?: string };
}

/** What a gesture leads to. Without `selection` there is nothing to report. */
export interface SelectionStep<Item> {
  cursor: ListCursor;
  selection?: Item[];
}

/** The rules by which clicks and keys select in a list, for one state of it. Items are compared by key alone. */
export class ListSelection<Item extends ListItem> {
  constructor(
    private readonly items: readonly Item[],
    private readonly selected: readonly Item[],
    private readonly cursor: ListCursor,
    private readonly keyOf: (item: Item) => string,
  ) {}

  indexOf(key: string | undefined): number {
    return key === undefined ? -1 : this.items.findIndex((item) => this.keyOf(item) === key);
  }

  /** The item alone. */
  selectItem(item: Item): SelectionStep<Item> {
    const key = this.keyOf(item);
    return { cursor: { focused: key, anchor: key }, selection: [item] };
  }

  /** Adds the item or takes it out, unless it is the only one. */
  toggleItem(item: Item): SelectionStep<Item> {
    const key = this.keyOf(item);
    const cursor = { ...this.cursor, anchor: key };
    const others = this.selected.filter((other) => this.keyOf(other) !== key);
    if (others.length === this.selected.length) return { cursor, selection: [...others, item] };
    return others.length > 0 ? { cursor, selection: others } : { cursor };
  }

  /** From the anchor to the item, in place of all that was selected. */
  selectRange(end: Item): SelectionStep<Item> {
    const from = this.indexOf(this.cursor.anchor);
    const to = this.indexOf(this.keyOf(end));
    if (from < 0 || to < 0) return { cursor: this.cursor };
    const range = this.items.slice(Math.min(from, to), Math.max(from, to) + 1);
    return {
      cursor: { ...this.cursor, focused: this.keyOf(end) },
      selection: range.filter((item) => item.selectable !== false),
    };
  }

  /** An arrow key. Nothing at the list's ends and before a row that can't be selected. */
  move(offset: 1 | -1, extend: boolean): SelectionStep<Item> | undefined {
    const from = this.indexOf(this.cursor.focused);
    const target = from < 0 ? this.findFrom(offset) : this.items[from + offset];
    if (!target || target.selectable === false) return undefined;
    const ranged = extend && from >= 0 && this.indexOf(this.cursor.anchor) >= 0;
    return ranged ? this.selectRange(target) : this.selectItem(target);
  }

  /** Where the keys go on without a focused item: beside the one that has gone, else at the list's end. */
  private findFrom(offset: 1 | -1): Item | undefined {
    const { before, behind } = this.cursor.neighbours ?? {};
    const beside = this.items[this.indexOf(offset > 0 ? behind : before)];
    return beside ?? this.items.at(offset > 0 ? 0 : -1);
  }

  /** Enter or Space. */
  activate(): SelectionStep<Item> | undefined {
    const item = this.items[this.indexOf(this.cursor.focused)];
    return item && this.selectItem(item);
  }

  /** The cursor after the owner has changed the selection: it stands on a selected item, if there is one. */
  followSelection(): ListCursor {
    const [first] = this.selected;
    if (!first) return { ...this.cursor, focused: undefined };
    const isSelected = this.selected.some((item) => this.keyOf(item) === this.cursor.focused);
    const focused = isSelected ? this.cursor.focused : this.keyOf(first);
    const index = this.indexOf(focused);
    // The selected ones go together.
    const selectedKeys = new Set(this.selected.map(this.keyOf));
    const isLeft = (item: Item) => !selectedKeys.has(this.keyOf(item));
    const before = index < 0 ? undefined : this.items.slice(0, index).findLast(isLeft);
    const behind = index < 0 ? undefined : this.items.slice(index + 1).find(isLeft);
    const neighbours = { before: before && this.keyOf(before), behind: behind && this.keyOf(behind) };
    return { ...this.cursor, focused, neighbours };
  }
}
