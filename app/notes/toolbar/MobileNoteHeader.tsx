import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { ALargeSmall, Ellipsis } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { isCoEditNote, isOutlineNote } from "../../store/notes/noteKinds.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteViewer } from "../../viewkit/NoteViewerHandle.ts";
import { MobileBar } from "./MobileBar.tsx";
import { ReadEditButton } from "./ReadEditButton.tsx";
import { ToolbarButton } from "./ToolbarButton.tsx";
import { type PanelType, useToolbarPanels } from "./useToolbarPanels.tsx";

/** The tools of a note on a phone, in a bar above it. */
export const MobileNoteHeader = observer(function MobileNoteHeader() {
  const note = useCurrentNote();
  const viewer = useNoteViewer();
  const { operationMode, isMindMapMode } = useAppStore().noteViews.getNoteViewState(note.docGuid) ?? {};
  const { togglePanel, panel } = useToolbarPanels(null);
  const text = useText();
  const [menuAnchor, setMenuAnchor] = useState<HTMLElement | null>(null);
  const closeMenu = () => setMenuAnchor(null);
  const entry = (id: MessageId, type: PanelType) => <MenuItem onClick={() => togglePanel(type)}>{text(id)}</MenuItem>;

  return (
    <MobileBar>
      <ReadEditButton />
      {operationMode === "readOrWrite" && (
        <ToolbarButton tipId="styleModal.style" onClick={() => togglePanel("style")}>
          <ALargeSmall />
        </ToolbarButton>
      )}
      <ToolbarButton tipId="common.more" aria-haspopup="menu" onClick={(event) => setMenuAnchor(event.currentTarget)}>
        <Ellipsis />
      </ToolbarButton>
      <Menu open={!!menuAnchor} anchorEl={menuAnchor} onClick={closeMenu} onClose={closeMenu}>
        {entry("toolbar.share", "share")}
        {isOutlineNote(note.type) ? (
          <MenuItem onClick={() => viewer?.setMindMapMode?.(!isMindMapMode)}>{text("toolbar.mindMap")}</MenuItem>
        ) : (
          entry("toolbar.outline", "toc")
        )}
        {entry("toolbar.info", "info")}
        {!isCoEditNote(note.type) && entry("toolbar.attachment", "attachments")}
        {entry("toolbar.comment", "comments")}
      </Menu>
      {panel}
    </MobileBar>
  );
});
