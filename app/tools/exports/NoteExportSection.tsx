import ButtonBase from "@mui/material/ButtonBase";
import CircularProgress from "@mui/material/CircularProgress";
import { styled } from "@mui/material/styles";
import { FileCode, FileImage, FileText, FileType, Link2 } from "lucide-react";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useText } from "../../texts/useText.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { copyInnerLinkToClipboard } from "../../viewkit/clipboard.ts";
import { getExportKinds, useNoteExports } from "./useNoteExports.tsx";

const ENTRIES = {
  pdf: { id: "dialog.exportToPdf", Icon: FileText },
  word: { id: "dialog.exportToWord", Icon: FileType },
  photo: { id: "dialog.exportToPhoto", Icon: FileImage },
  markdown: { id: "dialog.exportToMarkdown", Icon: FileCode },
} as const;

const Title = styled("h2")({ margin: "16px 0 4px", fontSize: 16, fontWeight: 600 });

const Entry = styled(ButtonBase)(({ theme }) => ({
  justifyContent: "flex-start",
  gap: 10,
  width: "calc(100% + 16px)",
  height: 34,
  marginInline: -8,
  paddingInline: 8,
  borderRadius: 6,
  font: "inherit",
  fontSize: 14,
  "&:hover, &.Mui-focusVisible": { backgroundColor: theme.palette.action.hover },
  "& .MuiCircularProgress-root": { marginLeft: "auto" },
}));

/** The lower half of the share popover: the ways to take the page's note elsewhere. */
export function NoteExportSection() {
  const text = useText();
  const note = useCurrentNote();
  const exports = useNoteExports({ pdf: "onPrintToPDFProgress", word: "onPrintToDocxProgress" });

  const copyInnerLink = () => {
    copyInnerLinkToClipboard([note]);
    void toast.success(text("setting.copySuccess"));
  };

  return (
    <section>
      <Title>{text("note.export")}</Title>
      {getExportKinds(note).map((kind) => {
        const { id, Icon } = ENTRIES[kind];
        const isBusy = exports.busy?.kind === kind;
        return (
          <Entry key={kind} aria-busy={isBusy} onClick={() => exports.start(kind, note)}>
            <Icon size={18} strokeWidth={1.5} />
            {text(id)}
            {isBusy && <CircularProgress aria-hidden size={16} />}
          </Entry>
        );
      })}
      <Entry onClick={copyInnerLink}>
        <Link2 size={18} strokeWidth={1.5} />
        {text("note.handle.copyInnerUrl")}
      </Entry>
      {exports.dialog}
    </section>
  );
}
