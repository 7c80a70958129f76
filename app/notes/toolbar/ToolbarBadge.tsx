import Badge from "@mui/material/Badge";
import { styled } from "@mui/material/styles";

/** A count on a tool's icon. */
export const ToolbarBadge = styled(Badge)(({ theme }) => ({
  "& .MuiBadge-badge": {
    minWidth: 16,
    height: 16,
    padding: "0 4px",
    border: `2px solid ${theme.backgroundColor.rightPane}`,
    fontSize: 8,
  },
}));
