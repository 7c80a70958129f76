import type { ButtonBaseProps } from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { PanelButton } from "../../editorext/toolbarKit/PanelButton.tsx";
import { ToolbarTooltip, useTipText } from "../../editorext/toolbarKit/ToolbarTooltip.tsx";
import type { MessageId } from "../../texts/AppMessages.ts";
import { ToolbarBadge } from "./ToolbarBadge.tsx";

const Face = styled(PanelButton)(({ theme }) => ({
  width: 32,
  borderRadius: 8,
  // Safari reports no leaving after the icon under the pointer was replaced, and the tip would stay.
  "& svg": { pointerEvents: "none" },
  "&.saved": {
    color: "#28D17B",
    backgroundColor: `color-mix(in srgb, ${theme.backgroundColor.rightPaneToolbarButtonSaveSuccess} 16%, transparent)`,
  },
}));

interface ToolbarButtonProps extends ButtonBaseProps {
  tipId: MessageId;
  shortcut?: string;
  active?: boolean;
  /** Shown on the icon, and said with the name, unless it is zero. */
  count?: number;
}

/** A tool beside the note. */
export function ToolbarButton({ tipId, shortcut, count, children, ...button }: ToolbarButtonProps) {
  const tip = { mainTipId: tipId, shortcut };
  const name = useTipText(tip);
  return (
    <ToolbarTooltip {...tip} placement="left">
      <Face aria-label={count ? `${name} ${count}` : name} {...button}>
        {count ? (
          <ToolbarBadge color="primary" badgeContent={count}>
            {children}
          </ToolbarBadge>
        ) : (
          children
        )}
      </Face>
    </ToolbarTooltip>
  );
}
