import type { DropPosType } from "./dndStatus.ts";

/**
 * The children of the dragged node's new parent, in their new order.
 * @param level The target's children for "inner", else the target with its siblings.
 */
export function placeAmongSiblings<Node>(
  level: readonly Node[],
  dragged: Node,
  target: Node,
  position: DropPosType,
): Node[] {
  const others = level.filter((node) => node !== dragged);
  if (position === "inner") return [...others, dragged];
  return others.toSpliced(others.indexOf(target) + (position === "next" ? 1 : 0), 0, dragged);
}
