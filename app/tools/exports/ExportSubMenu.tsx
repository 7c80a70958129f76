import CircularProgress from "@mui/material/CircularProgress";
import Divider from "@mui/material/Divider";
import MenuItem from "@mui/material/MenuItem";
import type { DocEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { SubMenuPopover } from "../../uikit/feedback/SubMenuPopover.tsx";
import { getExportKinds, type NoteExports } from "./useNoteExports.tsx";

const TEXT_IDS = {
  pdf: "note.exportToPdf",
  word: "note.exportToWord",
  photo: "note.exportToPhoto",
  markdown: "note.exportToMarkdown",
} as const;

interface ExportSubMenuProps {
  note: DocEntity;
  exports: NoteExports;
  onClose: () => void;
}

/** The exports in a note's context menu, which stays open while a PDF or Word file is made. */
export function ExportSubMenu({ note, exports, onClose }: ExportSubMenuProps) {
  const text = useText();
  const kinds = getExportKinds(note);
  if (kinds.length === 0) return null;
  const busyKind = exports.busy?.docGuid === note.docGuid ? exports.busy.kind : undefined;
  return (
    <>
      <Divider />
      <SubMenuPopover rootOpen formatId="note.export" busy={busyKind !== undefined}>
        {kinds.map((kind) => (
          <MenuItem
            key={kind}
            aria-busy={kind === busyKind}
            sx={{ justifyContent: "space-between", gap: 2 }}
            onClick={() => exports.start(kind, note, onClose)}
          >
            {text(TEXT_IDS[kind])}
            {kind === busyKind && <CircularProgress aria-hidden size={16} />}
          </MenuItem>
        ))}
      </SubMenuPopover>
    </>
  );
}
