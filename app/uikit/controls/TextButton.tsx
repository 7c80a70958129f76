import { styled } from "@mui/material/styles";

/** A button that looks like the text around it. */
export const TextButton = styled("button")(({ theme }) => ({
  padding: 0,
  border: 0,
  borderRadius: 4,
  background: "none",
  color: "inherit",
  font: "inherit",
  cursor: "pointer",
  transition: "color 0.15s",
  "&:hover:enabled": { color: theme.color.primaryActive },
  "&:disabled": { cursor: "default" },
  "&:focus-visible": { outline: `2px solid ${theme.borderColor.active}`, outlineOffset: 2 },
}));
