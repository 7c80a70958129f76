import { useState } from "react";
import type { UserApi } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import type { InputErrorOptions } from "../../uikit/controls/InputError.tsx";
import { DialogSettingInfo } from "../../uikit/dialogs/settingKit.tsx";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { FormDialog, FormField } from "../../uikit/dialogs/FormDialog.tsx";

const MIN_LENGTH = 6;

export const PasswordDialogType = { Set: 1, Modify: 2, Close: 3 } as const;
export type PasswordDialogType = (typeof PasswordDialogType)[keyof typeof PasswordDialogType];

/** Of each mode the title, and the label of each field that it has. */
const MODES = {
  [PasswordDialogType.Set]: {
    titleId: "appLock.password.setting",
    fields: [
      ["lock", "title.password.input"],
      ["again", "title.password.confirm"],
    ],
  },
  [PasswordDialogType.Modify]: {
    titleId: "appLock.password.modify",
    fields: [
      ["account", "title.account.password"],
      ["lock", "appLock.password.new"],
      ["again", "title.password.confirm"],
    ],
  },
  [PasswordDialogType.Close]: { titleId: "appLock.close", fields: [["account", "title.account.password"]] },
} as const;

interface AppLockPasswordDialogProps {
  userApi: UserApi;
  type: PasswordDialogType;
  onClose: (ok: boolean, newPassword?: string) => void;
}

/** Asks for a new lock password. Changing or ending a lock takes the account's password, so it may be forgotten. */
export function AppLockPasswordDialog({ userApi, type, onClose }: AppLockPasswordDialogProps) {
  const text = useText();
  const [typed, setTyped] = useState({ account: "", lock: "", again: "" });
  const [errors, setErrors] = useState<Partial<Record<keyof typeof typed, InputErrorOptions>>>({});
  const { titleId, fields } = MODES[type];
  const setsPassword = type !== PasswordDialogType.Close;

  const commit = async () => {
    if (setsPassword && typed.lock.trim().length < MIN_LENGTH)
      return setErrors({ lock: { helperText: text("error.passwordTooShort") } });
    if (typed.lock !== typed.again) return setErrors({ again: { helperText: text("error.password.notSame") } });
    try {
      if (type !== PasswordDialogType.Set) await userApi.verifyPassword(typed.account);
    } catch (failure) {
      return setErrors({ account: { helperText: describeFailure(failure) } });
    }
    onClose(true, setsPassword ? typed.lock : undefined);
  };

  return (
    <FormDialog
      titleId={titleId}
      canCommit={fields.every(([name]) => typed[name])}
      onCommit={commit}
      onClose={() => onClose(false)}
    >
      {fields.map(([name, labelId], index) => (
        <FormField
          key={name}
          autoFocus={index === 0}
          type="password"
          labelId={labelId}
          inputProps={name === "account" ? { autoComplete: "current-password" } : undefined}
          value={typed[name]}
          error={errors[name]}
          onChange={(value) => {
            setTyped({ ...typed, [name]: value });
            setErrors({});
          }}
        />
      ))}
      {setsPassword && <DialogSettingInfo id="setting.passwordInfo" />}
    </FormDialog>
  );
}
