import { styled } from "@mui/material/styles";
import { useId, useState } from "react";
import { useText } from "../texts/useText.ts";
import { OrvInput } from "../uikit/controls/OrvInput.tsx";
import { DialogFrame } from "../uikit/dialogs/DialogFrame.tsx";
import { DialogButton, DialogCancelButton, DialogFooter, DialogTitle } from "../uikit/dialogs/dialogKit.tsx";
import { SettingCheckbox } from "../uikit/dialogs/settingKit.tsx";

const textFields = ["server", "user", "password"] as const;

const Fields = styled("div")({ display: "grid", gap: 12, marginTop: 12 });

function readSetting(name: string): string {
  const value = window.orvApp.settings.get(`proxy.${name}`);
  return typeof value === "string" ? value : "";
}

function readProxy() {
  return {
    enabled: readSetting("enabled") === "1",
    server: readSetting("server"),
    user: readSetting("user"),
    password: readSetting("password"),
  };
}

/** The proxy through which the desktop shell makes all its connections. */
export function ProxySettingsDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const text = useText();
  const titleElementId = useId();
  const [proxy, setProxy] = useState(readProxy);

  const apply = () => {
    const { settings, isDesktopApp, windowManager } = window.orvApp;
    for (const name of textFields) settings.set(`proxy.${name}`, proxy[name]);
    settings.set("proxy.enabled", proxy.enabled ? "1" : "");
    if (isDesktopApp) windowManager.executeCommand("applyProxySettings");
    onClose();
  };

  return (
    <DialogFrame width={360} open={open} onClose={onClose} aria-labelledby={titleElementId}>
      <DialogTitle elementId={titleElementId} id="proxySettings.title" />
      <Fields>
        <SettingCheckbox
          labelId="proxySettings.enableProxy"
          value={proxy.enabled}
          onChange={(enabled) => setProxy({ ...proxy, enabled })}
        />
        {textFields.map((name) => (
          <OrvInput
            key={name}
            type={name === "password" ? "password" : "text"}
            placeholder={text(`proxySettings.${name}`)}
            value={proxy[name]}
            onChange={(event) => setProxy({ ...proxy, [name]: event.target.value })}
            onEnterInput={apply}
          />
        ))}
      </Fields>
      <DialogFooter>
        <DialogCancelButton id="dialog.cancel" onClick={onClose} />
        <DialogButton id="common.ok" onClick={apply} />
      </DialogFooter>
    </DialogFrame>
  );
}
