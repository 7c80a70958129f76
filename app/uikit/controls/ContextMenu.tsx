import Menu from "@mui/material/Menu";
import type { MouseEvent, ReactNode } from "react";

export interface ContextMenuPosition {
  left: number;
  top: number;
}

/** Where the menu of this right click stands. */
export function contextMenuPosition({ clientX, clientY }: MouseEvent): ContextMenuPosition {
  return { left: clientX - 2, top: clientY - 4 };
}

interface ContextMenuProps {
  /** Its list gets this with "-main" as its class. */
  id: string;
  position: ContextMenuPosition;
  /** A press outside, or Escape. */
  onClose: () => void;
  children: ReactNode;
}

/** A menu at the pointer, open for as long as it is drawn. */
export function ContextMenu({ id, position, onClose, children }: ContextMenuProps) {
  const closeByPress = (event: MouseEvent) => {
    // The menu gives the focus back, and what is left of the press would take it again.
    event.preventDefault();
    onClose();
  };
  return (
    <Menu
      open
      id={id}
      anchorReference="anchorPosition"
      anchorPosition={position}
      transitionDuration={50}
      slotProps={{ list: { className: `${id}-main` }, backdrop: { invisible: true, onMouseDown: closeByPress } }}
      onContextMenu={(event) => event.preventDefault()}
      onClose={onClose}
    >
      {children}
    </Menu>
  );
}
