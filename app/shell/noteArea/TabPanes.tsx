import { styled } from "@mui/material/styles";
import { memo } from "react";
import { NotePage } from "../../notes/page/NotePage.tsx";
import { StandIn } from "../../notes/page/StandIn.tsx";
import { ServerPageFrame } from "../../uikit/controls/ServerPageFrame.tsx";
import { type OpenedTab, tabKey, type TabList, tabName } from "../../store/tabs/tabList.ts";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const KeywordLinksPanel = lazyComponent(
  async () => (await import("../../editorext/links/LinksPanel.tsx")).KeywordLinksPanel,
);

const Stack = styled("div")(({ theme }) => ({
  position: "relative",
  flex: 1,
  minHeight: 0,
  // A hidden pane keeps its layout and its scroll position, and costs nothing. `display` would throw the layout away,
  // and `visibility` or `inert` would restyle each block of the note at every switch.
  "& > *": { position: "absolute", inset: 0, contentVisibility: "hidden" },
  "& > .active": { zIndex: 1, contentVisibility: "visible", backgroundColor: theme.backgroundColor.rightPane },
}));

const LinkFrame = styled(ServerPageFrame)({ display: "block", width: "100%", height: "100%", border: 0 });

const TabPane = memo(function TabPane({ tab, active }: { tab: OpenedTab; active: boolean }) {
  const { note, link, keyword } = tab;
  return (
    <div role="tabpanel" aria-label={tabName(tab)} aria-hidden={!active} className={active ? "active" : undefined}>
      {note && <NotePage key={note.docGuid} note={note} />}
      {!note && (
        <StandIn>
          {keyword && <KeywordLinksPanel keyword={keyword} />}
          {link && <LinkFrame src={link.url} title={link.title} frameKey={link.key} scrolling="auto" />}
        </StandIn>
      )}
    </div>
  );
});

/** Every tab's content stays alive; only the active one shows. */
export function TabPanes({ tabs, activeKey }: { tabs: TabList; activeKey: string }) {
  return (
    <Stack>
      {tabs.map((tab) => (
        <TabPane key={tabKey(tab)} tab={tab} active={tabKey(tab) === activeKey} />
      ))}
    </Stack>
  );
}
