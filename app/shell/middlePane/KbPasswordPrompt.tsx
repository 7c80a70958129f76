import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import type { KbEntity } from "../../../sdk/index.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { TeamCertDialog } from "../../viewkit/TeamCertDialog.tsx";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { InputDialog } from "../../uikit/inputs/InputDialog.tsx";

interface KbPasswordPromptProps {
  open: boolean;
  kb: KbEntity;
  /** The password is right, and the store holds it. */
  onOK: (password: string) => void;
  onCancel: () => void;
}

/** Asks for the certificate password without which an encrypted knowledge base takes no new note. */
export const KbPasswordPrompt = observer(function KbPasswordPrompt({
  open,
  kb,
  onOK,
  onCancel,
}: KbPasswordPromptProps) {
  const store = useAppStore();
  const text = useText();

  const [lacksCert, setLacksCert] = useState(false);
  useEffect(() => {
    if (!open || !kb.bizGuid) return;
    const reading = getNoteKbServices(store, kb).certApi.getCert();
    logFailure(
      reading.then((cert) => setLacksCert(!cert)),
      "Failed to read the certificate",
    );
  }, [store, kb, open]);

  const check = async (password: string) => {
    try {
      await getNoteKbServices(store, kb).certApi.checkPassword(password);
    } catch (cause) {
      throw new Error(text("queryKbPassword.invalidPassword"), { cause });
    }
    store.setCertPassword(kb.kbGuid, password);
    onOK(password);
  };

  if (open && lacksCert) return <TeamCertDialog kb={kb} onDone={onOK} onClose={onCancel} />;
  return (
    <InputDialog
      open={open}
      title={text("queryKbPassword.title")}
      description={text("queryKbPassword.description", { name: store.kbs?.getKbName(text, kb.kbGuid) ?? "" })}
      inputProps={{ autoFocus: true, type: "password", placeholder: text("queryKbPassword.inputPasswordPlaceholder") }}
      onOK={check}
      onCancel={onCancel}
    />
  );
});
