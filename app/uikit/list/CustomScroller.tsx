import { styled } from "@mui/material/styles";
import { type ComponentProps, type UIEvent, useEffect, useRef } from "react";

const IDLE_MS = 1000;

const View = styled("div")(({ theme }) => ({
  position: "relative",
  flexGrow: 1,
  minHeight: 0,
  width: "100%",
  overflow: "hidden auto",
  "&::-webkit-scrollbar": { width: 8 },
  "&::-webkit-scrollbar-thumb": {
    minHeight: 32,
    border: "1px solid transparent",
    borderRadius: 4,
    backgroundClip: "padding-box",
    cursor: "pointer",
  },
  "&[data-scrolling]::-webkit-scrollbar-thumb, &:hover::-webkit-scrollbar-thumb": {
    backgroundColor: theme.backgroundColor.middleScrollbar,
  },
}));

/** A scroll area whose thin bar shows only while it is scrolled or pointed at. Its reference is what scrolls. */
export function CustomScroller({ onScroll, ...props }: ComponentProps<"div">) {
  const idleTimer = useRef<number>(undefined);
  useEffect(() => () => clearTimeout(idleTimer.current), []);

  const showBar = (event: UIEvent<HTMLDivElement>) => {
    const view = event.currentTarget;
    view.toggleAttribute("data-scrolling", true);
    clearTimeout(idleTimer.current);
    idleTimer.current = window.setTimeout(() => view.removeAttribute("data-scrolling"), IDLE_MS);
    onScroll?.(event);
  };

  return <View {...props} onScroll={showBar} />;
}
