import type { AccountEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { KEY_ORV_DEVICE_ID, LocalStore } from "../../store/localStore.ts";
import { DialogFrame } from "../../uikit/dialogs/DialogFrame.tsx";
import { completeSignIn } from "./signIn.ts";
import { type VerificationData, VerifyView } from "./VerifyView.tsx";

async function finish(account: AccountEntity, deviceId: string): Promise<void> {
  // First: the server knows the device now, even if binding the user fails.
  LocalStore.set(KEY_ORV_DEVICE_ID, deviceId);
  await completeSignIn(account);
}

interface VerifyDialogProps {
  /** The dialog is open while there is something to verify. */
  data: VerificationData | undefined;
  serverUrl: string;
  onClose: () => void;
}

/** The device verification over the login form. Only its cross closes it, so that a stray key loses no code. */
export function VerifyDialog({ data, serverUrl, onClose }: VerifyDialogProps) {
  const text = useText();
  if (!data) return null;
  return (
    <DialogFrame open width={320} slotProps={{ paper: { "aria-label": text("login.secure.title") } }}>
      <VerifyView data={data} serverUrl={serverUrl} onClose={onClose} onSuccess={finish} />
    </DialogFrame>
  );
}
