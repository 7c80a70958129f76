import { styled, useTheme } from "@mui/material/styles";
import { useId } from "react";
import { Gradient } from "../../uikit/icons/Gradient.tsx";

const day = {
  sky: ["#CFE0FB", "#FBF1EA"],
  sun: "#FFFFFF",
  hills: ["#C6D8F5", "#A5C0EE", "#7FA3E3", "#5B84CF"],
} as const;
const night = {
  sky: ["#101115", "#2B3140"],
  sun: "#C9D6F2",
  hills: ["#282E3C", "#202531", "#191D26", "#12141B"],
} as const;

/** From the farthest to the nearest. */
const ridges = [
  "M0 560C140 470 250 450 390 520S640 610 800 560 1100 420 1260 480 1500 560 1600 520",
  "M0 660C160 590 300 580 470 650S800 720 980 660 1400 560 1600 650",
  "M0 740C200 800 380 790 580 745S980 720 1160 760 1480 740 1600 710",
  "M0 830C220 770 420 800 660 850S1120 880 1320 835 1520 810 1600 820",
];

const Picture = styled("svg")({ position: "absolute", inset: 0, zIndex: -1, width: "100%", height: "100%" });

/** Hills by day or by night, behind the login card. */
export function LoginBackdrop() {
  const id = useId();
  const { sky, sun, hills } = useTheme().palette.mode === "dark" ? night : day;
  return (
    <Picture viewBox="0 0 1600 900" preserveAspectRatio="xMidYMax slice" aria-hidden>
      <Gradient id={id} from={sky[0]} to={sky[1]} vertical />
      <rect width={1600} height={700} fill={`url(#${id})`} />
      <circle cx={1240} cy={250} r={110} fill={sun} opacity={0.08} />
      <circle cx={1240} cy={250} r={78} fill={sun} opacity={0.12} />
      <circle cx={1240} cy={250} r={50} fill={sun} opacity={0.85} />
      {ridges.map((ridge, index) => (
        <path key={ridge} d={`${ridge}V900H0z`} fill={hills[index]} />
      ))}
    </Picture>
  );
}
