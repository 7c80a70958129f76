import { styled } from "@mui/material/styles";
import { tooltipClasses } from "@mui/material/Tooltip";
import { StyledTooltip } from "../controls/StyledTooltip.tsx";

export const LightTooltip = styled(StyledTooltip)({
  [`& .${tooltipClasses.tooltip}`]: {
    color: "rgba(0, 0, 0, 0.87)",
    backgroundColor: "#f5f5f9",
    fontSize: 12,
    boxShadow: "0px 6px 24px 0px rgba(31, 35, 41, 0.1)",
  },
  [`& .${tooltipClasses.arrow}`]: { color: "#f5f5f9" },
});
