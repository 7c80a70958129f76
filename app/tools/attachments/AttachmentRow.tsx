import Checkbox from "@mui/material/Checkbox";
import { styled } from "@mui/material/styles";
import { Check, CloudUpload, Download, Ellipsis } from "lucide-react";
import type { AttachmentEntity } from "../../../sdk/index.ts";
import { PanelIconButton, PanelNote, PanelRow } from "../../editorext/toolbarKit/panelParts.tsx";
import { formatBytes } from "../../store/files/formatBytes.ts";
import { fromNowString } from "../../store/fromNowString.ts";
import { useText } from "../../texts/useText.ts";
import { Loading } from "../../uikit/controls/Loading.tsx";
import { fileKindOf } from "./fileKinds.ts";
import { SaveProcess } from "./NoteAttachments.ts";

const Row = styled(PanelRow)(({ theme }) => ({
  height: 52,
  margin: "0 -8px",
  padding: "0 8px",
  borderRadius: 6,
  "&:hover": { backgroundColor: theme.backgroundColor.toolbarListItemHover },
  "& p": { margin: 0, overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "pre" },
  "& .failed": { color: theme.color.error, fontSize: 12 },
  "& .waiting": { color: theme.color.noteInfoIcon },
  "@media (hover: hover)": {
    "&:not(:hover, :focus-within) .actions": { width: 0, overflow: "hidden" },
    "&:is(:hover, :focus-within) .waiting": { display: "none" },
  },
}));

interface AttachmentRowProps {
  attachment: AttachmentEntity;
  process: number | "loading" | undefined;
  /** Nothing unless several attachments are being chosen. */
  checked: boolean | undefined;
  onCheck: () => void;
  onDownload: () => void;
  onMenu: (button: HTMLElement) => void;
}

function RowEnd({ attachment, process, checked, onCheck, onDownload, onMenu }: AttachmentRowProps) {
  const text = useText();
  if (checked !== undefined) {
    const input = { "aria-label": attachment.name };
    return <Checkbox size="small" slotProps={{ input }} checked={checked} onChange={onCheck} />;
  }
  if (process === "loading") return <Loading size={20} />;
  if (process === SaveProcess.failed) return <span className="failed">{text("AttachmentModal.downloadFailed")}</span>;
  if (process === SaveProcess.done)
    return <Check role="img" aria-label={text("button.done")} size={18} color="#448AFF" />;
  if (process !== undefined) return `${process}%`;
  return (
    <>
      {attachment.status === "localDataModified" && (
        <CloudUpload className="waiting" role="img" aria-label={text("noteList.notUploaded")} size={16} />
      )}
      <span className="actions">
        <PanelIconButton labelId="button.download" onClick={onDownload}>
          <Download />
        </PanelIconButton>
        <PanelIconButton labelId="common.more" onClick={(event) => onMenu(event.currentTarget)}>
          <Ellipsis />
        </PanelIconButton>
      </span>
    </>
  );
}

export function AttachmentRow(props: AttachmentRowProps) {
  const text = useText();
  const { name, dataModified, dataSize } = props.attachment;
  const { Icon, color } = fileKindOf(name);
  return (
    <Row role="listitem">
      <Icon size={24} strokeWidth={1.5} color={color} />
      <div className="grow">
        <p title={name}>{name}</p>
        <PanelNote>{`${fromNowString(text, dataModified)}  ${formatBytes(dataSize)}`}</PanelNote>
      </div>
      <RowEnd {...props} />
    </Row>
  );
}
