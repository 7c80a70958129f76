import { checkDropPosType, findItemAt } from "./checkDropPosType.ts";
import { DndAttr, DndClass, type DragStatus, type DropTarget, NO_TARGET } from "./dndStatus.ts";

/** Each drag item's data by its element: that is how an item under the pointer yields them. */
export const dragItemDataOf = new WeakMap<Element, unknown>();

export function getDragItemDom(container: ParentNode, id: string): Element | null {
  return container.querySelector(`.${DndClass.DragItem}[${DndAttr.DragId}="${CSS.escape(id)}"]`);
}

/** The group at that point, if it takes drops at present. */
export function getDropGroupFromPoint(x: number, y: number): Element | null {
  return document.elementFromPoint(x, y)?.closest(`.${DndClass.DropGroup}:not(.${DndClass.DropDisabled})`) ?? null;
}

/** Only the pointer's height counts, so that the indentation before a row belongs to the row. */
export function findDropTarget(group: Element, { movePos: { y }, dragItemId }: DragStatus): DropTarget {
  const items = Array.from(group.getElementsByClassName(DndClass.DragItem), (element) => {
    const { top, bottom } = element.getBoundingClientRect();
    return { element, id: element.getAttribute(DndAttr.DragId) ?? "", top, bottom };
  });
  const item = findItemAt(items, y);
  if (!item) return NO_TARGET;
  const enableCombine = group.classList.contains(DndClass.DropEnableCombine);
  const onlyCombine = group.classList.contains(DndClass.DropOnlyCombine);
  return {
    dropItemId: item.id,
    dropItemData: dragItemDataOf.get(item.element),
    dropPosType: checkDropPosType(items, item, { y, dragItemId, enableCombine, onlyCombine }),
  };
}
