import type { ReactNode } from "react";
import { Logger } from "../../../base/index.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { formatText } from "../../texts/intl.ts";
import { showSnackbar } from "./bus.ts";
import { describeFailure } from "./describeFailure.ts";
import { TransitionDown } from "./transitions.tsx";

function showToast(message: ReactNode, variant: "success" | "warning" | "error") {
  return showSnackbar(message, {
    type: "toast",
    variant,
    anchorOrigin: { vertical: "top", horizontal: "center" },
    TransitionComponent: TransitionDown,
    autoHideDuration: 3000,
  });
}

/** A pill at the top centre that hides itself. */
export const toast = {
  success: (message: ReactNode) => showToast(message, "success"),
  warn: (message: ReactNode) => showToast(message, "warning"),
  error: (message: ReactNode) => showToast(message, "error"),
};

/** Lets work run on its own. A failure is logged and shown: as the text `id` with its "{message}", else as it is. */
export function toastOnError(work: Promise<unknown>, id?: MessageId): void {
  work.catch((err: unknown) => {
    Logger.error(id ?? "operation failed", { err });
    const message = describeFailure(err);
    void toast.error(id ? formatText(id, { message }) : message);
  });
}
