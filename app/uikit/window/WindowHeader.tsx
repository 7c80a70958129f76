import { styled } from "@mui/material/styles";
import { type ReactNode, useEffect, useEffectEvent } from "react";
import { DragLayer } from "./DragLayer.tsx";
import { useWindowState, type WindowState } from "./useWindowState.ts";

const Strip = styled("div")(() => {
  const { isDesktopApp, hasSystemFrame } = window.orvApp;
  return { display: "flex", flex: "none", height: isDesktopApp && !hasSystemFrame ? 32 : 8 };
});

interface WindowHeaderProps {
  className?: string;
  children?: ReactNode;
  withDragLayer?: boolean;
  /** Called with the first state read, and whenever the window is maximised, restored or changes full screen. */
  onWindowStateChanged?: (state: WindowState) => void;
}

/** The strip at the top of a pane or page, in place of the window's own title bar. */
export function WindowHeader({ className, children, withDragLayer = false, onWindowStateChanged }: WindowHeaderProps) {
  const state = useWindowState(onWindowStateChanged !== undefined);
  const report = useEffectEvent((changed: WindowState) => onWindowStateChanged?.(changed));
  useEffect(() => {
    if (state) report(state);
  }, [state]);

  return (
    <Strip className={className}>
      {withDragLayer && <DragLayer />}
      {children}
    </Strip>
  );
}
