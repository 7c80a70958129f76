import type { PanelProps } from "../../editorext/toolbarKit/ToolbarPanel.tsx";
import type { SharePageContent } from "../../editorext/toolbarKit/SharePageContent.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const ShareModal = lazyComponent(async () => (await import("../../tools/sharing/ShareModal.tsx")).ShareModal);
const NoteInfoModal = lazyComponent(async () => (await import("../../tools/details/NoteInfoModal.tsx")).NoteInfoModal);
const AttachmentModal = lazyComponent(
  async () => (await import("../../tools/attachments/AttachmentModal.tsx")).AttachmentModal,
);

const CommentDialog = lazyComponent(async () => (await import("../../tools/comments/CommentDialog.tsx")).CommentDialog);
const CommentInfoModal = lazyComponent(
  async () => (await import("../../tools/comments/CommentInfoModal.tsx")).CommentInfoModal,
);

interface NoteToolPanelsProps extends PanelProps {
  openPanel: string | undefined;
  sharePage: SharePageContent | undefined;
}

/** The panels about the note as a whole: sharing, details, attachments, comments. Each loads when it is first opened. */
export function NoteToolPanels({ openPanel, sharePage, ...panel }: NoteToolPanelsProps) {
  const Comments = isCoEditNote(useCurrentNote().type) ? CommentInfoModal : CommentDialog;
  return (
    <>
      {openPanel === "share" && <ShareModal {...panel} pageType={sharePage} />}
      {openPanel === "info" && <NoteInfoModal {...panel} />}
      {openPanel === "attachments" && <AttachmentModal {...panel} />}
      {openPanel === "comments" && <Comments {...panel} />}
    </>
  );
}
