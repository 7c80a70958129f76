import { styled } from "@mui/material/styles";

/** Why the value of the field above is refused. */
export const FieldError = styled("div")(({ theme }) => ({
  marginTop: 6,
  color: theme.palette.mode === "dark" ? "#FF9A94" : "#D9221E",
  fontSize: 12,
  overflowWrap: "anywhere",
}));
