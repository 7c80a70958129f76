import ButtonBase, { type ButtonBaseProps } from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import type { MessageId } from "../../store/i18n/AppMessages.ts";
import { useText } from "../../store/i18n/useText.ts";
import { classNames } from "../../uikit/classNames.ts";
import { StyledTooltip } from "../../uikit/controls/StyledTooltip.tsx";

const Face = styled(ButtonBase)(({ theme }) => ({
  display: "flex",
  width: 32,
  height: 32,
  borderRadius: 8,
  color: theme.color.rightPaneToolbarButton,
  "& svg": { width: 18, height: 18 },
  "&:hover": {
    color: theme.color.rightPaneToolbarButtonHover,
    backgroundColor: theme.backgroundColor.rightPaneToolbarActive,
  },
  "&.active": {
    color: theme.color.rightPaneToolbarButtonActive,
    backgroundColor: theme.backgroundColor.rightPaneToolbarButtonActive,
  },
  "&.saved": {
    color: "#28D17B",
    backgroundColor: `color-mix(in srgb, ${theme.backgroundColor.rightPaneToolbarButtonSaveSuccess} 16%, transparent)`,
  },
  "&.Mui-focusVisible": { outline: `2px solid ${theme.borderColor.active}` },
  "&.Mui-disabled": { opacity: 0.4 },
}));

interface ToolbarButtonProps extends ButtonBaseProps {
  tipId: MessageId;
  /** For the tip's "{shortcut}", in the editor's notation, such as "CtrlOrCmd+E". */
  shortcut?: string;
  active?: boolean;
}

/** A tool beside the note. A click on it leaves the caret in the note. */
export function ToolbarButton({ tipId, shortcut, active, className, ...button }: ToolbarButtonProps) {
  const text = useText();
  const tip = text(tipId, { shortcut: shortcut ? window.Brindle.keyboardTypes.shortcutToDisplayText(shortcut) : "" });
  return (
    <StyledTooltip title={tip} placement="left" arrow describeChild disableInteractive disableFocusListener>
      {/* A disabled button tells its tooltip of no pointer. */}
      <div>
        <Face
          disableRipple
          aria-label={tip}
          className={classNames(active && "active", className)}
          onMouseDown={(event) => event.preventDefault()}
          {...button}
        />
      </div>
    </StyledTooltip>
  );
}
