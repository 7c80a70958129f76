import { styled } from "@mui/material/styles";
import Switch, { type SwitchProps } from "@mui/material/Switch";

function PlainSwitch(props: SwitchProps) {
  return <Switch disableRipple {...props} />;
}

function sized(width: number, height: number, padding: number) {
  return {
    width,
    height,
    padding: 0,
    "& .MuiSwitch-switchBase": { padding },
    "& .MuiSwitch-switchBase.Mui-checked": { transform: `translateX(${width - height}px)` },
    "& .MuiSwitch-thumb": { width: height - 2 * padding, height: height - 2 * padding },
    "& .MuiSwitch-track": { borderRadius: height / 2 },
  };
}

/** The application's on/off switch. */
export const StyledSwitch = styled(PlainSwitch)(({ theme }) => ({
  "&.MuiSwitch-sizeMedium": sized(42, 26, 1),
  "&.MuiSwitch-sizeSmall": sized(32, 20, 2),
  "&:has(.Mui-focusVisible)": { borderRadius: 13, outline: `2px solid ${theme.borderColor.active}`, outlineOffset: 1 },
  "&:has(.Mui-disabled)": { opacity: 0.5 },
  "&& .MuiSwitch-switchBase": { color: theme.color.switchBase },
  "&& .MuiSwitch-switchBase + .MuiSwitch-track": { opacity: 1, backgroundColor: theme.backgroundColor.switchTrack },
  "&& .Mui-checked + .MuiSwitch-track": { backgroundColor: theme.backgroundColor.switchTrackActive },
}));
