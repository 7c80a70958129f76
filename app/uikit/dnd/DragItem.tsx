import { computed } from "mobx";
import { observer } from "mobx-react-lite";
import { type MouseEvent, type ReactNode, useContext } from "react";
import { classNames } from "../classNames.ts";
import { DndContext, type SnapRender } from "./DndProvider.tsx";
import { dnd } from "./DndSession.ts";
import { DndClass } from "./dndStatus.ts";
import { dragItemDataOf } from "./hitTest.ts";

interface DragItemProps {
  /** Not empty, and unique on the page. */
  dragItemId: string;
  dragItemData: unknown;
  /** It can't be dragged, but still takes drops. */
  disabled?: boolean;
  className?: string;
  childRender: (status: { isDragging: boolean }) => ReactNode;
  /** The picture that follows the pointer. */
  snapRender: SnapRender;
}

/** For an observer, which is then drawn again only when this item's own drag starts or ends. */
export function isDragged(dragItemId: string): boolean {
  return computed(() => dnd.dragItemId === dragItemId).get();
}

/** Something to drag, and inside a `DropGroup` also something to drop on. */
export const DragItem = observer(function DragItem(props: DragItemProps) {
  const { dragItemId, dragItemData } = props;
  const setSnapRender = useContext(DndContext);

  const press = (event: MouseEvent) => {
    if (props.disabled || event.button !== 0 || !setSnapRender) return;
    setSnapRender(props.snapRender);
    dnd.press(dragItemId, dragItemData, { x: event.clientX, y: event.clientY });
  };

  return (
    <div
      ref={(element) => {
        if (element) dragItemDataOf.set(element, dragItemData);
      }}
      role="presentation"
      className={classNames(DndClass.DragItem, props.className)}
      data-drag-id={dragItemId}
      onMouseDown={press}
    >
      {props.childRender({ isDragging: isDragged(dragItemId) })}
    </div>
  );
});
