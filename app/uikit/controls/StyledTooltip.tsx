import { styled } from "@mui/material/styles";
import Tooltip, { tooltipClasses, type TooltipProps } from "@mui/material/Tooltip";
import { classNames } from "../classNames.ts";
import { floatingShadow } from "../theme/componentOverrides.ts";

/** The class goes to the tooltip's layer, so that `styled(StyledTooltip)` can restyle the box. */
function LayerTooltip({ className, classes, ...props }: TooltipProps) {
  return <Tooltip {...props} classes={{ ...classes, popper: classNames(className, classes?.popper) }} />;
}

export const StyledTooltip = styled(LayerTooltip)(({ theme }) => ({
  zIndex: 1_000_000,
  [`& .${tooltipClasses.tooltip}`]: {
    color: theme.color.tooltip,
    backgroundColor: theme.backgroundColor.tooltip,
    fontSize: 13,
    fontWeight: 400,
    lineHeight: "18px",
    boxShadow: floatingShadow,
    borderRadius: 4,
  },
  [`& .${tooltipClasses.arrow}`]: { color: theme.backgroundColor.tooltip },
}));
