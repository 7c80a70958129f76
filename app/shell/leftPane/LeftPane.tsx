import { styled } from "@mui/material/styles";
import { LeftPaneHeader } from "./LeftPaneHeader.tsx";
import { UserInfoBar } from "./UserInfoBar.tsx";

const Pane = styled("nav")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  height: "100%",
  color: theme.color.leftPane,
  backgroundColor: theme.backgroundColor.leftPane,
}));

/** The pane of the user, the knowledge bases, the folders and the tags. */
export function LeftPane() {
  return (
    <Pane className="orvella-left-pane focus-left-pane">
      {!window.orvApp.isMobile && <LeftPaneHeader />}
      <UserInfoBar />
    </Pane>
  );
}
