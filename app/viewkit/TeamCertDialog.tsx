import { useState } from "react";
import type { KbEntity } from "../../sdk/index.ts";
import { useAppStore } from "../store/useAppStore.ts";
import { useText } from "../texts/useText.ts";
import type { InputErrorOptions } from "../uikit/controls/InputError.tsx";
import { FormDialog, FormField } from "../uikit/dialogs/FormDialog.tsx";
import { SettingInfo } from "../uikit/dialogs/settingKit.tsx";
import { describeFailure } from "../uikit/notices/describeFailure.ts";
import { findCertPasswordFault } from "./certPasswordRules.ts";
import { getNoteKbServices } from "./noteKb.ts";

interface TeamCertDialogProps {
  kb: Pick<KbEntity, "kbGuid">;
  /** The store holds the new password already. */
  onDone: (password: string) => void;
  onClose: () => void;
}

/** A member's first step in an encrypted group: with the team's password they set one of their own. */
export function TeamCertDialog({ kb, onDone, onClose }: TeamCertDialogProps) {
  const store = useAppStore();
  const text = useText();
  const [teamPassword, setTeamPassword] = useState("");
  const [password, setPassword] = useState("");
  const [again, setAgain] = useState("");
  const [hint, setHint] = useState("");
  const [failure, setFailure] = useState<InputErrorOptions>();
  const fault = findCertPasswordFault(password, again);

  const create = async () => {
    await getNoteKbServices(store, kb).certApi.initCert(password, hint.trim() || undefined, teamPassword);
    store.setCertPassword(kb.kbGuid, password);
    onDone(password);
  };

  return (
    <FormDialog
      titleId="user.init.cert"
      canCommit={teamPassword !== "" && !fault}
      onCommit={() => create().catch((error: unknown) => setFailure({ helperText: describeFailure(error) }))}
      onClose={onClose}
    >
      <SettingInfo id="biz.cert.tip.1" />
      <FormField
        autoFocus
        type="password"
        labelId="biz.cert.teamPassword"
        value={teamPassword}
        error={failure}
        onChange={(typed) => {
          setTeamPassword(typed);
          setFailure(undefined);
        }}
      />
      <FormField type="password" labelId="user.cert.password" value={password} onChange={setPassword} />
      <FormField
        type="password"
        labelId="user.cert.passwordAgain"
        value={again}
        error={fault && again && password ? { helperText: text(fault) } : undefined}
        onChange={setAgain}
      />
      <FormField labelId="user.cert.hint" value={hint} onChange={setHint} />
    </FormDialog>
  );
}
