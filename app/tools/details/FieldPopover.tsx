import Popover from "@mui/material/Popover";
import { styled } from "@mui/material/styles";
import type { ReactNode } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { DialogTitle } from "../../uikit/dialogs/dialogKit.tsx";
import { FieldError } from "../../uikit/inputs/FieldError.tsx";
import { floatingShadow } from "../../uikit/theme/componentOverrides.ts";

const Frame = styled(Popover)(({ theme }) => ({
  "& .MuiPopover-paper": {
    padding: 16,
    // For the list of suggestions.
    overflow: "visible",
    borderRadius: 10,
    color: theme.color.baseText,
    boxShadow: floatingShadow,
  },
  "& .controls": { display: "flex", gap: 8, marginTop: 12 },
}));

interface FieldPopoverProps {
  id: string;
  titleId: MessageId;
  anchorEl: HTMLElement;
  error: string;
  onClose: () => void;
  /** The field and its button. */
  children: ReactNode;
}

/** A card for one value, under the button that opened it. */
export function FieldPopover({ titleId, error, children, ...popover }: FieldPopoverProps) {
  const text = useText();
  return (
    <Frame
      open
      anchorOrigin={{ vertical: "bottom", horizontal: "center" }}
      transformOrigin={{ vertical: "top", horizontal: "center" }}
      transitionDuration={120}
      slotProps={{ paper: { role: "dialog", "aria-label": text(titleId) } }}
      {...popover}
    >
      <DialogTitle id={titleId} />
      <div className="controls">{children}</div>
      {error && <FieldError role="alert">{error}</FieldError>}
    </Frame>
  );
}
