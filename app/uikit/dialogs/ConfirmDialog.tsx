import { styled } from "@mui/material/styles";
import { type ReactNode, useId } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { classNames } from "../classNames.ts";
import { DialogFrame } from "./DialogFrame.tsx";
import {
  buttonColors,
  DialogButton,
  DialogCancelButton,
  DialogDetail,
  DialogFooter,
  DialogTitle,
} from "./dialogKit.tsx";

/** Of each pair, the literal wins over the message id. */
export interface ConfirmOptions {
  titleId?: MessageId;
  title?: ReactNode;
  contentId?: MessageId;
  content?: ReactNode;
  cancellationId?: MessageId;
  cancellationText?: ReactNode;
  confirmationId?: MessageId;
  confirmationText?: ReactNode;
  hiddenCancelButton?: boolean;
  dangerousConfirm?: boolean;
  /** For a question that comes up unasked: a key that is held down must not agree. */
  focusCancel?: boolean;
  /** Without it, the cancel button closes the dialog. */
  onCancellation?: () => void;
  /** The dialog stays open until the caller closes it. */
  onConfirmation?: () => void;
  classes?: { cancelButton?: string; confirmButton?: string };
}

interface ConfirmDialogProps extends ConfirmOptions {
  open: boolean;
  loading?: boolean;
  onClose: () => void;
}

const Detail = styled(DialogDetail)({ marginTop: 12 });

const ConfirmButton = styled(DialogButton)(({ theme }) => ({
  ...buttonColors(theme.color.dialogMainButton, theme.backgroundColor.dialogMainButton),
  "&.dangerous": buttonColors(theme.color.dialogMainButton, theme.backgroundColor.dialogDeleteButton),
}));

export function ConfirmDialog({ open, loading = false, onClose, ...options }: ConfirmDialogProps) {
  const [titleElementId, detailElementId] = [useId(), useId()];
  const hasDetail = Boolean(options.content ?? options.contentId);
  return (
    <DialogFrame
      width={400}
      open={open}
      onClose={onClose}
      aria-labelledby={titleElementId}
      aria-describedby={hasDetail ? detailElementId : undefined}
    >
      <DialogTitle elementId={titleElementId} id={options.titleId} title={options.title} />
      {hasDetail && <Detail elementId={detailElementId} id={options.contentId} content={options.content} />}
      <DialogFooter>
        {!options.hiddenCancelButton && (
          <DialogCancelButton
            id={options.cancellationId ?? "dialog.cancel"}
            text={options.cancellationText}
            className={options.classes?.cancelButton}
            loading={loading}
            autoFocus={options.focusCancel}
            onClick={options.onCancellation ?? onClose}
          />
        )}
        <ConfirmButton
          autoFocus={!options.focusCancel}
          id={options.confirmationId ?? "dialog.confirm"}
          text={options.confirmationText}
          className={classNames(options.dangerousConfirm && "dangerous", options.classes?.confirmButton)}
          loading={loading}
          // Enter may still be held down from the button that asks.
          onKeyDown={(event) => event.repeat && event.preventDefault()}
          // The button is still there while the dialog fades out; a double click must not confirm twice.
          onClick={open ? options.onConfirmation : undefined}
        />
      </DialogFooter>
    </DialogFrame>
  );
}
