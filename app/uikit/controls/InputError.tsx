import { styled } from "@mui/material/styles";
import { tooltipClasses } from "@mui/material/Tooltip";
import { CircleAlert } from "lucide-react";
import { useEffect, useState } from "react";
import { StyledTooltip } from "./StyledTooltip.tsx";

const SHOW_MS = 5000;
const RED = "#ef403a";

const ErrorTooltip = styled(StyledTooltip)({
  [`& .${tooltipClasses.tooltip}`]: { color: "white", backgroundColor: RED, fontSize: 12 },
});

const Icon = styled("span")({ display: "inline-flex", flex: "none", color: RED });

export interface InputErrorOptions {
  helperText?: string;
}

/** The error icon of an input. Its text shows for a while after each new `options` record, and on hover. */
export function InputError({ options }: { options?: InputErrorOptions }) {
  const [hovered, setHovered] = useState(false);
  /** The record whose text has been shown long enough. */
  const [dismissed, setDismissed] = useState<InputErrorOptions>();
  const helperText = options?.helperText;

  useEffect(() => {
    const timer = setTimeout(() => setDismissed(options), SHOW_MS);
    return () => clearTimeout(timer);
  }, [options]);

  const leave = () => {
    setHovered(false);
    setDismissed(options);
  };

  return (
    <ErrorTooltip
      title={helperText ? <span role="alert">{helperText}</span> : ""}
      open={hovered || dismissed !== options}
      placement="bottom-end"
      describeChild
      disableInteractive
      disableFocusListener
      disableHoverListener
      disableTouchListener
    >
      <Icon onMouseEnter={() => setHovered(true)} onMouseLeave={leave}>
        <CircleAlert size={16} />
      </Icon>
    </ErrorTooltip>
  );
}
