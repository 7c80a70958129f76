import { styled, useTheme } from "@mui/material/styles";
import { clamp } from "es-toolkit";
import { computed } from "mobx";
import { observer } from "mobx-react-lite";
import { Fragment, type ReactNode, useEffect, useMemo } from "react";
import { keepStorage } from "../../../sdk/index.ts";
import { addLogoutListener } from "../../store/eventBus.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { DndProvider } from "../../uikit/dnd/DndProvider.tsx";
import { TreeDndRules } from "../leftPane/tree/TreeDndRules.ts";
import { pushRoute } from "../../store/route.ts";
import { LeftPane } from "../leftPane/LeftPane.tsx";
import { MiddlePane } from "../middlePane/MiddlePane.tsx";
import { NarrowScreenScroller, RESIZER_PX } from "./NarrowScreenScroller.tsx";
import { RightPane } from "./RightPane.tsx";
import { SplitPane } from "../../uikit/controls/SplitPane.tsx";
import { TemplateEditingCover } from "./TemplateEditingCover.tsx";
import { useLayoutCommands } from "./useLayoutCommands.ts";

const Layout = styled("div")(({ theme }) => ({ position: "absolute", inset: 0, color: theme.color.baseText }));

/** The left and the middle pane: the pane count from which it shows, its bounds in pixels, the pane on its right. */
const sidePanes = {
  leftPane: { fromCount: 3, min: 120, max: 320, neighbour: "middlePane" },
  middlePane: { fromCount: 2, min: 200, max: 800, neighbour: "rightPane" },
} as const;

/** In a narrow window the side panes give way, down to their least widths, to leave the note this much. */
const NOTE_PX = 420;
/** The same for a note that shares its pane with an outline, the style palette or a second note. */
const SHARED_NOTE_PX = 2 * 280;

/** What a side pane leaves to the panes on its right, beside the note. */
const keptFreePx = { middlePane: RESIZER_PX, leftPane: 2 * RESIZER_PX + sidePanes.middlePane.min };

/** Only this reads the widths. Its children are the same elements on each render, so a drag draws no pane again. */
const SideSplit = observer(function SideSplit({
  name,
  children,
}: {
  name: keyof typeof sidePanes;
  children: ReactNode;
}) {
  const { display, paneCount, tabs } = useAppStore();
  const colors = useTheme().backgroundColor;
  const { fromCount, min, max, neighbour } = sidePanes[name];
  const shown = paneCount >= fromCount;
  // Computed, so that a key in the note's title draws no split.
  const isAlone = computed(() => !tabs.activeNote || tabs.isTabExtraType(tabs.activeNote, "none")).get();
  const freePx = keptFreePx[name] + (isAlone ? NOTE_PX : SHARED_NOTE_PX);
  return (
    <SplitPane
      size={shown ? clamp(display[`${name}Size`], min, max) : 0}
      minSize={min}
      maxSize={max}
      allowResize={shown}
      onChange={name === "leftPane" ? display.setLeftPaneSize : display.setMiddlePaneSize}
      pane1Style={window.orvApp.isMobile ? undefined : { maxWidth: `max(${min}px, 100% - ${freePx}px)` }}
      resizerStyle={{ background: `linear-gradient(to right, ${colors[name]} 50%, ${colors[neighbour]} 50%)` }}
    >
      {children}
    </SplitPane>
  );
});

/** The main window's working area: knowledge bases and folders, the note list, the open notes. */
export function MainLayout() {
  const store = useAppStore();
  const dndRules = useMemo(() => new TreeDndRules(store), [store]);
  useLayoutCommands();
  useEffect(keepStorage, []);
  useEffect(() => addLogoutListener(() => pushRoute("/login")), []);
  const Frame = window.orvApp.isMobile ? NarrowScreenScroller : Fragment;

  return (
    <Layout className="orvella-main-layout">
      <TemplateEditingCover>
        <DndProvider hooks={dndRules}>
          <Frame>
            <SideSplit name="leftPane">
              <LeftPane />
              <SideSplit name="middlePane">
                <MiddlePane />
                <RightPane />
              </SideSplit>
            </SideSplit>
          </Frame>
        </DndProvider>
      </TemplateEditingCover>
    </Layout>
  );
}
