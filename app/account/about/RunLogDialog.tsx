import { styled } from "@mui/material/styles";
import { useEffect, useId, useState } from "react";
import { logDb, type LogRecord } from "../../../base/index.ts";
import { getOsInfo } from "../security/deviceInfo.ts";
import { useText } from "../../texts/useText.ts";
import { copyText } from "../../viewkit/clipboard.ts";
import { DialogCloseButton, DialogFrame } from "../../uikit/dialogs/DialogFrame.tsx";
import { DialogTitle } from "../../uikit/dialogs/dialogKit.tsx";
import { SettingButton, SettingInfo } from "../../uikit/dialogs/settingKit.tsx";

const Frame = styled(DialogFrame)(({ theme }) => ({
  "& .MuiDialog-paper": { gap: 12, height: 640 },
  "& .box": { display: "grid", flex: 1, placeItems: "center", minHeight: 0, "& > *": { gridArea: "1 / 1" } },
  "& textarea": {
    boxSizing: "border-box",
    width: "100%",
    height: "100%",
    padding: 12,
    border: `1px solid ${theme.borderColor.orvInput}`,
    borderRadius: 6,
    color: "inherit",
    backgroundColor: theme.backgroundColor.textArea,
    font: "12px/1.7 ui-monospace, monospace",
    resize: "none",
    outlineColor: theme.borderColor.active,
  },
  "& footer": { display: "flex", alignItems: "center", justifyContent: "space-between", gap: 12 },
}));

function toLine({ level, time, logged, message }: LogRecord): string {
  return `[${level}]  ${time || new Date(logged).toLocaleString()}:  ${message}`;
}

/** The run log as plain text, for a support request. */
export function RunLogDialog({ onClose }: { onClose: () => void }) {
  const text = useText();
  const titleElementId = useId();
  const [log, setLog] = useState<string>();
  const [failed, setFailed] = useState(false);
  const device = { device: getOsInfo(), appName: text("app.name"), appVersion: window.orvApp.version };
  const deviceLine = text("runlogDialog.deviceInfo", device);

  useEffect(() => {
    logDb.get().then(
      (records) => setLog(records.map(toLine).join("\n")),
      () => setFailed(true),
    );
  }, []);

  return (
    <Frame width={800} open onClose={onClose} aria-labelledby={titleElementId}>
      <DialogTitle elementId={titleElementId} id="runlogDialog.title" />
      <SettingInfo id="runlogDialog.info" />
      <div className="box">
        <textarea
          readOnly
          aria-labelledby={titleElementId}
          value={log ?? ""}
          placeholder={log === undefined && !failed ? text("runLogDialog.loadingLogs") : undefined}
        />
        {log === "" && <SettingInfo id="runlogDialog.noLogs" />}
        {failed && <SettingInfo id="runlogDialog.getLogsFailed" />}
      </div>
      <footer>
        <SettingInfo content={deviceLine} />
        <SettingButton
          id="runlogDialog.btnCopyAll"
          disabled={!log}
          onClick={() => copyText(`${log}\n\n${deviceLine}`)}
        />
      </footer>
      <DialogCloseButton onClick={onClose} />
    </Frame>
  );
}
