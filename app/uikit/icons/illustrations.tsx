import { useId } from "react";
import type { IconProps } from "./appIcons.tsx";
import { Gradient } from "./Gradient.tsx";

function BubbleDisc({ size, className }: IconProps & { size: number }) {
  const id = useId();
  return (
    <svg className={className} width={size} height={size} viewBox="0 0 120 120" aria-hidden>
      <Gradient id={id} from="#2878FF" to="white" vertical />
      <circle cx={60} cy={60} r={60} fill={`url(#${id})`} opacity={0.16} />
      <circle cx={56} cy={64} r={27} fill={`url(#${id})`} opacity={0.4} />
      <g fill="white">
        <circle cx={46} cy={53} r={6} opacity={0.55} />
        <circle cx={88} cy={38} r={9} opacity={0.55} />
        <circle cx={73} cy={22} r={4} opacity={0.45} />
        <circle cx={22} cy={46} r={3} opacity={0.45} />
      </g>
    </svg>
  );
}

export function EmptyListImage({ className }: IconProps) {
  return <BubbleDisc size={120} className={className} />;
}

export function EmptyAttachmentsImage({ className }: IconProps) {
  return <BubbleDisc size={96} className={className} />;
}

const lightWindow = { ground: "#C0D2EB", sideBar: "#222530", content: "#EEF3F8" };
const darkWindow = { ground: "#B2BCCD", sideBar: "#121212", content: "#333333" };

function MiniWindow({ ground, sideBar, content, x = 0 }: typeof lightWindow & { x?: number }) {
  return (
    <g transform={`translate(${x})`}>
      <rect width={72} height={48} fill={ground} />
      <path d="M12 16a4 4 0 0 1 4-4h16v36H12z" fill={sideBar} />
      <rect x={32} y={12} width={40} height={36} fill={content} />
      <circle cx={17} cy={17} r={1.5} fill="#FF6058" />
      <circle cx={22} cy={17} r={1.5} fill="#FFBF2F" />
      <circle cx={27} cy={17} r={1.5} fill="#28CA41" />
    </g>
  );
}

const themeImageBox = { width: 72, height: 48, viewBox: "0 0 72 48", "aria-hidden": true };

export function LightThemeImage({ className }: IconProps) {
  return (
    <svg className={className} {...themeImageBox}>
      <MiniWindow {...lightWindow} />
    </svg>
  );
}

export function DarkThemeImage({ className }: IconProps) {
  return (
    <svg className={className} {...themeImageBox}>
      <MiniWindow {...darkWindow} />
    </svg>
  );
}

export function AutoThemeImage({ className }: IconProps) {
  return (
    <svg className={className} {...themeImageBox}>
      <MiniWindow {...lightWindow} />
      <MiniWindow {...darkWindow} x={36} />
    </svg>
  );
}
