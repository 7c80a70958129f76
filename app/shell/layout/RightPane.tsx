import { styled } from "@mui/material/styles";
import { AppLogo } from "../../uikit/icons/appIcons.tsx";
import { WindowSystemButtons } from "../../uikit/window/WindowSystemButtons.tsx";

const Pane = styled("main")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  height: "100%",
  backgroundColor: theme.backgroundColor.rightPane,
}));

const Watermark = styled(AppLogo)({ margin: "auto", fontSize: 96, opacity: 0.16, filter: "grayscale(1)" });

/** The pane of the open notes. */
export function RightPane() {
  return (
    <Pane className="orvella-right-pane">
      <WindowSystemButtons />
      <Watermark />
    </Pane>
  );
}
