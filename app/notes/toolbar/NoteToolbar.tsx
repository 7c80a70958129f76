import { ALargeSmall, Info, Maximize2, Minimize2, Share2, TableOfContents } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { isCoEditNote, isOutlineNote } from "../../store/notes/noteKinds.ts";
import type { TabExtraData } from "../../store/tabs/tabList.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { AttachmentCountButton } from "./AttachmentCountButton.tsx";
import { CommentButton } from "./CommentButton.tsx";
import { KindButtons } from "./KindButtons.tsx";
import { ReadEditButton } from "./ReadEditButton.tsx";
import { ToolbarButton } from "./ToolbarButton.tsx";
import { useToolbarPanels } from "./useToolbarPanels.tsx";

const NoteOnlyButton = observer(function NoteOnlyButton() {
  const store = useAppStore();
  if (store.isPage) return null;
  const isAlone = store.paneCount === 1;
  return (
    <ToolbarButton
      tipId={isAlone ? "toolbar.showNoteContents" : "toolbar.showNoteOnly"}
      shortcut="Esc"
      onClick={() => store.setPaneCount(isAlone ? 3 : 1)}
    >
      {isAlone ? <Minimize2 /> : <Maximize2 />}
    </ToolbarButton>
  );
});

/** The tools at the top of a note's right edge. */
export const NoteToolbar = observer(function NoteToolbar({ dockedType }: { dockedType: TabExtraData["type"] }) {
  const { tabs, noteViews } = useAppStore();
  const { docGuid, type } = useCurrentNote();
  const [toolbar, setToolbar] = useState<HTMLElement | null>(null);
  const { openPanel, togglePanel, panel } = useToolbarPanels(toolbar);

  const handleStyle = () => (dockedType === "style" ? tabs.updateOpenTabExtra(docGuid) : togglePanel("style"));
  const handleOutline = () => {
    if (dockedType === "toc") noteViews.setShowNoteTocAlways(docGuid, false);
    // A pinned outline comes back when the side pane has nothing else to show.
    else if (noteViews.getShowNoteTocAlways(docGuid)) tabs.updateOpenTabExtra(docGuid);
    else togglePanel("toc");
  };

  return (
    <div ref={setToolbar}>
      <ReadEditButton />
      <ToolbarButton
        tipId="styleModal.style"
        active={openPanel === "style" || dockedType === "style"}
        disabled={noteViews.getNoteViewState(docGuid)?.operationMode !== "readOrWrite"}
        onClick={handleStyle}
      >
        <ALargeSmall />
      </ToolbarButton>
      <ToolbarButton tipId="toolbar.share" active={openPanel === "share"} onClick={() => togglePanel("share")}>
        <Share2 />
      </ToolbarButton>
      <KindButtons />
      {!isOutlineNote(type) && (
        <ToolbarButton
          tipId="toolbar.outline"
          active={openPanel === "toc" || dockedType === "toc"}
          onClick={handleOutline}
        >
          <TableOfContents />
        </ToolbarButton>
      )}
      <ToolbarButton tipId="toolbar.info" active={openPanel === "info"} onClick={() => togglePanel("info")}>
        <Info />
      </ToolbarButton>
      {!isCoEditNote(type) && (
        <AttachmentCountButton active={openPanel === "attachments"} onClick={() => togglePanel("attachments")} />
      )}
      <CommentButton isPopoverOpen={openPanel === "comments"} onTogglePopover={() => togglePanel("comments")} />
      <NoteOnlyButton />
      {panel}
    </div>
  );
});
