import { useState } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import type { ConfirmOptions } from "../dialogs/ConfirmDialog.tsx";
import { useConfirmDialog } from "../dialogs/useConfirmDialog.ts";
import { toastOnError } from "./toast.ts";

/** For a control that waits for its work: it is busy meanwhile and starts nothing else. A failure is shown. */
export function useRequest() {
  const [busy, setBusy] = useState(false);
  const run = (work: () => Promise<unknown>, failureId?: MessageId): void => {
    if (busy) return;
    setBusy(true);
    toastOnError(
      work().finally(() => setBusy(false)),
      failureId,
    );
  };
  return { busy, run };
}

/** Asks first, then does the work with the dialog busy. A failure is shown, and the question stays for another try. */
export function useConfirmedRequest() {
  const confirm = useConfirmDialog();
  return (question: ConfirmOptions, work: () => Promise<unknown>, failureId?: MessageId): void =>
    confirm.show({
      ...question,
      onConfirmation() {
        confirm.setLoading(true);
        const done = work().then(confirm.close);
        toastOnError(
          done.finally(() => confirm.setLoading(false)),
          failureId,
        );
      },
    });
}
