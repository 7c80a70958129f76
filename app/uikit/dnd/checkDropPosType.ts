import type { DropPosType } from "./dndStatus.ts";

interface ItemBox {
  id: string;
  top: number;
  bottom: number;
}

interface DropPosOptions {
  y: number;
  dragItemId: string;
  /** The middle of an item means "into it". */
  enableCombine: boolean;
  /** All of an item means "into it". */
  onlyCombine: boolean;
}

/** A pointer in a gap still finds an item that is this near. */
const ITEM_SPACE_PX = 20;

/** The item at the height `y`, else a neighbour, else the first above all and the last below all. */
export function findItemAt<Item extends ItemBox>(items: readonly Item[], y: number): Item | undefined {
  const at = (height: number) => items.find(({ top, bottom }) => top <= height && height < bottom);
  const near = at(y) ?? at(y + ITEM_SPACE_PX) ?? at(y - ITEM_SPACE_PX);
  if (near) return near;
  if (items.every(({ top }) => y < top)) return items[0];
  return items.every(({ bottom }) => y > bottom) ? items.at(-1) : undefined;
}

/** Where at `item` a drop would go. A place that the dragged item already has counts as none. */
export function checkDropPosType(items: readonly ItemBox[], item: ItemBox, options: DropPosOptions): DropPosType {
  const { y, dragItemId, enableCombine, onlyCombine } = options;
  if (item.id === dragItemId) return "";
  if (onlyCombine) return item.top <= y && y <= item.bottom ? "inner" : "";

  const index = items.indexOf(item);
  const edge = (item.bottom - item.top) * (enableCombine ? 0.3 : 0.5);
  if (y <= item.top + edge) return items[index - 1]?.id === dragItemId ? "" : "previous";
  if (y >= item.bottom - edge) return items[index + 1]?.id === dragItemId ? "" : "next";
  return "inner";
}
