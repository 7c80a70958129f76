import { useTheme } from "@mui/material/styles";
import { OrvIFrame, type OrvIFrameProps } from "./OrvIFrame.tsx";

/** Shows a page of the account server. That one knows only the system's theme, so the address names ours. */
export function ServerPageFrame(props: Omit<OrvIFrameProps, "fragment" | "ref">) {
  return <OrvIFrame {...props} fragment={useTheme().palette.mode} />;
}
