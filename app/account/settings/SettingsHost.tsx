import { lazy, Suspense, useEffect, useState } from "react";
import { Emitter } from "../../../base/index.ts";
import { addMainProcessEventListener } from "../../store/eventBus.ts";
import { SettingType } from "./SettingType.ts";

const SettingsDialog = lazy(async () => ({ default: (await import("./SettingsDialog.tsx")).SettingsDialog }));

const requests = new Emitter<{ show: [type?: SettingType] }>();

/** @param type Without it, the dialog shows the section at which it was last closed. */
export function showSettings(type?: SettingType): void {
  requests.emit("show", type);
}

/** The signed-in user's one settings dialog, which is loaded when it is first asked for. */
export function SettingsHost() {
  const [open, setOpen] = useState<boolean>();
  const [type, setType] = useState<SettingType>(SettingType.ACCOUNT);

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

  if (open === undefined) return null;
  return (
    <Suspense>
      <SettingsDialog open={open} type={type} onTypeChange={setType} onClose={() => setOpen(false)} />
    </Suspense>
  );
}
