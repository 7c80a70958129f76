import { styled } from "@mui/material/styles";
import { memo, useState } from "react";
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

function TabContent({ tab: { note, link, keyword } }: { tab: OpenedTab }) {
  if (note) return <NotePage key={note.docGuid} note={note} />;
  return (
    <StandIn>
      {keyword && <KeywordLinksPanel keyword={keyword} />}
      {link && <LinkFrame src={link.url} title={link.title} frameKey={link.key} scrolling="auto" />}
    </StandIn>
  );
}

const TabPane = memo(function TabPane({ tab, active }: { tab: OpenedTab; active: boolean }) {
  const [wasShown, setWasShown] = useState(active);
  if (active && !wasShown) setWasShown(true);
  return (
    <div role="tabpanel" aria-label={tabName(tab)} aria-hidden={!active} className={active ? "active" : undefined}>
      {wasShown && <TabContent tab={tab} />}
    </div>
  );
});

/** A tab's content loads when it is first shown, since hundreds may be opened at once, and stays alive from then on. */
export function TabPanes({ tabs, activeKey }: { tabs: TabList; activeKey: string }) {
  return (
    <Stack>
      {tabs.map((tab) => (
        <TabPane key={tabKey(tab)} tab={tab} active={tabKey(tab) === activeKey} />
      ))}
    </Stack>
  );
}
