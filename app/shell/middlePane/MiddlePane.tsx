import { styled } from "@mui/material/styles";
import { WindowHeader } from "../../uikit/window/WindowHeader.tsx";

const Pane = styled("section")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  height: "100%",
  backgroundColor: theme.backgroundColor.middlePane,
}));

/** The pane of the note list. */
export function MiddlePane() {
  return (
    <Pane className="orvella-middle-pane">
      <WindowHeader withDragLayer />
    </Pane>
  );
}
