import { styled } from "@mui/material/styles";
import type { ReactNode } from "react";
import { useText } from "../../texts/useText.ts";
import { TextButton } from "../controls/TextButton.tsx";
import { CloseIcon } from "../window/windowIcons.tsx";

const Chip = styled("span")(({ theme }) => ({
  display: "inline-flex",
  maxWidth: "100%",
  padding: "4px 2px 4px 8px",
  borderRadius: 6,
  fontSize: 14,
  "&:hover": { backgroundColor: theme.backgroundColor.chip },
  "& button": { display: "inline-flex", alignItems: "center", gap: 4, minWidth: 0 },
  "& .label": { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
  "& .remove": { flex: "none", "& svg": { fontSize: 20 } },
  "&:not(:hover, :focus-within) .remove": { opacity: 0 },
}));

interface ChipButtonProps {
  startIcon?: ReactNode;
  children: ReactNode;
  onClick?: () => void;
  onRemove: () => void;
  className?: string;
}

/** A text button with a cross that removes what it stands for. */
export function ChipButton({ startIcon, children, onClick, onRemove, className }: ChipButtonProps) {
  const text = useText();
  return (
    <Chip className={className}>
      <TextButton onClick={onClick}>
        {startIcon}
        <span className="label">{children}</span>
      </TextButton>
      <TextButton className="remove" aria-label={text("chip.remove")} onClick={onRemove}>
        <CloseIcon />
      </TextButton>
    </Chip>
  );
}
