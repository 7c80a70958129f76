import { styled } from "@mui/material/styles";

/** Buttons in two columns, of which those with `aria-pressed` are highlighted. */
export const ChoiceGrid = styled("div")(({ theme }) => ({
  display: "grid",
  gridTemplateColumns: "1fr 1fr",
  gap: 8,
  maxHeight: 240,
  overflowY: "auto",
  scrollbarWidth: "thin",
  "& button": {
    height: 32,
    padding: "0 12px",
    overflow: "hidden",
    border: 0,
    borderRadius: 8,
    color: theme.color.baseText,
    backgroundColor: theme.backgroundColor.chipItem,
    font: "inherit",
    textOverflow: "ellipsis",
    whiteSpace: "nowrap",
    cursor: "pointer",
    outlineOffset: -2,
  },
  "& [aria-pressed=true]": {
    color: theme.color.chipItemSelected,
    backgroundColor: theme.backgroundColor.chipItemSelected,
  },
}));
