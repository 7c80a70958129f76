import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { fromNowString } from "../../../store/fromNowString.ts";
import { useText } from "../../../texts/useText.ts";
import { WHOLE_SYNC } from "../../../store/slices/SyncSlice.ts";
import { useAppStore } from "../../../store/useAppStore.ts";
import { SyncErrorPanel } from "../../../uikit/feedback/SyncErrorPanel.tsx";
import { ProgressLine } from "../../../uikit/feedback/ProgressLine.tsx";
import { refusedNotes, type SyncLine, wholeSyncLines } from "./syncLines.ts";

const Panel = styled("div")(({ theme }) => ({
  display: "grid",
  gridTemplateColumns: "minmax(200px, auto)",
  gap: 8,
  maxWidth: 340,
  padding: 16,
  color: theme.color.dialogContentText,
  "& .heading": { color: theme.color.baseText, fontWeight: 600 },
}));

/** How the running sync is getting on, or how the last one ended. */
export const SyncStatusPanel = observer(function SyncStatusPanel() {
  const { sync, kbs } = useAppStore();
  const text = useText();
  const [expandedId, setExpandedId] = useState<string>();
  const syncing = sync.isSyncing();
  const single = sync.currentSyncingSingleKbStatus;

  let heading = text("sync.notSynced");
  if (syncing) heading = text("sync.syncing");
  else if (sync.lastSync && sync.currentSyncStatus.get(WHOLE_SYNC)?.error) {
    heading = text("sync.lastSyncedAt", { time: fromNowString(text, sync.lastSync, { toSeconds: true }) });
  } else if (sync.lastSync) heading = text("sync.syncedAt", { time: fromNowString(text, sync.lastSync) });

  let lines: SyncLine[] = [];
  if (kbs && single && !single.done) {
    lines = [{ id: "single", text: kbs.getKbName(text, single.kbGuid) ?? "", mark: single.progress ?? 0 }];
  } else if (kbs && (syncing || sync.lastSync || sync.currentSyncStatus.size > 0)) {
    const { currentSyncStatus: statuses, currentSyncingKbGuid } = sync;
    const { personalKb, groupCount } = kbs;
    lines = wholeSyncLines(
      { syncing, statuses, currentSyncingKbGuid, personalKbGuid: personalKb.kbGuid, groupCount },
      text,
    );
  }

  if (sync.refusals.size > 0) {
    lines.push({ id: "refused", text: refusedNotes(sync.refusals, text), errors: [...sync.refusals.values()] });
  }

  return (
    <Panel role="status" className="orvella-sync-status">
      <div className="heading">{heading}</div>
      {lines.map((line) =>
        "mark" in line ? (
          <ProgressLine key={line.id} text={line.text} mark={line.mark} />
        ) : (
          <SyncErrorPanel
            key={line.id}
            id={line.id}
            withErrorIcon
            message={line.text}
            errors={line.errors}
            isPersonal={line.id === "personal"}
            showDivider={line.divided}
            expanded={expandedId === line.id}
            onExpandChange={(id, expanded) => setExpandedId(expanded ? id : undefined)}
          />
        ),
      )}
    </Panel>
  );
});
