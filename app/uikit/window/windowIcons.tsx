import SvgIcon from "@mui/material/SvgIcon";
import type { IconProps } from "../icons/appIcons.tsx";

function lineIcon(path: string) {
  return function LineIcon({ className }: IconProps) {
    return (
      <SvgIcon className={className}>
        <path d={path} fill="none" stroke="currentColor" />
      </SvgIcon>
    );
  };
}

export const DropDownIcon = lineIcon("M7.75 9.75 12 14.25l4.25-4.5");
export const CloseIcon = lineIcon("m7.4 7.4 9.2 9.2m0-9.2-9.2 9.2");
export const MaximizeIcon = lineIcon("M6.5 7.5h11v9h-11z");
export const MinimizeIcon = lineIcon("M6.5 12.5h11");
export const RestoreIcon = lineIcon("M6.5 9.5h10v8h-10zM8.5 9.5v-2h10v8h-2");
export const EnterFullScreenIcon = lineIcon("M13.5 6.5h4v4m0-4L13 11M10.5 17.5h-4v-4m0 4L11 13");
export const ExitFullScreenIcon = lineIcon("M17.5 10.5h-4v-4m0 4L18 6M6.5 13.5h4v4m0-4L6 18");
