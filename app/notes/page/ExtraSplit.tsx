import { useTheme } from "@mui/material/styles";
import { clamp } from "es-toolkit";
import { type ReactNode, useCallback, useRef, useState } from "react";
import { SplitPane } from "../../uikit/controls/SplitPane.tsx";
import { LocalStore } from "../../store/localStore.ts";
import type { TabExtraData } from "../../store/tabs/tabList.ts";
import { useResizeObserver } from "../../uikit/controls/useResizeObserver.ts";

const STYLE_EXTRA_MIN_WIDTH = 280;
const TOC_EXTRA_MIN_WIDTH = 280;
const TOC_EXTRA_MAX_WIDTH = 400;
const NOTE_EXTRA_MIN_WIDTH = 280;

type ExtraType = TabExtraData["type"];

function boundsOf(type: ExtraType, areaWidth: number | undefined): [min: number, max: number] {
  if (type === "none") return [0, 0];
  if (type === "style") return [STYLE_EXTRA_MIN_WIDTH, STYLE_EXTRA_MIN_WIDTH];
  if (type === "toc") return [TOC_EXTRA_MIN_WIDTH, TOC_EXTRA_MAX_WIDTH];
  return [NOTE_EXTRA_MIN_WIDTH, Math.max(NOTE_EXTRA_MIN_WIDTH, areaWidth ? areaWidth / 2 : TOC_EXTRA_MAX_WIDTH)];
}

function readWidth(type: ExtraType): number {
  return Math.trunc(Number(LocalStore.get(`tab.extra.${type}.width`))) || TOC_EXTRA_MIN_WIDTH;
}

/** A note's view and the pane beside it, whose width is remembered for each kind of content. */
export function ExtraSplit({ type, children }: { type: ExtraType; children: ReactNode }) {
  const line = useTheme().backgroundColor.extraPaneResizer;
  const area = useRef<HTMLDivElement>(null);
  const [areaWidth, setAreaWidth] = useState<number>();
  const [dragged, setDragged] = useState<{ type: ExtraType; width: number }>();
  const measure = useCallback(() => {
    if (type === "noteExtra") setAreaWidth(area.current?.clientWidth);
  }, [type]);
  useResizeObserver({ element: area, callback: measure });

  const [min, max] = boundsOf(type, areaWidth);
  const background = `linear-gradient(${line}, ${line}) right / 1px 100% no-repeat`;
  return (
    <SplitPane
      splitPaneRef={area}
      primary="second"
      size={clamp(dragged?.type === type ? dragged.width : readWidth(type), min, max)}
      minSize={min}
      maxSize={max}
      allowResize={type === "toc" || type === "noteExtra"}
      onChange={(width) => setDragged({ type, width })}
      onDragFinished={(width) => LocalStore.set(`tab.extra.${type}.width`, width)}
      resizerStyle={{ background }}
      // Where there isn't room for both, they share it.
      pane2Style={{
        maxWidth: "50%",
        ...(type === "style" && { borderLeft: `1px solid ${line}`, boxSizing: "border-box" }),
      }}
    >
      {children}
    </SplitPane>
  );
}
