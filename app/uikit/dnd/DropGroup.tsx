import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { dnd } from "./DndSession.ts";
import { DndClass } from "./dndStatus.ts";

/** How a group's items take a drop: not at all, only into them, or also before and after them. */
export type DropMode = "disabled" | "onlyCombine" | "enableCombine";

interface DropGroupProps {
  /** Unique on the page. */
  dropGroupId: string;
  /** Asked with the dragged item's data, and with nothing while there is no drag. */
  modeFor: (dragItemData: unknown) => DropMode;
  children: ReactNode;
}

const modeClasses = {
  disabled: DndClass.DropDisabled,
  onlyCombine: DndClass.DropOnlyCombine,
  enableCombine: DndClass.DropEnableCombine,
};

/** Makes the drag items inside it drop targets. A drag changes its class, and draws none of its children again. */
export const DropGroup = observer(function DropGroup({ dropGroupId, modeFor, children }: DropGroupProps) {
  return (
    <div
      className={classNames(DndClass.DropGroup, modeClasses[modeFor(dnd.dragItemData)])}
      data-drop-group-id={dropGroupId}
    >
      {children}
    </div>
  );
});
