import { styled } from "@mui/material/styles";
import type { DocEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { getNoteIcon } from "../../viewkit/getNoteIcon.tsx";

const MAX_LINES = 6;

const Panel = styled("div")({
  position: "fixed",
  zIndex: 999_999,
  boxSizing: "border-box",
  width: 196,
  padding: "8px 12px",
  borderRadius: 6,
  color: "#c0d2eb",
  backgroundColor: "rgba(18, 18, 18, .8)",
  fontSize: 13,
  pointerEvents: "none",
  "& > div": { display: "flex", alignItems: "center", gap: 6, height: 26 },
  "& svg": { flex: "none", width: 20, height: 20, strokeWidth: 1.25 },
  "& > div > span": { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
});

const Count = styled("b")(({ theme }) => ({
  position: "absolute",
  top: -10,
  left: -10,
  boxSizing: "border-box",
  minWidth: 20,
  padding: "0 6px",
  borderRadius: 10,
  color: theme.palette.secondary.contrastText,
  backgroundColor: theme.palette.secondary.main,
  fontSize: 12,
  fontWeight: 500,
  lineHeight: "20px",
  textAlign: "center",
}));

/** The picture that follows the pointer while notes are dragged. */
export function NoteDragPreview({ notes, top, left }: { notes: readonly DocEntity[]; top: number; left: number }) {
  const text = useText();
  const named = notes.length > MAX_LINES ? notes.slice(0, MAX_LINES - 1) : notes;
  return (
    <Panel style={{ top, left }}>
      <Count>{notes.length}</Count>
      {named.map((note) => (
        <div key={note.docGuid}>
          {getNoteIcon(note, "outline", true)}
          <span>{extractNoteTitle(note) || text("common.untitled")}</span>
        </div>
      ))}
      {named.length < notes.length && <div>......</div>}
    </Panel>
  );
}
