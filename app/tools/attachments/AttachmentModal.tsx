import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import { xor } from "es-toolkit";
import { Ellipsis, SquareCheck, Trash2, Upload } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useEffect, useRef, useState } from "react";
import type { AttachmentEntity } from "../../../sdk/index.ts";
import { PanelIconButton, PanelMenu, PanelNote, PanelTitle } from "../../editorext/toolbarKit/panelParts.tsx";
import { type PanelProps, ToolbarPanel } from "../../editorext/toolbarKit/ToolbarPanel.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { LoadingSpinner } from "../../uikit/feedback/LoadingSpinner.tsx";
import { EmptyAttachmentsImage } from "../../uikit/icons/illustrations.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { useRequest } from "../../uikit/notices/useRequest.ts";
import { AttachmentRow } from "./AttachmentRow.tsx";
import { isPreviewable, NoteAttachments } from "./NoteAttachments.ts";

const Empty = styled("div")({ marginTop: 120, textAlign: "center" });

/** The panel with the attachments of the page's note. */
export const AttachmentModal = observer(function AttachmentModal(panel: PanelProps) {
  const store = useAppStore();
  const kb = useNoteKbServices();
  const { docGuid } = useCurrentNote();
  const [attachments] = useState(() => new NoteAttachments(store, kb, docGuid));
  const text = useText();
  const { busy, run } = useRequest();
  const chooser = useRef<HTMLInputElement>(null);
  const [headerButton, setHeaderButton] = useState<HTMLElement | null>(null);
  const [itemMenu, setItemMenu] = useState<{ row: Element | null; attachment: AttachmentEntity }>();
  /** The guids that are ticked, while several are being chosen. */
  const [checked, setChecked] = useState<string[]>();
  const { list } = attachments;
  const { isDesktopApp } = window.orvApp;

  // A sync uploads attachments and brings others.
  const isSyncing = store.sync.isSyncing();
  useEffect(() => toastOnError(attachments.read()), [attachments, isSyncing]);

  const upload = (input: HTMLInputElement) => {
    const file = input.files?.[0];
    input.value = "";
    if (file) run(() => attachments.save(file), "error.addAttachment");
  };
  const deleteChecked = () => {
    const doomed = list?.filter(({ attGuid }) => checked?.includes(attGuid)) ?? [];
    run(() => attachments.remove(doomed).finally(() => setChecked(undefined)));
  };

  return (
    <ToolbarPanel {...panel} takesFocus width={280} label={text("AttachmentModal.attachment")}>
      <PanelTitle>
        <span>{text("AttachmentModal.attachment")}</span>
        {busy && <LoadingSpinner />}
        <PanelIconButton labelId="common.more" onClick={(event) => setHeaderButton(event.currentTarget)}>
          <Ellipsis />
        </PanelIconButton>
      </PanelTitle>
      {list?.length === 0 ? (
        <Empty>
          <EmptyAttachmentsImage />
          <PanelNote>{text("attachment.list.null")}</PanelNote>
        </Empty>
      ) : (
        <div role="list">
          {list?.map((attachment) => (
            <AttachmentRow
              key={attachment.attGuid}
              attachment={attachment}
              process={attachments.process.get(attachment.attGuid)}
              checked={checked?.includes(attachment.attGuid)}
              onCheck={() => setChecked(xor(checked ?? [], [attachment.attGuid]))}
              onDownload={() => toastOnError(attachments.download(attachment))}
              onMenu={(button) => setItemMenu({ row: button.closest("[role=listitem]"), attachment })}
            />
          ))}
        </div>
      )}
      <input ref={chooser} hidden type="file" onChange={({ currentTarget }) => upload(currentTarget)} />

      <PanelMenu anchorEl={headerButton} onClose={() => setHeaderButton(null)}>
        <MenuItem onClick={() => setChecked(checked ? undefined : [])}>
          <SquareCheck />
          {text("AttachmentModal.menuMultiple")}
        </MenuItem>
        <MenuItem disabled={busy} onClick={() => chooser.current?.click()}>
          <Upload />
          {text("AttachmentModal.menuUpload")}
        </MenuItem>
        <MenuItem className="dangerous" disabled={busy || !checked?.length} onClick={deleteChecked}>
          <Trash2 />
          {text("AttachmentModal.menuDeleteAll")}
        </MenuItem>
      </PanelMenu>
      {itemMenu && (
        <PanelMenu anchorEl={itemMenu.row} onClose={() => setItemMenu(undefined)}>
          <MenuItem
            disabled={!isDesktopApp && !isPreviewable(itemMenu.attachment.name)}
            onClick={() => toastOnError(attachments.preview(itemMenu.attachment))}
          >
            {text("AttachmentModal.menuItem.preview")}
          </MenuItem>
          <MenuItem disabled={!isDesktopApp} onClick={() => toastOnError(attachments.editOutside(itemMenu.attachment))}>
            {text("AttachmentModal.menuItem.edit")}
          </MenuItem>
          <MenuItem onClick={() => toastOnError(attachments.remove([itemMenu.attachment]))}>
            {text("AttachmentModal.menuItem.remove")}
          </MenuItem>
        </PanelMenu>
      )}
    </ToolbarPanel>
  );
});
