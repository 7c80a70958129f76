export type DropPosType = "previous" | "next" | "inner" | "";

export interface Point {
  x: number;
  y: number;
}

/** The item under the pointer, and where at it a drop would go. Ids are empty for "none". */
export interface DropTarget {
  dropItemId: string;
  dropItemData?: unknown;
  dropPosType: DropPosType;
}

/** A running drag. The data belong to the views that registered them. */
export interface DragStatus extends DropTarget {
  dragItemId: string;
  dragItemData: unknown;
  dropGroupId: string;
  /** In client pixels. */
  movePos: Point;
}

/** What a drag means. The framework follows the pointer and leaves all decisions to these. */
export interface DndHooks {
  /** Whether the drag may start. */
  beforeDragStart(status: DragStatus): boolean;
  onDragStart(status: DragStatus): void;
  /** After each hit test: gives the target to use in place of the one found. */
  beforeDragStatusChanged(status: DragStatus): DropTarget;
  onDragStatusChanged(status: DragStatus): void;
  onDrop(status: DragStatus): void;
  onCancel(status: DragStatus): void;
}

export const NO_TARGET: DropTarget = { dropItemId: "", dropItemData: undefined, dropPosType: "" };

export const DndClass = {
  DropGroup: "orv-drop-group",
  DragItem: "orv-drag-item",
  DropDisabled: "orv-drop-disabled",
  DropEnableCombine: "orv-drop-enable-combine",
  DropOnlyCombine: "orv-drop-only-combine",
  /** On the body while a drag runs, so that views restyle themselves without being drawn again. */
  Dragging: "orv-dragging",
} as const;

export const DndAttr = { DragId: "data-drag-id", DropGroupId: "data-drop-group-id" } as const;
