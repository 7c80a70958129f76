import { useState } from "react";
import type { PanelProps } from "../../editorext/toolbarKit/ToolbarPanel.tsx";
import { useCurrentNote } from "../../notes/NoteContext.ts";
import { useNoteKbServices } from "../../notes/useNoteKbServices.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { AttachmentPanel } from "./AttachmentPanel.tsx";
import { NoteAttachments } from "./NoteAttachments.ts";

/** The attachments of the page's note. Keep it mounted when it closes: an edit in an outside program goes on. */
export function AttachmentModal({ open, ...panel }: PanelProps & { open: boolean }) {
  const store = useAppStore();
  const kb = useNoteKbServices();
  const { docGuid } = useCurrentNote();
  const [attachments] = useState(() => new NoteAttachments(store, kb, docGuid));
  return (
    open && (
      <AttachmentPanel
        {...panel}
        attachments={attachments}
        onEdit={(item) => toastOnError(attachments.preview(item))}
      />
    )
  );
}
