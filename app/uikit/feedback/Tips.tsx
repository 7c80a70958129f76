import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { X } from "lucide-react";
import type { SnackbarKey } from "notistack";
import type { ReactNode } from "react";
import { formatText } from "../../texts/intl.ts";
import { closeSnackbar, showSnackbar, type SnackbarOptions } from "../notices/bus.ts";
import { TransitionDown } from "../notices/transitions.tsx";

const AUTO_CLOSE_MS = 5000;

const Closable = styled("div")({
  display: "flex",
  flex: 1,
  alignItems: "flex-start",
  justifyContent: "space-between",
  gap: 16,
  "& > button": { width: 24, height: 24, marginBlock: -2 },
});

interface TipsOptions extends SnackbarOptions {
  autoClose?: boolean;
  showCloseButton?: boolean;
  /** Called by the close button; the caller then closes the notice itself. */
  onClose?: () => void;
}

function tipsOf(variant: "warning" | "info" | "error") {
  return (content: ReactNode, { autoClose = true, showCloseButton, onClose, ...options }: TipsOptions = {}) => {
    const close = onClose ?? (() => void shown.then(closeSnackbar));
    const closable = (
      <Closable>
        <div>{content}</div>
        <IconButton disableRipple color="inherit" aria-label={formatText("dialog.close")} onClick={close}>
          <X size={16} />
        </IconButton>
      </Closable>
    );
    const shown: Promise<SnackbarKey> = showSnackbar(showCloseButton ? closable : content, {
      type: "tips",
      variant,
      anchorOrigin: { vertical: "top", horizontal: "center" },
      TransitionComponent: TransitionDown,
      ...(autoClose ? { autoHideDuration: AUTO_CLOSE_MS } : { persist: true }),
      ...options,
    });
    return shown;
  };
}

/** A coloured bar at the top of the window. Each function resolves to the notice's key. */
export const Tips = { warn: tipsOf("warning"), info: tipsOf("info"), error: tipsOf("error") };
