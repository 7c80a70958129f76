import { styled } from "@mui/material/styles";
import { WindowSystemButtons } from "./WindowSystemButtons.tsx";
import { LeftPaneHeader } from "./LeftPaneHeader.tsx";

const Row = styled("div")(({ theme }) => ({ display: "flex", flex: "none", color: theme.color.baseText }));
const Title = styled(LeftPaneHeader)({ flex: 1 });

/** The title row of a page that has no panes. */
export function DesktopTitleHeader({ className }: { className?: string }) {
  if (window.orvApp.isMobile) return null;
  return (
    <Row className={className}>
      <Title />
      <WindowSystemButtons />
    </Row>
  );
}
