import Popover, { type PopoverPosition } from "@mui/material/Popover";
import { styled } from "@mui/material/styles";
import type { ReactNode } from "react";
import { floatingShadow } from "../../uikit/theme/componentOverrides.ts";

const Frame = styled(Popover)(({ theme }) => ({
  "& .MuiPopover-paper": {
    boxSizing: "border-box",
    padding: 16,
    borderRadius: 10,
    color: theme.color.baseText,
    boxShadow: floatingShadow,
  },
}));

interface PlacePopoverProps {
  id: string;
  /** Its spoken name. */
  label: string;
  width: number;
  anchorPosition: PopoverPosition | undefined;
  onClose: () => void;
  children: ReactNode;
}

/** The card of the popovers that make and choose places for notes. It is open for as long as it is drawn. */
export function PlacePopover({ label, width, ...popover }: PlacePopoverProps) {
  const paper = { role: "dialog", "aria-label": label, style: { width } };
  return <Frame open anchorReference="anchorPosition" transitionDuration={120} slotProps={{ paper }} {...popover} />;
}
