import { styled } from "@mui/material/styles";
import type { ComponentProps } from "react";

const Item = styled("li")(({ theme }) => ({
  padding: "6px 12px",
  overflow: "hidden",
  borderRadius: 10,
  color: theme.color.baseText,
  fontSize: 14,
  fontWeight: 400,
  lineHeight: 1.5,
  listStyle: "none",
  textOverflow: "ellipsis",
  whiteSpace: "nowrap",
  cursor: "pointer",
  "&:hover": { backgroundColor: theme.backgroundColor.leftPaneDialogButtonActive },
}));

/** An entry of the list under an `OrvInput`. */
export function OrvMenuItem(props: ComponentProps<"li">) {
  return <Item role="option" aria-selected={false} {...props} />;
}
