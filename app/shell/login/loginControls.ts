import { styled } from "@mui/material/styles";
import { NormalButton } from "../../uikit/controls/NormalButton.tsx";
import { OrvInput } from "../../uikit/controls/OrvInput.tsx";
import { TextButton } from "../../uikit/controls/TextButton.tsx";

// The larger controls that the login form and the device verification share.

// `styled` drops the input's type parameter.
export const LoginInput = styled(OrvInput)({ height: 42, borderRadius: 8 }) as typeof OrvInput;

export const LoginButton = styled(NormalButton)(({ theme }) => ({
  "& button": { height: 42, borderRadius: 8, fontWeight: 600 },
  "& button.Mui-disabled": {
    color: theme.color.loginButtonDisabled,
    backgroundColor: theme.backgroundColor.loginButtonDisabled,
  },
}));

export const TabRow = styled("div")({ display: "flex", alignItems: "center", gap: 24, height: 32 });

export const TabButton = styled(TextButton)(({ theme }) => ({
  padding: "4px 0",
  borderRadius: 0,
  borderBottom: "2px solid transparent",
  color: theme.color.infoText,
  fontSize: 15,
  '&[aria-selected="true"]': { color: theme.color.baseText, fontWeight: 700, borderColor: theme.borderColor.active },
}));
