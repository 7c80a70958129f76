import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useAppStore } from "../../store/useAppStore.ts";
import { FavoriteTree } from "./FavoriteTree.tsx";
import { FolderTree } from "./folders/FolderTree.tsx";
import { KbSwitcher } from "./kbs/KbSwitcher.tsx";
import { LeftPaneHeader } from "../../viewkit/window/LeftPaneHeader.tsx";
import { MessagesItem } from "./MessagesItem.tsx";
import { OfflineDownloadProgress } from "./sync/OfflineDownloadProgress.tsx";
import { TagTree } from "./tags/TagTree.tsx";
import { TrashItem } from "./TrashItem.tsx";
import { UserInfoBar } from "./UserInfoBar.tsx";

const Pane = styled("nav")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  height: "100%",
  contain: "strict",
  color: theme.color.leftPane,
  backgroundColor: theme.backgroundColor.leftPane,
  userSelect: "none",
}));

const ScrollArea = styled("div")(({ theme }) => ({
  position: "relative",
  flex: 1,
  minHeight: 0,
  overflow: "hidden scroll",
  color: theme.color.leftTreeText,
  "&::-webkit-scrollbar": { width: 6 },
  "&::-webkit-scrollbar-thumb": {
    minHeight: 32,
    border: "1px solid transparent",
    borderRadius: 4,
    backgroundClip: "padding-box",
  },
  "&:hover::-webkit-scrollbar-thumb": { backgroundColor: "rgba(255, 255, 255, 0.2)" },
  // The rows' backgrounds lie behind all rows, but before the pane.
  "& > .column": { padding: "4px 4px 24px", isolation: "isolate" },
}));

/** The pane of the user, the knowledge bases, the folders and the tags. */
export const LeftPane = observer(function LeftPane() {
  const store = useAppStore();
  const { isMobile } = window.orvApp;
  return (
    <Pane className="orvella-left-pane focus-left-pane">
      {!isMobile && <LeftPaneHeader />}
      <UserInfoBar />
      <ScrollArea>
        <div className="column">
          <FavoriteTree />
          <MessagesItem />
          <KbSwitcher />
          {store.isPersonalKb && <FolderTree />}
          <TagTree key={store.kb?.kb.kbGuid} />
          <TrashItem />
        </div>
      </ScrollArea>
      {!isMobile && store.sync.isOfflineData && <OfflineDownloadProgress />}
    </Pane>
  );
});
