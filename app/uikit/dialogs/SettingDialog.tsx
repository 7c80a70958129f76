import type { DialogProps } from "@mui/material/Dialog";
import { styled } from "@mui/material/styles";
import { useId } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { DialogCloseButton, DialogFrame } from "./DialogFrame.tsx";
import { DialogCancelButton, DialogFooter, DialogTitle } from "./dialogKit.tsx";
import { SettingButton } from "./settingKit.tsx";

export interface SettingDialogProps extends Omit<DialogProps, "onClose"> {
  titleId: MessageId;
  dialogContainerClassName?: string;
  dialogContentClassName?: string;
  loading?: boolean;
  disabledCommitBtn?: boolean;
  disableFooterButton?: boolean;
  onCommit?: () => void;
  onClose: () => void;
}

const Content = styled("div")({ marginTop: 16 });

/** A small form in a dialog: title, close cross, content and a commit button. */
export function SettingDialog({
  titleId,
  dialogContainerClassName,
  dialogContentClassName,
  loading = false,
  disabledCommitBtn = false,
  disableFooterButton = false,
  onCommit,
  onClose,
  children,
  ...dialog
}: SettingDialogProps) {
  const titleElementId = useId();
  const { isMobile } = window.orvApp;
  return (
    <DialogFrame width={320} aria-labelledby={titleElementId} {...dialog} onClose={onClose}>
      <div className={dialogContainerClassName}>
        <DialogTitle elementId={titleElementId} id={titleId} />
        <DialogCloseButton onClick={onClose} />
        <Content className={dialogContentClassName}>{children}</Content>
        {!disableFooterButton && (
          <DialogFooter>
            {isMobile && <DialogCancelButton id="setting.cancel" disabled={loading} onClick={onClose} />}
            <SettingButton
              id="setting.ok"
              fullWidth={!isMobile}
              loading={loading}
              disabled={loading || disabledCommitBtn}
              onClick={onCommit}
            />
          </DialogFooter>
        )}
      </div>
    </DialogFrame>
  );
}
