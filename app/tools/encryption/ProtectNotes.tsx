import { useEffect, useEffectEvent, useState } from "react";
import type { DocEntity, KbServices } from "../../../sdk/index.ts";
import { CreateCertDialog } from "../../account/security/CreateCertDialog.tsx";
import { useText } from "../../store/i18n/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { CertPasswordPrompt } from "./CertPasswordPrompt.tsx";
import { availableCert, decryptDocs, describeCertFailure, encryptDocs } from "./noteProtection.ts";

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
  const text = useText();
  const [asking, setAsking] = useState<"certificate" | "password" | undefined>(
    type === "decrypt" ? "password" : undefined,
  );

  const fail = (error: unknown) => {
    void toast.error(describeCertFailure(text, error));
    onClose();
  };

  const encrypt = async (withoutCertificate: () => void) => {
    if (!availableCert(await kb.certApi.getCert())) return withoutCertificate();
    const password = store.getCertPassword(kb.kb.kbGuid);
    if (!password) return setAsking("password");
    // It may have been changed on another device; the prompt says what else is wrong.
    await encryptDocs(kb, notes, password).then(onClose, () => setAsking("password"));
  };

  const start = useEffectEvent(() => {
    if (type === "encrypt") encrypt(() => setAsking("certificate")).catch(fail);
  });
  useEffect(() => start(), []);

  const afterCertificate = () => {
    setAsking(undefined);
    encrypt(onClose).catch(fail);
  };

  return (
    <>
      <CreateCertDialog open={asking === "certificate"} onClose={afterCertificate} />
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
