import GlobalStyles from "@mui/material/GlobalStyles";
import { observer } from "mobx-react-lite";
import { createContext, type ReactNode, useCallback, useEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { dnd } from "./DndSession.ts";
import { DndClass, type DndHooks, type DragStatus } from "./dndStatus.ts";

export type SnapRender = (status: DragStatus) => ReactNode;

/** Where a pressed item leaves the way to draw its moving picture. */
export const DndContext = createContext<((snapRender: SnapRender) => void) | null>(null);

const dragStyles = (
  <GlobalStyles
    styles={{
      [`.${DndClass.DragItem}`]: { userSelect: "none" },
      [`.${DndClass.Dragging}, .${DndClass.Dragging} *`]: { cursor: "grabbing !important" },
      // A frame would keep the mouse events to itself.
      [`.${DndClass.Dragging} iframe`]: { pointerEvents: "none" },
    }}
  />
);

/** The one view that is drawn again at each move. */
const DragSnap = observer(function DragSnap({ render }: { render: SnapRender }) {
  if (!dnd.status) return null;
  return createPortal(
    <div aria-hidden style={{ pointerEvents: "none" }}>
      {render(dnd.status)}
    </div>,
    document.body,
  );
});

/** Lets the drag items inside it be dragged, by the rules of `hooks`. */
export function DndProvider({ hooks, children }: { hooks: DndHooks; children: ReactNode }) {
  const snapRender = useRef<SnapRender>(() => null);
  const setSnapRender = useCallback((render: SnapRender) => {
    snapRender.current = render;
  }, []);

  useEffect(() => {
    dnd.hooks = hooks;
    return () => {
      dnd.cancel();
      dnd.hooks = null;
    };
  }, [hooks]);

  return (
    <DndContext value={setSnapRender}>
      {dragStyles}
      {children}
      <DragSnap render={(status) => snapRender.current(status)} />
    </DndContext>
  );
}
