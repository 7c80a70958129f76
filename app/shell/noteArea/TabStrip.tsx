import ButtonBase from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { isEqual } from "es-toolkit";
import { ChevronLeft, ChevronRight } from "lucide-react";
import { type ReactNode, useCallback, useEffect, useRef, useState } from "react";
import { useText } from "../../texts/useText.ts";
import { moveFocusInRow } from "../../uikit/controls/moveFocusInRow.ts";
import { useResizeObserver } from "../../uikit/controls/useResizeObserver.ts";

const SCROLL_STEP = 150;

const Bar = styled("div")(({ theme }) => ({
  display: "flex",
  flex: "none",
  alignItems: "center",
  padding: "0 8px 6px",
  contain: "content",
  borderBottom: `1px solid ${theme.backgroundColor.extraPaneResizer}`,
}));

const Row = styled("div")({ display: "flex", flex: 1, gap: 2, minWidth: 0, overflowX: "auto", scrollbarWidth: "none" });

const ScrollButton = styled(ButtonBase)(({ theme }) => ({
  width: 24,
  height: 32,
  borderRadius: 6,
  color: theme.color.rightPaneToolbarButton,
  "&:hover, &.Mui-focusVisible": { backgroundColor: theme.backgroundColor.hoverTab },
  "&.Mui-disabled": { opacity: 0.35 },
}));

/** The row of `TabButton`s. It never wraps: when the tabs no longer fit, two buttons scroll it. */
export function TabStrip({ children }: { children: ReactNode[] }) {
  const text = useText();
  const row = useRef<HTMLDivElement>(null);
  const [hidden, setHidden] = useState({ left: false, right: false });

  const measure = useCallback(() => {
    if (!row.current) return;
    const { scrollLeft, scrollWidth, clientWidth } = row.current;
    const now = { left: scrollLeft > 0, right: Math.ceil(scrollLeft + clientWidth) < scrollWidth };
    setHidden((before) => (isEqual(before, now) ? before : now));
  }, []);
  useEffect(measure, [measure, children.length]);
  useResizeObserver({ element: row, callback: measure });

  const scrollBy = (left: number) => row.current?.scrollBy({ left, behavior: "smooth" });
  return (
    <Bar className="orvella-tab-bar">
      <Row ref={row} role="tablist" onScroll={measure} onKeyDown={moveFocusInRow}>
        {children}
      </Row>
      {(hidden.left || hidden.right) && (
        <>
          <ScrollButton
            aria-label={text("tab.scrollLeft")}
            disabled={!hidden.left}
            onClick={() => scrollBy(-SCROLL_STEP)}
          >
            <ChevronLeft size={16} />
          </ScrollButton>
          <ScrollButton
            aria-label={text("tab.scrollRight")}
            disabled={!hidden.right}
            onClick={() => scrollBy(SCROLL_STEP)}
          >
            <ChevronRight size={16} />
          </ScrollButton>
        </>
      )}
    </Bar>
  );
}
