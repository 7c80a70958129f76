import Button from "@mui/material/Button";
import Dialog from "@mui/material/Dialog";
import { styled } from "@mui/material/styles";
import { ChevronLeft } from "lucide-react";
import { type ReactNode, useId } from "react";
import { useText } from "../../texts/useText.ts";
import { NormalButton } from "../../uikit/controls/NormalButton.tsx";

const Columns = styled("div")(({ theme }) => ({
  display: "flex",
  height: "100%",
  "& > main": { display: "flex", flex: 1, flexDirection: "column", minWidth: 0, padding: "16px 32px 0 16px" },
  "& > main > header": {
    display: "flex",
    flex: "none",
    alignItems: "center",
    justifyContent: "space-between",
    height: 48,
  },
  "& > aside": {
    width: 320,
    maxWidth: "40%",
    padding: "16px 8px",
    overflowY: "auto",
    scrollbarWidth: "thin",
    borderLeft: `1px solid ${theme.palette.divider}`,
  },
  "& > aside > h2": { margin: "0 12px", fontSize: 16, fontWeight: 400, lineHeight: "48px" },
}));

const Obstacle = styled("p")(({ theme }) => ({
  margin: "4px 0 0 auto",
  fontSize: 14,
  textAlign: "end",
  color: theme.color.infoText,
}));

interface NoteVersionPanelProps {
  versionCount: number;
  list: ReactNode;
  /** A version is being restored. */
  loading: boolean;
  revertable: boolean;
  /** Why a version that could be restored can't be yet. */
  obstacle: string | undefined;
  onRevertVersion: () => void;
  onClose: () => void;
  /** The chosen version. */
  children: ReactNode;
}

/** The frame of a note's history. It fills the window. */
export function NoteVersionPanel(props: NoteVersionPanelProps) {
  const { loading, obstacle, onClose } = props;
  const text = useText();
  const obstacleId = useId();
  return (
    <Dialog open fullScreen onClose={onClose} slotProps={{ paper: { "aria-label": text("noteVersion.title") } }}>
      <Columns>
        <main>
          <header>
            <Button color="inherit" startIcon={<ChevronLeft />} disabled={loading} onClick={onClose}>
              {text("noteVersion.goBlackNote")}
            </Button>
            <NormalButton
              variant="outlined"
              aria-describedby={obstacle && obstacleId}
              disabled={!props.revertable || obstacle !== undefined}
              loading={loading}
              onClick={props.onRevertVersion}
            >
              {text("noteVersion.revertVersion")}
            </NormalButton>
          </header>
          {obstacle && <Obstacle id={obstacleId}>{obstacle}</Obstacle>}
          {props.children}
        </main>
        <aside>
          <h2>{text("noteVersion.versionList", { count: props.versionCount })}</h2>
          {props.list}
        </aside>
      </Columns>
    </Dialog>
  );
}
