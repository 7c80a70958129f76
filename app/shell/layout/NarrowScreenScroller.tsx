import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { type ReactNode, type UIEvent, useCallback, useEffect, useRef } from "react";
import { addActivePaneEvent, PaneType } from "../../store/eventBus.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { useResizeObserver } from "../../uikit/controls/useResizeObserver.ts";

/** The strip on the right of a side pane. */
export const RESIZER_PX = 6;
const MIN_NOTE_PANE_PX = 480;
const PANE_SELECTORS = {
  [PaneType.GROUP_LIST]: ".focus-left-pane",
  [PaneType.NODE_LIST]: ".orvella-middle-pane",
  [PaneType.NODE_VIEWER]: ".orvella-right-pane",
};

const Scroller = styled("div")({
  position: "absolute",
  inset: 0,
  overflow: "auto hidden",
  scrollbarWidth: "none",
  scrollSnapType: "x mandatory",
});

/** Lies where a pane is: a swipe ends at its start, or within it when it is wider than the phone, but never between two. */
const PaneArea = styled("div")({ position: "absolute", top: 0, height: 1, scrollSnapAlign: "start" });

/**
 * A phone is narrower than the panes side by side. They then scroll sideways, so that the note is not squeezed out, and
 * the pane that the user turns to is brought into view.
 */
export const NarrowScreenScroller = observer(function NarrowScreenScroller({ children }: { children: ReactNode }) {
  const { display, paneCount } = useAppStore();
  const scroller = useRef<HTMLDivElement>(null);
  const chosenLeft = useRef(0);
  const widthPx = useRef(0);
  const leftPx = paneCount === 3 ? display.leftPaneSize + RESIZER_PX : 0;
  const middlePx = paneCount >= 2 ? display.middlePaneSize + RESIZER_PX : 0;

  useEffect(
    () =>
      addActivePaneEvent((pane) => {
        const starts = {
          [PaneType.GROUP_LIST]: 0,
          [PaneType.NODE_LIST]: leftPx,
          [PaneType.NODE_VIEWER]: leftPx + middlePx,
        };
        chosenLeft.current = starts[pane];
        scroller.current?.scrollTo({ left: chosenLeft.current });
        // Left in another pane, the focus would keep the keyboard up, and scroll back there after each menu.
        const focused = document.activeElement;
        // A dialog gives it back itself. One may write there already when a list that takes long has come.
        if (!(focused instanceof HTMLElement) || focused.closest(`${PANE_SELECTORS[pane]}, .MuiModal-root`)) return;
        if (pane === PaneType.NODE_VIEWER && !scroller.current?.contains(focused)) return;
        focused.blur();
        // What floats at the caret, such as the field of a formula, closes with the selection.
        document.getSelection()?.removeAllRanges();
      }),
    [leftPx, middlePx],
  );

  // A phone on its side can't scroll as far. Upright again, it shows the same pane as before.
  const returnToChosen = useCallback(() => {
    widthPx.current = scroller.current?.clientWidth ?? 0;
    scroller.current?.scrollTo({ left: chosenLeft.current });
  }, []);
  useResizeObserver({ element: scroller, callback: returnToChosen });
  // No size is observed that a slow phone has had between two frames.
  useEffect(() => {
    addEventListener("resize", returnToChosen);
    return () => removeEventListener("resize", returnToChosen);
  }, [returnToChosen]);
  const handleScroll = ({ currentTarget: { scrollLeft, scrollWidth, clientWidth } }: UIEvent) => {
    // What a turn has scrolled is told a frame later. By then the phone may have been turned back.
    if (clientWidth !== widthPx.current) return;
    const isAtEnd = Math.ceil(scrollLeft + clientWidth) >= scrollWidth;
    if (!isAtEnd || scrollLeft > chosenLeft.current) chosenLeft.current = scrollLeft;
  };

  const minWidth = `calc(${leftPx + middlePx}px + min(100%, ${MIN_NOTE_PANE_PX}px))`;
  return (
    <Scroller ref={scroller} onScroll={handleScroll}>
      <div style={{ position: "relative", height: "100%", minWidth }}>
        <PaneArea style={{ left: 0, width: leftPx }} />
        <PaneArea style={{ left: leftPx, width: middlePx }} />
        <PaneArea style={{ left: leftPx + middlePx, right: 0 }} />
        {children}
      </div>
    </Scroller>
  );
});
