import Button, { type ButtonProps } from "@mui/material/Button";
import { styled } from "@mui/material/styles";
import { classNames } from "../classNames.ts";
import { Loading } from "./Loading.tsx";

const Wrapper = styled("div")({
  position: "relative",
  display: "inline-flex",
  "&.full-width": { display: "flex", width: "100%" },
});

const Face = styled(Button)(({ theme }) => {
  const disabled = {
    color: theme.color.normalButtonDisabled,
    backgroundColor: theme.backgroundColor.normalButtonDisabled,
  };
  return {
    flex: 1,
    fontSize: 14,
    whiteSpace: "nowrap",
    color: theme.color.normalButton,
    backgroundColor: theme.backgroundColor.normalButton,
    "&:hover": { color: theme.color.normalButtonHover, backgroundColor: theme.backgroundColor.normalButtonHover },
    "&.Mui-focusVisible": { outline: `2px solid ${theme.borderColor.active}`, outlineOffset: 2 },
    "&.Mui-disabled": { ...disabled, cursor: "not-allowed", pointerEvents: "auto" },
    // Also beside the colours that a dialog gives a button under the pointer.
    "&&&&.loading": { ...disabled, color: "transparent", opacity: 0.6 },
  };
});

const Spinner = styled(Loading)({
  position: "absolute",
  inset: 0,
  margin: "auto",
  color: "white",
  pointerEvents: "none",
});

export interface NormalButtonProps extends Omit<ButtonProps, "loading"> {
  /** `className` styles the wrapper, this one the button. */
  buttonClassName?: string;
  /** Shows a spinner in place of the label. The button keeps the focus but ignores clicks meanwhile. */
  loading?: boolean;
}

export function NormalButton({ className, buttonClassName, loading = false, onClick, ...button }: NormalButtonProps) {
  return (
    <Wrapper className={classNames(button.fullWidth && "full-width", className)}>
      <Face
        disableRipple
        aria-busy={loading}
        {...button}
        className={classNames(loading && "loading", buttonClassName)}
        onClick={loading ? undefined : onClick}
      />
      {loading && <Spinner size={24} />}
    </Wrapper>
  );
}
