import Dialog, { type DialogProps } from "@mui/material/Dialog";
import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { X } from "lucide-react";
import { useText } from "../../texts/useText.ts";

/** A modal dialog with the application's card: `width` in pixels, less on a narrow window. */
export const DialogFrame = styled(Dialog, { shouldForwardProp: (name) => name !== "width" })<
  DialogProps & { width: number }
>(({ theme, width }) => ({
  "& .MuiDialog-paper": {
    boxSizing: "border-box",
    width,
    maxWidth: "calc(100% - 32px)",
    margin: 16,
    padding: 24,
    borderRadius: 12,
    color: theme.color.baseText,
    backgroundColor: theme.backgroundColor.loginForm,
    boxShadow: `0 12px 48px ${theme.boxShadowColor.modal}`,
  },
}));

const Corner = styled(IconButton)(({ theme }) => ({
  position: "absolute",
  top: 12,
  right: 12,
  color: theme.color.clearButton,
}));

/** The cross in the top right corner of a dialog. */
export function DialogCloseButton({ onClick }: { onClick?: () => void }) {
  const text = useText();
  return (
    <Corner aria-label={text("dialog.close")} onClick={onClick}>
      <X size={18} />
    </Corner>
  );
}
