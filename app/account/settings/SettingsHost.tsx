import { useEffect, useState } from "react";
import { Emitter } from "../../../base/index.ts";
import { addMainProcessEventListener, addShowTemplatesListener } from "../../store/eventBus.ts";
import { LazyTemplatesDialog } from "../../viewers/templates/LazyTemplatesDialog.tsx";
import { SettingType } from "./SettingType.ts";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const SettingsDialog = lazyComponent(async () => (await import("./SettingsDialog.tsx")).SettingsDialog);

const requests = new Emitter<{ show: [type?: SettingType] }>();

/** @param type Without it, the dialog shows the section at which it was last closed. */
export function showSettings(type?: SettingType): void {
  requests.emit("show", type);
}

/** The signed-in user's one settings dialog, which is loaded when it is first asked for. */
export function SettingsHost() {
  const [open, setOpen] = useState<boolean>();
  const [type, setType] = useState<SettingType>(SettingType.ACCOUNT);
  const [showTemplatesView, setShowTemplatesView] = useState(false);

  useEffect(
    () =>
      requests.on("show", (wanted) => {
        if (wanted) setType(wanted);
        setOpen(true);
      }),
    [],
  );
  useEffect(
    () =>
      addMainProcessEventListener("menuItemClicked", (id) => {
        if (id === "menu.preferences") showSettings();
      }),
    [],
  );
  useEffect(
    () =>
      addShowTemplatesListener((fromDocGuid) => {
        if (fromDocGuid) return;
        showSettings(SettingType.PREFERENCE);
        setShowTemplatesView(true);
      }),
    [],
  );

  const closeTemplates = (done: boolean) => {
    setShowTemplatesView(false);
    if (done) setOpen(false);
  };

  if (open === undefined) return null;
  return (
    <>
      <SettingsDialog open={open} type={type} onTypeChange={setType} onClose={() => setOpen(false)} />
      {showTemplatesView && <LazyTemplatesDialog onClose={closeTemplates} />}
    </>
  );
}
