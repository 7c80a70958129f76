import { lazy, Suspense } from "react";
import type { PanelProps } from "../../editorext/toolbarKit/ToolbarPanel.tsx";
import type { SharePageContent } from "../../tools/sharing/SharePageContent.ts";

const ShareModal = lazy(async () => ({ default: (await import("../../tools/sharing/ShareModal.tsx")).ShareModal }));
const NoteInfoModal = lazy(async () => ({
  default: (await import("../../tools/details/NoteInfoModal.tsx")).NoteInfoModal,
}));
const AttachmentModal = lazy(async () => ({
  default: (await import("../../tools/attachments/AttachmentModal.tsx")).AttachmentModal,
}));

interface NoteToolPanelsProps extends PanelProps {
  openPanel: string | undefined;
  sharePage: SharePageContent | undefined;
}

/** The panels about the note as a whole: sharing, details and attachments. Each loads when it is first opened. */
export function NoteToolPanels({ openPanel, sharePage, ...panel }: NoteToolPanelsProps) {
  return (
    <Suspense>
      {openPanel === "share" && <ShareModal {...panel} pageType={sharePage} />}
      {openPanel === "info" && <NoteInfoModal {...panel} />}
      {openPanel === "attachments" && <AttachmentModal {...panel} />}
    </Suspense>
  );
}
