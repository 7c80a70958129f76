import { styled } from "@mui/material/styles";
import { ChevronLeft } from "lucide-react";
import type { ReactNode } from "react";
import { PaneType, toggleActivePane } from "../../store/eventBus.ts";
import { ToolbarButton } from "./ToolbarButton.tsx";

export const MOBILE_HEADER_PX = 48;

const Bar = styled("div")(({ theme }) => ({
  display: "flex",
  alignItems: "center",
  gap: 8,
  height: MOBILE_HEADER_PX,
  padding: "0 8px",
  color: theme.color.mobileHeader,
  backgroundColor: theme.backgroundColor.mobileHeader,
  "& > :first-of-type": { marginRight: "auto" },
}));

/** Stands above a note on a phone, where the list is out of view, and leads back to it. */
export function MobileBar({ children }: { children?: ReactNode }) {
  return (
    <Bar>
      <ToolbarButton tipId="button.back" onClick={() => toggleActivePane(PaneType.NODE_LIST)}>
        <ChevronLeft />
      </ToolbarButton>
      {children}
    </Bar>
  );
}
