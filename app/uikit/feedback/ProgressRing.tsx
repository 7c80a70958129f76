import CircularProgress, { type CircularProgressProps } from "@mui/material/CircularProgress";
import { styled } from "@mui/material/styles";
import type { ReactNode } from "react";
import { useText } from "../../texts/useText.ts";
import { classNames } from "../classNames.ts";

const Rings = styled("span")(({ theme }) => ({
  display: "inline-grid",
  placeItems: "center",
  "& > *": { gridArea: "1 / 1" },
  "& .track": { color: theme.palette.grey[theme.palette.mode === "dark" ? 700 : 200] },
  "& .arc": { animationDuration: "550ms" },
  "& .arc circle": { strokeLinecap: "round" },
  "& .invert circle": { strokeDasharray: "20px, 200px" },
}));

interface ProgressRingProps extends CircularProgressProps {
  icon?: ReactNode;
  /** The turning arc is a short dash. */
  invert?: boolean;
}

/** An arc that turns on a track around an icon. */
export function ProgressRing({ icon, invert, size = 40, ...circle }: ProgressRingProps) {
  const text = useText();
  const shared = { size, thickness: 4, ...circle };
  return (
    <Rings>
      <CircularProgress {...shared} aria-hidden className="track" variant="determinate" value={100} />
      <CircularProgress
        {...shared}
        aria-label={text("common.loading")}
        className={classNames("arc", invert && "invert")}
        disableShrink
      />
      {icon}
    </Rings>
  );
}
