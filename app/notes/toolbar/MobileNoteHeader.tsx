import { styled } from "@mui/material/styles";
import { ALargeSmall, ChevronLeft, TableOfContents } from "lucide-react";
import { observer } from "mobx-react-lite";
import { PaneType, toggleActivePane } from "../../store/eventBus.ts";
import { isOutlineNote } from "../../store/notes/noteKinds.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { useCurrentNote } from "../NoteContext.ts";
import { ReadEditButton } from "./ReadEditButton.tsx";
import { ToolbarButton } from "./ToolbarButton.tsx";
import { useToolbarPanels } from "./useToolbarPanels.tsx";

const Bar = styled("div")(({ theme }) => ({
  display: "flex",
  alignItems: "center",
  gap: 8,
  height: 48,
  padding: "0 8px",
  color: theme.color.mobileHeader,
  backgroundColor: theme.backgroundColor.mobileHeader,
  "& > :first-of-type": { marginRight: "auto" },
}));

/** The tools of a note on a phone, in a bar above it. */
export const MobileNoteHeader = observer(function MobileNoteHeader() {
  const note = useCurrentNote();
  const isEditing = useAppStore().noteViews.getNoteViewState(note.docGuid)?.operationMode === "readOrWrite";
  const { togglePanel, panel } = useToolbarPanels(null);
  return (
    <Bar>
      <ToolbarButton tipId="button.back" onClick={() => toggleActivePane(PaneType.NODE_LIST)}>
        <ChevronLeft />
      </ToolbarButton>
      <ReadEditButton />
      {isEditing && (
        <ToolbarButton tipId="styleModal.style" onClick={() => togglePanel("style")}>
          <ALargeSmall />
        </ToolbarButton>
      )}
      {!isOutlineNote(note.type) && (
        <ToolbarButton tipId="toolbar.outline" onClick={() => togglePanel("toc")}>
          <TableOfContents />
        </ToolbarButton>
      )}
      {panel}
    </Bar>
  );
});
