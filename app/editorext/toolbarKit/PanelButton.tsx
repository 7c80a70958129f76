import ButtonBase, { type ButtonBaseProps } from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { keepFocus } from "../../uikit/controls/keepFocus.ts";

const Face = styled(ButtonBase)(({ theme }) => ({
  display: "flex",
  width: "100%",
  height: 32,
  borderRadius: 6,
  color: theme.color.rightPaneToolbarButton,
  font: "inherit",
  fontSize: 13,
  "& svg": { width: 18, height: 18 },
  "&:hover": {
    color: theme.color.rightPaneToolbarButtonHover,
    backgroundColor: theme.backgroundColor.rightPaneToolbarActive,
  },
  "&[aria-pressed=true]": {
    color: theme.color.toolbarModalButtonActive,
    backgroundColor: theme.backgroundColor.toolbarModalButtonActive,
  },
  "&.Mui-focusVisible": { outline: `2px solid ${theme.borderColor.active}` },
  "&.Mui-disabled": { opacity: 0.4 },
}));

/** A button of a panel or of the toolbar. A click on it leaves the caret in the note. */
export function PanelButton({ active, ...button }: ButtonBaseProps & { active?: boolean }) {
  return <Face disableRipple aria-pressed={active} onMouseDown={keepFocus} {...button} />;
}
