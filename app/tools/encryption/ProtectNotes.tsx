import { useEffect, useEffectEvent, useState } from "react";
import type { DocEntity, KbServices } from "../../../sdk/index.ts";
import { TeamCertDialog } from "../../viewkit/TeamCertDialog.tsx";
import { CreateCertDialog } from "./CreateCertDialog.tsx";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { CertPasswordPrompt } from "./CertPasswordPrompt.tsx";
import { availableCert, decryptDocs, encryptDocs } from "./noteProtection.ts";

type Question = "certificate" | "password";

interface ProtectNotesProps {
  type: "encrypt" | "decrypt";
  kb: KbServices;
  notes: readonly DocEntity[];
  anchorPosition: { left: number; top: number };
  onClose: () => void;
}

/** Changes the protection of notes as soon as it is mounted, asking for whatever that takes: certificate, password. */
export function ProtectNotes({ type, kb, notes, anchorPosition, onClose }: ProtectNotesProps) {
  const store = useAppStore();
  const [asking, setAsking] = useState<Question | undefined>(type === "decrypt" ? "password" : undefined);

  const fail = (error: unknown) => {
    void toast.error(describeFailure(error));
    onClose();
  };

  /** @returns What the user has to give first; nothing when the notes are encrypted. */
  const tryToEncrypt = async (): Promise<Question | undefined> => {
    if (!availableCert(await kb.certApi.getCert())) return "certificate";
    const password = store.getCertPassword(kb.kb.kbGuid);
    if (!password) return "password";
    try {
      await encryptDocs(kb, notes, password);
      return undefined;
    } catch {
      // It may have been changed on another device; the prompt says what else is wrong.
      return "password";
    }
  };

  const start = useEffectEvent(() => {
    if (type === "encrypt") tryToEncrypt().then((question) => (question ? setAsking(question) : onClose()), fail);
  });
  useEffect(() => start(), []);

  const afterCertificate = (password?: string) => {
    setAsking(undefined);
    if (password === undefined) onClose();
    else encryptDocs(kb, notes, password).then(onClose, fail);
  };

  return (
    <>
      {asking === "certificate" &&
        (kb.kb.bizGuid ? (
          <TeamCertDialog kb={kb.kb} onDone={afterCertificate} onClose={() => afterCertificate()} />
        ) : (
          <CreateCertDialog open onClose={afterCertificate} />
        ))}
      <CertPasswordPrompt
        open={asking === "password"}
        type={type}
        anchorPosition={anchorPosition}
        callback={(password) => (type === "encrypt" ? encryptDocs : decryptDocs)(kb, notes, password)}
        onClose={onClose}
      />
    </>
  );
}
