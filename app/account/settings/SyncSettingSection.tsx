import { Info } from "lucide-react";
import { useEffect, useState } from "react";
import { KbDownloadDetails } from "./KbDownloadDetails.tsx";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { StyledTooltip } from "../../uikit/controls/StyledTooltip.tsx";
import { SettingButton, SettingInfo } from "../../uikit/dialogs/settingKit.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { ProxySettingsDialog } from "../ProxySettingsDialog.tsx";
import { SettingGroup, SettingLine, SettingSelect } from "./settingControls.tsx";

/** How far back the bodies of notes that are not co-edited are downloaded. */
const SYNC_RANGES: Record<string, MessageId> = {
  title: "setting.syncTitle",
  oneDay: "setting.syncOneDay",
  oneWeek: "setting.syncOneWeek",
  oneMonth: "setting.syncOneMonth",
  threeMonth: "setting.syncThreeMonth",
  all: "setting.syncAll",
};

function OfflineRange({ kind }: { kind: "Personal" | "Group" }) {
  const { user } = useAppStore();
  const text = useText();
  const [syncRange, setSyncRange] = useState("title");
  const titleId = `setting.offline${kind}Notes` as const;

  useEffect(() => {
    if (user)
      logFailure(user.settingsApi[`get${kind}SyncSettings`]().then(setSyncRange), "Failed to read the offline range");
  }, [user, kind]);

  const change = async (chosen: string) => {
    await user?.settingsApi[`set${kind}SyncSettings`](chosen);
    setSyncRange(chosen);
  };

  const explanation = (
    <StyledTooltip title={text("setting.offlinePersonalNotesInfo")}>
      <Info role="img" size={16} opacity={0.6} />
    </StyledTooltip>
  );
  return (
    <SettingGroup titleId={titleId} beside={explanation}>
      <SettingInfo id={`${titleId}Content`} />
      <SettingLine style={{ marginTop: 8 }}>
        <SettingSelect
          labelId={titleId}
          minWidth={180}
          options={Object.keys(SYNC_RANGES)}
          optionText={(option) => text(SYNC_RANGES[option] ?? "setting.syncTitle")}
          value={syncRange}
          onChange={(chosen) => toastOnError(change(chosen))}
        />
        <KbDownloadDetails />
      </SettingLine>
    </SettingGroup>
  );
}

export function SyncSettingSection() {
  const [proxyOpen, setProxyOpen] = useState(false);
  return (
    <>
      <OfflineRange kind="Personal" />
      <OfflineRange kind="Group" />
      {/* A page in a browser can't choose its proxy. */}
      {window.orvApp.isDesktopApp && (
        <>
          <SettingButton id="setting.proxySettings" onClick={() => setProxyOpen(true)} />
          <ProxySettingsDialog open={proxyOpen} onClose={() => setProxyOpen(false)} />
        </>
      )}
    </>
  );
}
