import { useState } from "react";
import type { UserServices } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { KEY_LOGIN_AGAIN, LocalStore } from "../../store/localStore.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { SettingInfo } from "../../uikit/dialogs/settingKit.tsx";
import { toast } from "../../uikit/notices/toast.ts";
import { isPlaceholderEmail, validateEmail } from "../../uikit/inputs/contactRules.ts";
import { Refusal, toastFailure } from "../../uikit/notices/failures.ts";
import { FormDialog, FormField } from "../../uikit/dialogs/FormDialog.tsx";
import { signOut } from "../signOut.ts";

/** Sets or replaces the address with which the user signs in, and then signs them out. */
export function ChangeEmailDialog({ user, onClose }: { user: UserServices; onClose: () => void }) {
  const store = useAppStore();
  const text = useText();
  const [password, setPassword] = useState("");
  const [typedEmail, setTypedEmail] = useState("");
  /** Signed in through another site so far, and now chooses a password too. */
  const isFirstPassword = isPlaceholderEmail(user.account.email);

  const change = async () => {
    const email = typedEmail.trim();
    if (!password.trim()) return void toast.error(text("setting.errorPasswordEmpty"));
    if (!email) return void toast.error(text("setting.errorEmailEmpty"));
    if (!validateEmail(email)) return void toast.error(text("setting.errorEmailValid"));
    try {
      // An existing password goes as it was typed: it may well end in a blank.
      if (isFirstPassword) await user.userApi.bindAccount(email, password.trim());
      else await user.userApi.changeAccount(email, password);
    } catch (failure) {
      return toastFailure(failure, "error.updateEmail", { [Refusal.UserExists]: "error.userExists" });
    }
    void toast.success(text("setting.updatedEmailSuccess"));
    LocalStore.set(KEY_LOGIN_AGAIN, user.account.userGuid);
    await signOut(store, true);
  };

  return (
    <FormDialog
      titleId="setting.changeEmail"
      canCommit={!!password && !!typedEmail}
      onCommit={change}
      onClose={onClose}
    >
      <SettingInfo id="setting.updatedEmailInfo" />
      <FormField
        autoFocus
        type="password"
        labelId="setting.password"
        inputProps={{ autoComplete: isFirstPassword ? "new-password" : "current-password" }}
        value={password}
        onChange={setPassword}
      />
      <FormField labelId="setting.Email" value={typedEmail} onChange={setTypedEmail} />
    </FormDialog>
  );
}
