import ButtonBase from "@mui/material/ButtonBase";
import IconButton, { type IconButtonProps } from "@mui/material/IconButton";
import Menu, { type MenuProps } from "@mui/material/Menu";
import { styled } from "@mui/material/styles";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";

export const PanelTitle = styled("h2")({
  display: "flex",
  flex: "none",
  alignItems: "center",
  gap: 4,
  margin: 0,
  fontSize: 16,
  fontWeight: 500,
  lineHeight: "40px",
  "&:first-child": { marginTop: -8 },
  "& > span": { flex: 1, overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
});

/** A small heading, or an explanation. */
export const PanelNote = styled("p")(({ theme }) => ({
  margin: "8px 0 4px",
  color: theme.color.toolbarModalSubTitle,
  fontSize: 12,
  lineHeight: "18px",
}));

/** One line of a panel. Its child of the class "grow" takes the spare width, and is cut where that is too little. */
export const PanelRow = styled("div")({
  display: "flex",
  flex: "none",
  alignItems: "center",
  gap: 8,
  minHeight: 36,
  fontSize: 14,
  whiteSpace: "nowrap",
  "& > *": { flex: "none" },
  "& > .grow": { flex: 1, minWidth: 0, overflow: "hidden", textOverflow: "ellipsis" },
});

/** A line that is a button. */
export const PanelEntry = styled(ButtonBase)(({ theme }) => ({
  flex: "none",
  justifyContent: "start",
  gap: 8,
  height: 36,
  margin: "0 -8px",
  padding: "0 8px",
  borderRadius: 6,
  font: "inherit",
  fontSize: 14,
  "& svg": { width: 18, height: 18, color: theme.color.menuItemIcon },
  "&:hover, &.Mui-focusVisible": { backgroundColor: theme.backgroundColor.toolbarListItemHover },
  "&.dangerous, &.dangerous svg": { color: theme.color.error },
}));

const IconFace = styled(IconButton)(({ theme }) => ({
  color: theme.color.menuItemIcon,
  "& svg": { width: 18, height: 18 },
}));

export function PanelIconButton({ labelId, ...button }: IconButtonProps & { labelId: MessageId }) {
  const label = useText()(labelId);
  return <IconFace aria-label={label} title={label} {...button} />;
}

const MenuFace = styled(Menu)(({ theme }) => ({
  "& .MuiMenuItem-root": { gap: 8, paddingInline: 8 },
  "& svg": { width: 16, height: 16 },
  "& .dangerous": { color: theme.color.error },
}));

/** A menu centred under its button. It is open while it has an anchor, and any click on it closes it. */
export function PanelMenu(menu: Pick<MenuProps, "anchorEl" | "children"> & { onClose: () => void }) {
  if (!menu.anchorEl) return null;
  return (
    <MenuFace
      open
      anchorOrigin={{ vertical: "bottom", horizontal: "center" }}
      transformOrigin={{ vertical: "top", horizontal: "center" }}
      onClick={menu.onClose}
      {...menu}
    />
  );
}
