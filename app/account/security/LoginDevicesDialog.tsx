import IconButton from "@mui/material/IconButton";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import { Ellipsis, Info } from "lucide-react";
import { useCallback, useEffect, useState } from "react";
import type { LoginDevice, UserApi } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { KEY_ORV_DEVICE_ID, LocalStore } from "../../store/localStore.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { StyledTooltip } from "../../uikit/controls/StyledTooltip.tsx";
import { SettingDialog } from "../../uikit/dialogs/SettingDialog.tsx";
import { SettingInfo, SettingText } from "../../uikit/dialogs/settingKit.tsx";
import { useConfirmDialog } from "../../uikit/dialogs/useConfirmDialog.ts";
import { toastFailure } from "../../uikit/notices/failures.ts";
import { InlineNameEditor } from "../InlineNameEditor.tsx";
import { signOut } from "../signOut.ts";
import { describeLastLogin } from "./describeLastLogin.ts";

const oneLine = { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" } as const;

const List = styled("ul")(({ theme }) => ({
  maxHeight: 440,
  margin: "12px 0 0",
  padding: 0,
  overflowY: "auto",
  scrollbarWidth: "thin",
  fontSize: 14,
  "& li": { display: "block", padding: "8px 0", borderTop: `1px solid ${theme.borderColor.settingDivider}` },
  "& .row": { display: "flex", alignItems: "center", gap: 6, minHeight: 32 },
  "& .name": { maxWidth: 200, ...oneLine },
  "& .last-login": { color: theme.color.infoText, fontSize: 12, ...oneLine },
}));

interface DeviceItemProps {
  device: LoginDevice;
  onRename: (name: string) => Promise<void>;
  onDelete: () => void;
}

function DeviceItem({ device, onRename, onDelete }: DeviceItemProps) {
  const text = useText();
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [renaming, setRenaming] = useState(false);
  const lastLogin = describeLastLogin(device);

  const choose = (action: () => void) => () => {
    setAnchor(null);
    action();
  };

  return (
    <li>
      {renaming ? (
        <InlineNameEditor
          label={text("setting.changeLoginDeviceName")}
          name={device.deviceName}
          onCommit={onRename}
          onFailure={(failure) => toastFailure(failure, "setting.errorChangeDeviceName")}
          onClose={() => setRenaming(false)}
        />
      ) : (
        <div className="row">
          <span className="name">{device.deviceName}</span>
          {device.deviceType && (
            <StyledTooltip title={device.deviceType}>
              <Info role="img" size={14} opacity={0.6} />
            </StyledTooltip>
          )}
          <IconButton
            aria-label={text("setting.loginDeviceActions")}
            aria-haspopup="menu"
            size="small"
            sx={{ marginLeft: "auto" }}
            onClick={({ currentTarget }) => setAnchor(currentTarget)}
          >
            <Ellipsis size={18} />
          </IconButton>
          <Menu open={anchor !== null} anchorEl={anchor} onClose={() => setAnchor(null)}>
            <MenuItem onClick={choose(() => setRenaming(true))}>{text("setting.changeLoginDeviceName")}</MenuItem>
            <MenuItem sx={(theme) => ({ color: theme.color.error })} onClick={choose(onDelete)}>
              {text("setting.deleteLoginDevice")}
            </MenuItem>
          </Menu>
        </div>
      )}
      <div className="last-login" title={lastLogin}>
        {lastLogin}
      </div>
    </li>
  );
}

/** The devices that the account trusts. Deleting the one in use signs the user out. */
export function LoginDevicesDialog({ userApi, onClose }: { userApi: UserApi; onClose: () => void }) {
  const store = useAppStore();
  const confirm = useConfirmDialog();
  const [devices, setDevices] = useState<LoginDevice[]>();

  const read = useCallback(
    () =>
      userApi
        .getLoginDevices(LocalStore.get(KEY_ORV_DEVICE_ID) ?? "")
        .then((list) => setDevices(Array.isArray(list) ? list : []), toastFailure),
    [userApi],
  );
  useEffect(() => void read(), [read]);

  const deleteDevice = async ({ id, isCurrentDevice }: LoginDevice) => {
    confirm.setLoading(true);
    try {
      await userApi.deleteLoginDevice(id);
    } catch (failure) {
      confirm.setLoading(false);
      return toastFailure(failure, "setting.errorDeleteDevice");
    }
    confirm.close();
    await (isCurrentDevice ? signOut(store, true) : read());
  };

  const askToDelete = (device: LoginDevice) =>
    confirm.show({
      titleId: "device.deleteConfirmTitle",
      contentId: "device.deleteContent",
      confirmationId: "device.deleteConfirmDelete",
      dangerousConfirm: true,
      onConfirmation: () => void deleteDevice(device),
    });

  return (
    <SettingDialog open disableFooterButton titleId="title.loginDeviceList" onClose={onClose}>
      <SettingInfo id="info.loginDeviceList" />
      <List>
        {devices?.map((device) => (
          <DeviceItem
            key={device.id}
            device={device}
            onRename={(name) => userApi.changeLoginDeviceName(device.id, name).then(read)}
            onDelete={() => askToDelete(device)}
          />
        ))}
      </List>
      {devices?.length === 0 && <SettingText id="info.noLoginDevice" />}
    </SettingDialog>
  );
}
