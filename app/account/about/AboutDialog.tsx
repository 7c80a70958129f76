import { styled } from "@mui/material/styles";
import { useEffect, useState } from "react";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { Loading } from "../../uikit/controls/Loading.tsx";
import { DialogCloseButton, DialogFrame } from "../../uikit/dialogs/DialogFrame.tsx";
import { LinkButton } from "../settings/settingControls.tsx";
import { openNewVersionUrl, openOpenSourceUrl, openPrivacyUrl, openServiceUrl } from "../../store/openLocalizedUrl.ts";
import { RunLogDialog } from "./RunLogDialog.tsx";

const Frame = styled(DialogFrame)(({ theme }) => ({
  "& .MuiDialog-paper": { alignItems: "center", gap: 12, height: 640, fontSize: 14 },
  "& img": { marginTop: "auto" },
  "& h2": { margin: "12px 0 0", fontSize: 28, fontWeight: 600 },
  "& .links": { display: "flex", flexWrap: "wrap", justifyContent: "center", gap: "4px 20px" },
  "& .faint": { color: theme.color.infoText },
  "& .foot": { display: "grid", justifyItems: "center", gap: 8, marginTop: "auto", fontSize: 12 },
}));

const Badge = styled("div")(({ theme }) => ({
  display: "flex",
  alignItems: "center",
  gap: 8,
  marginTop: 12,
  padding: "6px 16px",
  borderRadius: 16,
  backgroundColor: theme.backgroundColor.chip,
  "&.found": { color: "white", backgroundColor: theme.backgroundColor.danger },
}));

/** Asks the update feed each time the dialog opens. A version once found stays, also when a later check fails. */
function UpdateBadge({ found, onFound }: { found: string; onFound: (version: string) => void }) {
  const text = useText();
  const { isDesktopApp, version, windowManager } = window.orvApp;
  const [checking, setChecking] = useState(isDesktopApp);

  useEffect(() => {
    if (!isDesktopApp) return;
    const check = windowManager.checkUpdate().then((newest) => newest.version !== version && onFound(newest.version));
    logFailure(
      check.finally(() => setChecking(false)),
      "checkUpdate",
    );
  }, [isDesktopApp, version, windowManager, onFound]);

  return (
    <Badge role="status" className={found === version ? undefined : "found"}>
      {checking && <Loading size={16} />}
      {found === version ? text("aboutDialog.noNewVersion") : text("aboutDialog.newVersionFound", { version: found })}
    </Badge>
  );
}

/** The application's name, version and update state, with the ways to its log and its legal pages. */
export function AboutDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const text = useText();
  const { version } = window.orvApp;
  const [found, setFound] = useState(version);
  const [logShown, setLogShown] = useState(false);
  return (
    <>
      <Frame
        width={480}
        open={open}
        onClose={onClose}
        slotProps={{ paper: { "aria-label": text("aboutDialog.title") } }}
      >
        <img alt="" width={160} height={160} src={`${window.orvApp.getResourcesPath()}/images/icon/icon.svg`} />
        <h2>{text("app.name")}</h2>
        <div className="faint">v{version}</div>
        <div className="links">
          <LinkButton onClick={openNewVersionUrl}>{text("aboutDialog.changeLog")}</LinkButton>
          <LinkButton onClick={() => setLogShown(true)}>{text("aboutDialog.runLog")}</LinkButton>
        </div>
        <UpdateBadge found={found} onFound={setFound} />
        <div className="foot">
          <div className="links">
            <LinkButton onClick={openServiceUrl}>{text("aboutDialog.servicesTerm")}</LinkButton>
            <LinkButton onClick={openPrivacyUrl}>{text("aboutDialog.privacy")}</LinkButton>
            <LinkButton onClick={openOpenSourceUrl}>{text("aboutDialog.openSource")}</LinkButton>
          </div>
          <div className="faint">{text("aboutDialog.copyright")}</div>
        </div>
        <DialogCloseButton onClick={onClose} />
      </Frame>
      {logShown && <RunLogDialog onClose={() => setLogShown(false)} />}
    </>
  );
}
