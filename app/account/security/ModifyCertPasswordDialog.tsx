import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import type { InputErrorOptions } from "../../uikit/controls/InputError.tsx";
import { toast } from "../../uikit/notices/toast.ts";
import { FormDialog, FormField } from "../../uikit/dialogs/FormDialog.tsx";
import { findCertPasswordFault } from "../../viewkit/certPasswordRules.ts";

/** Changes the password and the hint of the personal certificate. The notes stay as they are. */
export function ModifyCertPasswordDialog({ storedHint, onClose }: { storedHint: string; onClose: () => void }) {
  const store = useAppStore();
  const text = useText();
  const [oldPassword, setOldPassword] = useState("");
  const [password, setPassword] = useState("");
  const [again, setAgain] = useState("");
  const [hint, setHint] = useState(storedHint);
  const [failure, setFailure] = useState<InputErrorOptions>();
  const [shownFault, setShownFault] = useState<InputErrorOptions>();
  const fault = findCertPasswordFault(password, again, oldPassword);

  const showFault = () => setShownFault(fault && { helperText: text(fault) });
  /** On the way down the form an empty confirmation is no mistake yet. */
  const showFaultIfTyped = again ? showFault : undefined;

  const change = async () => {
    try {
      const { certApi, kb } = await store.requireUser().getPersonalKbService();
      await certApi.updateCertPassword(oldPassword, password, hint.trim() || undefined);
      store.setCertPassword(kb.kbGuid, password);
      void toast.success(text("setting.updatedSuccess"));
      onClose();
    } catch (error) {
      setFailure({ helperText: describeFailure(error) });
    }
  };

  return (
    <FormDialog titleId="user.modify.cert" canCommit={!fault} onCommit={change} onClose={onClose}>
      <FormField
        autoFocus
        type="password"
        labelId="user.cert.originPassword"
        value={oldPassword}
        error={failure}
        onBlur={showFaultIfTyped}
        onChange={(typed) => {
          setOldPassword(typed);
          setFailure(undefined);
        }}
      />
      <FormField
        type="password"
        labelId="user.cert.newPassword"
        value={password}
        onBlur={showFaultIfTyped}
        onChange={setPassword}
      />
      <FormField
        type="password"
        labelId="user.cert.newPasswordAgain"
        value={again}
        error={fault && shownFault}
        onBlur={showFault}
        onChange={(typed) => {
          setAgain(typed);
          setShownFault(undefined);
        }}
      />
      <FormField labelId="user.cert.hint" value={hint} onChange={setHint} />
    </FormDialog>
  );
}
