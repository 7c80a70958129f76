import { useState } from "react";
import type { UserServices } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { SettingInfo } from "../../uikit/dialogs/settingKit.tsx";
import { toast } from "../../uikit/notices/toast.ts";
import { toastFailure } from "../../uikit/notices/failures.ts";
import { FormDialog, FormField } from "../../uikit/dialogs/FormDialog.tsx";
import { signOut } from "../signOut.ts";

export function DeleteAccountDialog({ user, onClose }: { user: UserServices; onClose: () => void }) {
  const store = useAppStore();
  const text = useText();
  const [password, setPassword] = useState("");
  const { email, mobile, userId } = user.account;

  const deleteAccount = async () => {
    try {
      await user.userApi.deleteAccount(email || mobile || userId, password);
    } catch (failure) {
      return toastFailure(failure, "error.deleteAccount");
    }
    void toast.success(text("setting.deleteAccountSuccess"));
    await signOut(store, true);
  };

  return (
    <FormDialog titleId="setting.deleteAccountTitle" canCommit={!!password} onCommit={deleteAccount} onClose={onClose}>
      {email && <SettingInfo content={`${text("setting.Email")}: ${email}`} />}
      {mobile && <SettingInfo content={`${text("setting.phone")}: ${mobile}`} />}
      <FormField
        autoFocus
        type="password"
        labelId="setting.verifyAccount"
        inputProps={{ autoComplete: "current-password" }}
        value={password}
        onChange={setPassword}
      />
    </FormDialog>
  );
}
