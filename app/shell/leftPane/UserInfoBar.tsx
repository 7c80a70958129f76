import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { ChevronRight, CircleAlert, RefreshCw } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import type { AppStore } from "../../store/AppStore.ts";
import { PaneType, toggleActivePane } from "../../store/eventBus.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { LoadingSpinner } from "../../uikit/feedback/LoadingSpinner.tsx";
import { PopoverInfo } from "../../uikit/feedback/PopoverInfo.tsx";
import { refusedNotes } from "./sync/syncLines.ts";
import { SyncStatusPanel } from "./sync/SyncStatusPanel.tsx";
import { UserMenu } from "./UserMenu.tsx";

/** The first sync waits until the window has settled. */
const FIRST_SYNC_DELAY_MS = 5000;
const PANEL_DELAY_MS = 500;

const Bar = styled("div")({ display: "flex", alignItems: "center", gap: 4, padding: "4px 8px 8px" });

const BarButton = styled(IconButton)(({ theme }) => ({
  width: 28,
  height: 28,
  padding: 0,
  borderRadius: 6,
  color: theme.color.leftTreeText,
  "&:hover, &.Mui-focusVisible": { backgroundColor: theme.backgroundColor.leftPaneSelectedItem },
}));

function hasSyncFailed({ sync }: AppStore): boolean {
  if (sync.isSyncing()) return false;
  return sync.refusals.size > 0 || [...sync.currentSyncStatus.values()].some(({ error }) => error);
}

const SyncIcon = observer(function SyncIcon() {
  const store = useAppStore();
  if (store.sync.isSyncing()) return <LoadingSpinner />;
  return hasSyncFailed(store) ? <CircleAlert size={18} color="#FF5A7B" /> : <RefreshCw size={16} />;
});

/** The row of the signed-in user and the sync button at the top of the left pane. */
export const UserInfoBar = observer(function UserInfoBar() {
  const store = useAppStore();
  const text = useText();
  useEffect(() => {
    const timer = setTimeout(store.sync.request, FIRST_SYNC_DELAY_MS);
    return () => clearTimeout(timer);
  }, [store]);

  const { refusals } = store.sync;
  const failure = refusals.size > 0 ? refusedNotes(refusals, text) : text("sync.errorSyncAll");
  const syncLabel = [text("sync.now"), hasSyncFailed(store) && failure].filter(Boolean).join(" · ");
  return (
    <Bar className="orvella-userinfo">
      <UserMenu />
      <PopoverInfo delay={PANEL_DELAY_MS} detailContent={<SyncStatusPanel />}>
        <BarButton className="popover-anchor" aria-label={syncLabel} onClick={store.sync.request}>
          <SyncIcon />
        </BarButton>
      </PopoverInfo>
      {window.orvApp.isMobile && (
        <BarButton aria-label={text("userMenu.showNotes")} onClick={() => toggleActivePane(PaneType.NODE_LIST)}>
          <ChevronRight size={20} />
        </BarButton>
      )}
    </Bar>
  );
});
