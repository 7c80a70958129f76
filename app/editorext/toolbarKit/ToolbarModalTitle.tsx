import { styled } from "@mui/material/styles";
import { Pin } from "lucide-react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { PanelButton } from "./PanelButton.tsx";

const Row = styled("div")({
  display: "grid",
  gridTemplateColumns: "1fr 32px",
  alignItems: "center",
  marginTop: -8,
  fontSize: 16,
  fontWeight: 500,
  lineHeight: "40px",
});

const SubTitle = styled("div")(({ theme }) => ({
  marginTop: 4,
  fontSize: 12,
  lineHeight: "14px",
  color: theme.color.toolbarModalSubTitle,
}));

/** A panel's title, with the button that pins it into the side pane and takes it out again. */
export function ToolbarModalTitle({ id, pinned, onPin }: { id: MessageId; pinned: boolean; onPin: () => void }) {
  const text = useText();
  return (
    <Row>
      {text(id)}
      {!window.orvApp.isMobile && (
        <PanelButton active={pinned} aria-label={text("toolbar.pinPanel")} onClick={onPin}>
          <Pin />
        </PanelButton>
      )}
    </Row>
  );
}

export function ToolbarModalSubTitle({ id }: { id: MessageId }) {
  return <SubTitle>{useText()(id)}</SubTitle>;
}
