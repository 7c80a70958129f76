import SvgIcon from "@mui/material/SvgIcon";
import { useId } from "react";
import { Gradient } from "./Gradient.tsx";

export interface IconProps {
  className?: string;
}

export function FavoriteSelectedIcon({ className }: IconProps) {
  const id = useId();
  return (
    <SvgIcon className={className}>
      <Gradient id={id} from="#F1FA16" to="#F83699" />
      <path
        d="m12 4.5 2.3 4.9 5.3.7-3.9 3.7 1 5.3-4.7-2.6-4.7 2.6 1-5.3-3.9-3.7 5.3-.7z"
        fill={`url(#${id})`}
        stroke={`url(#${id})`}
        strokeWidth={2}
        strokeLinejoin="round"
      />
    </SvgIcon>
  );
}

export function TagSelectedIcon({ className }: IconProps) {
  const id = useId();
  return (
    <SvgIcon className={className}>
      <Gradient id={`${id}back`} from="#3DE6E9" to="#CCE831" />
      <Gradient id={`${id}front`} from="#B7FF82" to="#50D5EA" />
      <path
        d="M12 4h2.2a2 2 0 0 1 1.4.6l5.8 6.9a2 2 0 0 1-.1 2.7l-5.7 5.7a1.5 1.5 0 0 1-2.1 0L12 18z"
        fill={`url(#${id}back)`}
        opacity={0.6}
      />
      <path
        d="M5 4h5.2a2 2 0 0 1 1.4.6l6.9 6.9a2 2 0 0 1 0 2.8l-5.2 5.2a2 2 0 0 1-2.8 0l-6.9-6.9A2 2 0 0 1 3 11.2V6a2 2 0 0 1 2-2m2.5 3a1.5 1.5 0 1 0 0 3 1.5 1.5 0 0 0 0-3"
        fill={`url(#${id}front)`}
        fillRule="evenodd"
      />
    </SvgIcon>
  );
}

export function TrashSelectedIcon({ className }: IconProps) {
  const id = useId();
  return (
    <SvgIcon className={className}>
      <Gradient id={`${id}lid`} from="#EC3DFE" to="#FA0768" />
      <Gradient id={`${id}can`} from="#F631FC" to="#FD308D" />
      <path d="M10 3.5h4l1 1.5h4a1 1 0 0 1 0 2.2H5A1 1 0 0 1 5 5h4z" fill={`url(#${id}lid)`} />
      <path
        d="M5.8 8.5h12.4l-.8 10.2a2 2 0 0 1-2 1.8H8.6a2 2 0 0 1-2-1.8zM9.5 11v6.5H11V11zm3.5 0v6.5h1.5V11z"
        fill={`url(#${id}can)`}
        fillRule="evenodd"
      />
    </SvgIcon>
  );
}

export function AddIcon({ className }: IconProps) {
  return (
    <SvgIcon className={className}>
      <path d="M12 6v12M6 12h12" stroke="currentColor" strokeWidth={1.25} strokeLinecap="round" />
    </SvgIcon>
  );
}

/** The corner mark of a note that is pinned to the top of its list. */
export function TopNoteIcon({ className }: IconProps) {
  return (
    <SvgIcon className={className}>
      <path d="M0 3a3 3 0 0 1 3-3h7.6a1 1 0 0 1 .7 1.7l-9.6 9.6a1 1 0 0 1-1.7-.7z" fill="#448AFF" opacity={0.5} />
    </SvgIcon>
  );
}

export function NoteLinksIcon({ className }: IconProps) {
  return (
    <SvgIcon className={className}>
      <g fill="none" stroke="currentColor" strokeWidth={1.5}>
        <circle cx={11} cy={12} r={3} />
        <circle cx={18.5} cy={6} r={1.75} />
        <circle cx={17.5} cy={18.5} r={1.75} />
        <circle cx={3.75} cy={12} r={1.5} />
        <path d="m13.4 10.1 3.7-3M13.1 14.1l3.2 3.2M8 12H5.25" />
      </g>
    </SvgIcon>
  );
}

/** Two leaves of a notebook with a ring on the front one. */
export function AppLogo({ className }: IconProps) {
  const id = useId();
  return (
    <SvgIcon className={className} viewBox="0 0 48 48">
      <Gradient id={id} from="#6BA2FF" to="#3566BB" />
      <rect x={13} y={4} width={29} height={35} rx={8} fill="#81B0FF" transform="rotate(9 27 22)" />
      <rect
        x={6}
        y={7}
        width={31}
        height={37}
        rx={8}
        fill={`url(#${id})`}
        filter="drop-shadow(0 1px 1.5px rgb(20 50 110 / 35%))"
      />
      <circle cx={21.5} cy={22} r={6.5} fill="none" stroke="white" strokeWidth={3.5} />
      <path d="M15 36h13" stroke="#81B0FF" strokeWidth={2.5} strokeLinecap="round" />
    </SvgIcon>
  );
}
