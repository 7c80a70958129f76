import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { containerHelper, type UserServices } from "../../../sdk/index.ts";
import { getDeviceName, getDeviceType } from "./deviceInfo.ts";
import { useText } from "../../texts/useText.ts";
import { KEY_ORV_DEVICE_ID, LocalStore } from "../../store/localStore.ts";
import { Loading } from "../../uikit/controls/Loading.tsx";
import { SettingInfo } from "../../uikit/dialogs/settingKit.tsx";
import { StyledSwitch } from "../../uikit/inputs/StyledSwitch.tsx";
import { verifiedChannels } from "../../uikit/inputs/contactRules.ts";
import { toastFailure } from "../../uikit/notices/failures.ts";
import { FormDialog } from "../../uikit/dialogs/FormDialog.tsx";
import { EmailLine, MobileLine } from "../profile/contactLines.tsx";
import { LinkButton, SettingGroup, SettingLine } from "../settings/settingControls.tsx";
import { LoginDevicesDialog } from "./LoginDevicesDialog.tsx";

const Warning = styled(SettingInfo)(({ theme }) => ({ color: theme.palette.mode === "dark" ? "#FFB74D" : "#A85A00" }));
const Contacts = styled("div")({
  "&& .label": { width: "100%" },
  "&& button": { opacity: 1 },
  display: "grid",
  gap: 12,
});

interface OpenLoginSecAuthDialogProps {
  user: UserServices;
  onConfirm: () => Promise<void>;
  onClose: () => void;
}

/** Shows where the codes will go, while that can still be put right. */
function OpenLoginSecAuthDialog({ user, onConfirm, onClose }: OpenLoginSecAuthDialogProps) {
  return (
    <FormDialog
      titleId="title.openLoginSecAuth"
      commitId="setting.openLoginSecAuth"
      canCommit
      onCommit={onConfirm}
      onClose={onClose}
    >
      <SettingInfo id="info.openLoginSecAuth" />
      <Contacts>
        <MobileLine user={user} noneId="info.Unbound" />
        <EmailLine user={user} noneId="info.Unbound" />
      </Contacts>
    </FormDialog>
  );
}

/** Two-step verification, and the devices that it lets in without a code. */
export const SecondFactorGroup = observer(function SecondFactorGroup({ user }: { user: UserServices }) {
  const text = useText();
  const { userApi } = user;
  const [on, setOn] = useState<boolean>();
  const [dialog, setDialog] = useState<"confirm" | "devices">();
  const verified = verifiedChannels(user.account).length > 0;
  const close = () => setDialog(undefined);

  useEffect(() => {
    userApi.isSecurityLoginOpened().then(
      (opened) => setOn(Boolean(opened)),
      (failure: unknown) => {
        setOn(false);
        toastFailure(failure, "setting.errorCheckIsSecureLoginOpen");
      },
    );
  }, [userApi]);

  const storedDeviceId = () => LocalStore.get(KEY_ORV_DEVICE_ID) ?? "";

  const turnOff = () =>
    userApi.switchSecurityLogin(false, storedDeviceId()).then(
      () => setOn(false),
      (failure: unknown) => toastFailure(failure, "setting.errorCloseLoginSecAuth"),
    );

  const turnOn = async () => {
    try {
      const { deviceId } = await userApi.switchSecurityLogin(true, storedDeviceId(), getDeviceName(), getDeviceType());
      if (typeof deviceId === "string") {
        LocalStore.set(KEY_ORV_DEVICE_ID, deviceId);
        // Or the next silent sign-in of this run would come from an unknown device.
        containerHelper.setDeviceId(deviceId);
      }
      setOn(true);
      close();
    } catch (failure) {
      toastFailure(failure, "setting.errorOpenLoginSecAuth");
    }
  };

  const control =
    on === undefined ? (
      <Loading size={20} />
    ) : (
      <StyledSwitch
        size="small"
        checked={on}
        disabled={!on && !verified}
        slotProps={{ input: { role: "switch", "aria-label": text("setting.LoginSecondaryAuth") } }}
        onChange={() => (on ? void turnOff() : setDialog("confirm"))}
      />
    );

  return (
    <SettingGroup titleId="setting.LoginSecondaryAuth" beside={control}>
      <SettingInfo id="setting.LoginSecondaryAuthContent" />
      {!verified && <Warning id="warning:LoginSecondaryAuthAccountNotVerified" />}
      <SettingLine>
        <LinkButton onClick={() => setDialog("devices")}>{text("setting.LoginDevices")}</LinkButton>
      </SettingLine>
      {dialog === "confirm" && <OpenLoginSecAuthDialog user={user} onConfirm={turnOn} onClose={close} />}
      {dialog === "devices" && <LoginDevicesDialog userApi={userApi} onClose={close} />}
    </SettingGroup>
  );
});
