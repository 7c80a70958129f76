import ButtonBase, { type ButtonBaseProps } from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import type { ReactNode } from "react";

const Tile = styled(ButtonBase)(({ theme }) => ({
  flexDirection: "column",
  gap: 10,
  width: 100,
  height: 100,
  borderRadius: 8,
  color: theme.color.baseText,
  font: "inherit",
  "&:hover": { backgroundColor: theme.backgroundColor.leftPaneDialogButtonActive },
  "&:disabled": { color: "#9FADC4" },
}));

interface IconTitleButtonProps extends ButtonBaseProps {
  icon: ReactNode;
  title: string;
  titleClassName?: string;
}

/** A large square button with an icon over its title. */
export function IconTitleButton({ icon, title, titleClassName, ...button }: IconTitleButtonProps) {
  return (
    <Tile focusRipple {...button}>
      {icon}
      <span className={titleClassName}>{title}</span>
    </Tile>
  );
}
