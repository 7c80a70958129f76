import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import type { InputErrorOptions } from "../../uikit/controls/InputError.tsx";
import { SettingInfo, SettingLabel } from "../../uikit/dialogs/settingKit.tsx";
import { toastFailure } from "../../uikit/notices/failures.ts";
import { FormDialog, FormField } from "../../uikit/dialogs/FormDialog.tsx";
import { findCertPasswordFault } from "../../viewkit/certPasswordRules.ts";

interface CreateCertFormProps {
  /** Gets the password of the new certificate, or nothing when none was made. */
  onClose: (password?: string) => void;
}

function CreateCertForm({ onClose }: CreateCertFormProps) {
  const store = useAppStore();
  const text = useText();
  const [password, setPassword] = useState("");
  const [again, setAgain] = useState("");
  const [hint, setHint] = useState("");
  const [shownFault, setShownFault] = useState<InputErrorOptions>();
  const fault = findCertPasswordFault(password, again);

  const create = async () => {
    const { certApi } = await store.requireUser().getPersonalKbService();
    await certApi.initCert(password, hint.trim() || undefined);
    onClose(password);
  };

  return (
    <FormDialog
      titleId="user.init.cert"
      commitId="button.create.cert"
      canCommit={!fault}
      onCommit={() => create().catch(toastFailure)}
      onClose={() => onClose()}
    >
      <div>
        <SettingLabel id="user.create.cert" />
        <SettingInfo id="user.cert.content" />
      </div>
      <FormField autoFocus type="password" labelId="user.cert.password" value={password} onChange={setPassword} />
      <FormField
        type="password"
        labelId="user.cert.passwordAgain"
        value={again}
        error={fault && shownFault}
        onBlur={() => setShownFault(fault && { helperText: text(fault) })}
        onChange={(typed) => {
          setAgain(typed);
          setShownFault(undefined);
        }}
      />
      <FormField labelId="user.cert.hint" value={hint} onChange={setHint} />
    </FormDialog>
  );
}

/** Makes the certificate with which the notes of the personal knowledge base are encrypted. */
export function CreateCertDialog({ open, onClose }: CreateCertFormProps & { open: boolean }) {
  return open && <CreateCertForm onClose={onClose} />;
}
