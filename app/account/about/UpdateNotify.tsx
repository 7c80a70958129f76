import { CircleArrowUp, X } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { Logger } from "../../../base/index.ts";
import { addMainProcessEventListener } from "../../store/eventBus.ts";
import { formatText } from "../../texts/intl.ts";
import { Message } from "../../texts/Message.tsx";
import { useAppStore } from "../../store/useAppStore.ts";
import { closeSnackbar, showSnackbar } from "../../uikit/notices/bus.ts";
import { openNewVersionUrl } from "../../store/openLocalizedUrl.ts";
import "./updateNotice.css";

const KEY = "updateAvailableSnackbar";

function readVersion(infoJson: string): string | undefined {
  try {
    const { version } = JSON.parse(infoJson) as { version?: unknown };
    return typeof version === "string" ? version : undefined;
  } catch (err) {
    Logger.error("handleUpdateAvailable", { err });
    return undefined;
  }
}

function showNotice(version: string): void {
  const link = <button onClick={openNewVersionUrl}>{version}</button>;
  const content = (
    <>
      <CircleArrowUp size={20} />
      <span>
        <Message id="message.updateAvailable" values={{ version: link }} />
      </span>
    </>
  );
  const action = (
    <>
      <button className="restart" onClick={() => window.orvApp.windowManager.quitAndInstall()}>
        {formatText("button.restartNow")}
      </button>
      <button aria-label={formatText("dialog.close")} onClick={() => closeSnackbar(KEY)}>
        <X size={18} />
      </button>
    </>
  );
  const anchorOrigin = { vertical: "top", horizontal: "center" } as const;
  void showSnackbar(content, { key: KEY, className: "update-notice", persist: true, anchorOrigin, action });
}

/** Says that an update has been downloaded, until the user closes the notice or restarts. */
export const UpdateNotify = observer(function UpdateNotify() {
  const { display } = useAppStore();
  const [version, setVersion] = useState<string>();
  // The update may be there before the user's settings are: the notice then goes again.
  const silenced = display.closeAutoUpdateNotify;

  useEffect(() => addMainProcessEventListener("updateAvailable", (infoJson) => setVersion(readVersion(infoJson))), []);
  useEffect(() => {
    if (!version || silenced) return undefined;
    showNotice(version);
    return () => closeSnackbar(KEY);
  }, [version, silenced]);

  return null;
});
