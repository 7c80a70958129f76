import type { ButtonBaseProps } from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { PanelButton } from "../../editorext/toolbarKit/PanelButton.tsx";
import { ToolbarTooltip, useTipText } from "../../editorext/toolbarKit/ToolbarTooltip.tsx";
import type { MessageId } from "../../store/i18n/AppMessages.ts";

const Face = styled(PanelButton)(({ theme }) => ({
  width: 32,
  borderRadius: 8,
  "&.saved": {
    color: "#28D17B",
    backgroundColor: `color-mix(in srgb, ${theme.backgroundColor.rightPaneToolbarButtonSaveSuccess} 16%, transparent)`,
  },
}));

interface ToolbarButtonProps extends ButtonBaseProps {
  tipId: MessageId;
  shortcut?: string;
  active?: boolean;
}

/** A tool beside the note. */
export function ToolbarButton({ tipId, shortcut, ...button }: ToolbarButtonProps) {
  const tip = { mainTipId: tipId, shortcut };
  return (
    <ToolbarTooltip {...tip} placement="left">
      <Face aria-label={useTipText(tip)} {...button} />
    </ToolbarTooltip>
  );
}
