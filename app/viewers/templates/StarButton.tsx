import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { Star } from "lucide-react";
import { useText } from "../../texts/useText.ts";
import { StyledTooltip } from "../../uikit/controls/StyledTooltip.tsx";

export const STAR_COLOR = "#FFB400";

export const TemplateIconButton = styled(IconButton)(({ theme }) => ({
  width: 32,
  height: 32,
  padding: 0,
  borderRadius: 8,
  color: theme.color.rightPaneToolbarButton,
  "&:hover": { backgroundColor: theme.backgroundColor.rightPaneToolbarActive },
  "&.Mui-focusVisible": { outline: `2px solid ${theme.borderColor.active}` },
}));

interface StarButtonProps {
  isStar: boolean;
  placement: "top" | "right" | "bottom";
  className?: string;
  onChange: (star: boolean) => void;
}

export function StarButton({ isStar, placement, className, onChange }: StarButtonProps) {
  const text = useText();
  return (
    <StyledTooltip disableInteractive placement={placement} title={text(isStar ? "template.unStar" : "template.star")}>
      <TemplateIconButton className={className} onClick={() => onChange(!isStar)}>
        {isStar ? <Star size={18} color={STAR_COLOR} fill={STAR_COLOR} /> : <Star size={18} />}
      </TemplateIconButton>
    </StyledTooltip>
  );
}
