import { useState } from "react";
import { OrvSdkError, ServerCode, type UserServices } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { DialogSettingInfo } from "../../uikit/dialogs/settingKit.tsx";
import { toast } from "../../uikit/notices/toast.ts";
import { toastFailure } from "../../uikit/notices/failures.ts";
import { FormDialog, FormField } from "../../uikit/dialogs/FormDialog.tsx";

const MIN_LENGTH = 6;

export function ChangePasswordDialog({ user, onClose }: { user: UserServices; onClose: () => void }) {
  const store = useAppStore();
  const text = useText();
  const [oldPassword, setOldPassword] = useState("");
  const [typed, setTyped] = useState("");
  const [again, setAgain] = useState("");
  const [refused, setRefused] = useState(false);

  const change = async () => {
    const password = typed.trim();
    if (oldPassword.length < MIN_LENGTH) return void toast.error(text("setting.errorOldPassword"));
    if (password.length < MIN_LENGTH) return void toast.error(text("setting.errorNewPassword"));
    if (again.trim() !== password) return void toast.error(text("setting.errorConfirmPassword"));
    await user.userApi.changePassword(oldPassword, password);
    await store.reloadAccount();
    void toast.success(text("setting.updatedSuccess"));
    onClose();
  };

  return (
    <FormDialog
      titleId="setting.updatedPassword"
      canCommit={!!oldPassword && !!typed && !!again}
      onCommit={() =>
        change().catch((failure: unknown) => {
          setRefused(OrvSdkError.from(failure).code === ServerCode.Password);
          toastFailure(failure);
        })
      }
      onClose={onClose}
    >
      <FormField
        autoFocus
        type="password"
        labelId="setting.oldPassword"
        inputProps={{ autoComplete: "current-password" }}
        value={oldPassword}
        error={refused ? {} : undefined}
        onChange={(password) => {
          setOldPassword(password);
          setRefused(false);
        }}
      />
      <FormField
        type="password"
        labelId="setting.newPassword"
        inputProps={{ autoComplete: "new-password" }}
        value={typed}
        onChange={setTyped}
      />
      <FormField
        type="password"
        labelId="setting.confirmPassword"
        inputProps={{ autoComplete: "new-password" }}
        value={again}
        onChange={setAgain}
      />
      <DialogSettingInfo id="setting.passwordInfo" />
    </FormDialog>
  );
}
