import { styled } from "@mui/material/styles";
import { WindowSystemButtons } from "../../viewkit/window/WindowSystemButtons.tsx";
import { NoteArea } from "../noteArea/NoteArea.tsx";

const Pane = styled("main")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  height: "100%",
  backgroundColor: theme.backgroundColor.rightPane,
}));

/** The pane of the open notes. */
export function RightPane() {
  return (
    <Pane className="orvella-right-pane">
      {!window.orvApp.isMobile && <WindowSystemButtons />}
      <NoteArea />
    </Pane>
  );
}
