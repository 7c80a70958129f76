import type { ReactNode } from "react";

/** What a tree shows of a folder, a tag or a favorite, which is its `value`. */
export interface TreeItem<Value = unknown> {
  id: string;
  label: string;
  /** The count after the label. */
  labelSub?: string;
  icon?: ReactNode;
  /** A tree's top item: it has its buttons at the right, and its children aren't indented. */
  isRoot?: boolean;
  className?: string;
  /** Stands at the row's end. */
  secondary?: ReactNode;
  /** Without it the row is neither dragged nor dropped on. */
  dragItemId?: string;
  dragItemData?: unknown;
  value?: Value;
  children?: readonly TreeItem<Value>[];
}

/** An item that isn't hidden in a closed one. */
export interface TreeRow<Value = unknown> {
  item: TreeItem<Value>;
  parentId: string | undefined;
  /** 0 at the top. */
  depth: number;
  /** Counted from 1 among `siblingCount`. */
  place: number;
  siblingCount: number;
  /** Neither, for an item without children. */
  expanded: boolean | undefined;
}

export function flattenTree<Value>(
  items: readonly TreeItem<Value>[],
  expandedIds: readonly string[],
): TreeRow<Value>[] {
  const open = new Set(expandedIds);
  const rows: TreeRow<Value>[] = [];
  const addLevel = (level: readonly TreeItem<Value>[], parentId: string | undefined, depth: number) => {
    for (const [index, item] of level.entries()) {
      const expanded = item.children?.length ? open.has(item.id) : undefined;
      rows.push({ item, parentId, depth, place: index + 1, siblingCount: level.length, expanded });
      if (expanded) addLevel(item.children ?? [], item.id, depth + 1);
    }
  };
  addLevel(items, undefined, 0);
  return rows;
}

export function hasDescendant(item: TreeItem, id: string | undefined): boolean {
  return !!item.children?.some((child) => child.id === id || hasDescendant(child, id));
}

/** The row to which a key takes the focus from the row at `index`. */
export function rowAfterKey<Value>(
  rows: readonly TreeRow<Value>[],
  index: number,
  key: string,
): TreeRow<Value> | undefined {
  switch (key) {
    case "ArrowDown":
      return rows[index + 1];
    case "ArrowUp":
      return rows[index - 1];
    case "ArrowRight":
      return rows[index]?.expanded ? rows[index + 1] : undefined;
    case "ArrowLeft":
      return rows.find(({ item }) => item.id === rows[index]?.parentId);
    case "Home":
      return rows[0];
    case "End":
      return rows.at(-1);
    default:
      return undefined;
  }
}

/**
 * The row whose label begins with what was typed without a pause, looked for from the row at `index` on. One and the same
 * letter leads from each such row to the next.
 */
export function rowAfterTyping<Value>(
  rows: readonly TreeRow<Value>[],
  index: number,
  typed: string,
): TreeRow<Value> | undefined {
  const find = (beginning: string, start: number) =>
    [...rows.slice(start), ...rows.slice(0, start)].find(({ item }) =>
      item.label.trimStart().toLowerCase().startsWith(beginning.toLowerCase()),
    );
  const [letter = "", ...others] = typed;
  const whole = others.length > 0 ? find(typed, index) : undefined;
  return whole ?? (others.every((other) => other === letter) ? find(letter, index + 1) : undefined);
}
