import Dialog from "@mui/material/Dialog";
import { styled } from "@mui/material/styles";
import { DesktopTitleHeader } from "../../viewkit/window/DesktopTitleHeader.tsx";
import { useText } from "../../texts/useText.ts";
import { Loading } from "../../uikit/controls/Loading.tsx";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { closeDrawIoDialog, type DrawIoRequest } from "./drawIoRequest.ts";

const Content = styled("div")({
  display: "grid",
  flex: 1,
  gridTemplate: "100% / 100%",
  minHeight: 0,
  "& > *": { gridArea: "1 / 1" },
  "& > iframe": { width: "100%", height: "100%", border: 0 },
  "& > [role=status]": { zIndex: 1, display: "grid", placeSelf: "center", justifyItems: "center", gap: 12 },
});

/** The editor that asked for the frame gives it its address, and talks to the page in it. */
export function DrawIoWindow({ fulfil, ready }: DrawIoRequest) {
  const text = useText();
  return (
    <Dialog open fullScreen onClose={closeDrawIoDialog} slotProps={{ paper: { "aria-label": "drawio" } }}>
      <DesktopTitleHeader />
      <Content>
        <iframe
          ref={(frame) => (frame ? fulfil(frame) : undefined)}
          title="drawio"
          style={{ opacity: ready ? 1 : 0 }}
        />
        {!ready && (
          <div role="status">
            <Loading size={24} />
            {text("drawIo.loadingEditor")}
            <TextButton onClick={closeDrawIoDialog}>{text("dialog.close")}</TextButton>
          </div>
        )}
      </Content>
    </Dialog>
  );
}
