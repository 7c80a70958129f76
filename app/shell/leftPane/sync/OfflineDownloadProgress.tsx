import LinearProgress from "@mui/material/LinearProgress";
import { styled } from "@mui/material/styles";
import { sum, sumBy } from "es-toolkit";
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import type { UserServices } from "../../../../sdk/index.ts";
import { showSettings } from "../../../account/settings/SettingsHost.tsx";
import { SettingType } from "../../../account/settings/SettingType.ts";
import { addOfflineStateChangeEvent } from "../../../store/eventBus.ts";
import { useText } from "../../../texts/useText.ts";
import { logFailure } from "../../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../../store/useAppStore.ts";

const Foot = styled("div")({
  padding: "0 12px 16px",
  containerType: "inline-size",
  "& .MuiLinearProgress-root": { borderRadius: 2, backgroundColor: "rgba(255, 255, 255, 0.2)" },
  "& .texts": {
    overflow: "hidden",
    color: "#FFFFFF",
    fontSize: 12,
    fontWeight: 500,
    lineHeight: "22px",
    whiteSpace: "nowrap",
    cursor: "pointer",
  },
  "&:not(:hover) .texts": { visibility: "hidden" },
  "@container (width < 215px)": { "& .long": { display: "none" } },
  "@container (width >= 215px)": { "& .short": { display: "none" } },
});

/** Of each knowledge base: the note bodies that the offline settings ask for, and those that are here. */
async function countBodies(user: UserServices) {
  const { settingsApi, kbApi } = user;
  const [personal, group, kbs] = await Promise.all([
    settingsApi.getPersonalSyncSettings(),
    settingsApi.getGroupSyncSettings(),
    kbApi.getKbs(),
  ]);
  return Promise.all(
    kbs.map(async (kb) => ({
      kbGuid: kb.kbGuid,
      ...(await user.getKbService(kb).docApi.getDownloadDataQuantity(kb.personal ? personal : group)),
    })),
  );
}

/** A thin bar while note bodies are downloaded for offline reading. It is drawn anew for each download. */
export const OfflineDownloadProgress = observer(function OfflineDownloadProgress() {
  const { user } = useAppStore();
  const text = useText();
  const [counted, setCounted] = useState<Awaited<ReturnType<typeof countBodies>>>([]);
  /** The bodies that are here by the worker's latest word, by knowledge base. */
  const [reported, setReported] = useState<ReadonlyMap<string, number>>(new Map());
  const started = reported.size > 0;

  useEffect(
    () =>
      addOfflineStateChangeEvent((_, { kbGuid, downloadedCount } = {}) => {
        if (kbGuid && downloadedCount) setReported((before) => new Map(before).set(kbGuid, downloadedCount));
      }),
    [],
  );
  // Counting reads every note, and most syncs have nothing to download.
  useEffect(() => {
    if (user && started) logFailure(countBodies(user).then(setCounted), "Failed to count the notes to download");
  }, [user, started]);

  const total = sumBy(counted, (kb) => kb.shouldDownloadLength);
  const done = sum(counted.map((kb) => reported.get(kb.kbGuid) ?? kb.downloadedLength));
  if (done === 0 || done >= total) return null;

  const info = `${done}/${total}`;
  const long = text("offline.info", { info });
  return (
    <Foot>
      <div className="texts" aria-hidden onClick={() => showSettings(SettingType.SYNC_SETTING)}>
        <span className="long">{long}</span>
        <span className="short">{info}</span>
      </div>
      <LinearProgress aria-label={long} variant="determinate" value={Math.floor((done / total) * 100)} />
    </Foot>
  );
});
