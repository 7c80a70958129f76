import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import type { UserServices } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import type { AppLockData } from "../../store/settings/displaySettings.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { SettingButton, SettingCheckbox, SettingInfo, SettingText } from "../../uikit/dialogs/settingKit.tsx";
import { StyledSwitch } from "../../uikit/inputs/StyledSwitch.tsx";
import { toast, toastOnError } from "../../uikit/notices/toast.ts";
import { SettingGroup, SettingLine, SettingSelect } from "../settings/settingControls.tsx";
import { setLockListed } from "./AppLock.ts";
import { AppLockPasswordDialog, PasswordDialogType } from "./AppLockPasswordDialog.tsx";
import { genLockerAESPassword } from "./genLockerAESPassword.ts";

const IDLE_MINUTES = [5, 10, 15, 20, 30];
const MOBILE_IDLE_MINUTES = [0, 1, ...IDLE_MINUTES];
const TIMER_TEXT_IDS = ["setting.appLock.timer.immediately", "setting.appLock.timer.oneMin"] as const;

/** The settings of the app lock. Turning it off keeps its password for the next time. */
export const AppLockGroup = observer(function AppLockGroup({ user }: { user: UserServices }) {
  const { display } = useAppStore();
  const text = useText();
  const [dialog, setDialog] = useState<PasswordDialogType>();
  const { open, checkOperation, timer, password } = display.appLockData;
  const { userGuid } = user.account;
  const { isMobile } = window.orvApp;
  useEffect(() => setLockListed(userGuid, open), [userGuid, open]);

  const change = (changes: Partial<AppLockData>) => display.updateAppLockerInfo({ ...display.appLockData, ...changes });

  const toggle = () => {
    if (open) setDialog(PasswordDialogType.Close);
    else if (password === null) setDialog(PasswordDialogType.Set);
    else change({ open: true });
  };

  const setPassword = async (newPassword: string) => {
    change({ open: true, password: await genLockerAESPassword(userGuid, newPassword) });
    void toast.success(text("success.appLock.setting"));
  };

  const endDialog = (ok: boolean, newPassword?: string) => {
    setDialog(undefined);
    if (newPassword !== undefined) toastOnError(setPassword(newPassword), "error.appLock.setting");
    else if (ok) change({ open: false });
  };

  const input = { role: "switch", "aria-label": text("setting.appLock") };
  return (
    <SettingGroup
      titleId="setting.appLock"
      beside={<StyledSwitch size="small" checked={open} slotProps={{ input }} onChange={toggle} />}
    >
      <SettingInfo id={isMobile ? "setting.appLock.mobile.info" : "setting.appLock.info"} />
      <SettingLine>
        {!isMobile && (
          <SettingCheckbox
            labelId="setting.appLock.info.checkOperation"
            disabled={!open}
            value={checkOperation}
            onChange={(checked) => change({ checkOperation: checked })}
          />
        )}
        <SettingSelect
          labelId="setting.appLock.info.checkOperation"
          minWidth={120}
          disabled={!open || !checkOperation}
          options={isMobile ? MOBILE_IDLE_MINUTES : IDLE_MINUTES}
          optionText={(min) => text(TIMER_TEXT_IDS[min] ?? "setting.appLock.timer", { min })}
          value={timer}
          onChange={(minutes) => change({ timer: minutes })}
        />
      </SettingLine>
      {open && (
        <SettingLine>
          <SettingText id="appLock.on" />
          <SettingButton id="appLock.password.modify" onClick={() => setDialog(PasswordDialogType.Modify)} />
        </SettingLine>
      )}
      {dialog && <AppLockPasswordDialog userApi={user.userApi} type={dialog} onClose={endDialog} />}
    </SettingGroup>
  );
});
