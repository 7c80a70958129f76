import { Network } from "lucide-react";
import { observer } from "mobx-react-lite";
import { isCoEditNote, isOutlineNote } from "../../store/notes/noteKinds.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { NoteLinksIcon } from "../../uikit/icons/appIcons.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteViewer } from "../../viewkit/NoteViewerHandle.ts";
import { ToolbarButton } from "./ToolbarButton.tsx";

/** The tool that only one kind of note has: the links of a collaborative note, the mind map of an outline. */
export const KindButtons = observer(function KindButtons() {
  const { noteViews } = useAppStore();
  const { docGuid, type } = useCurrentNote();
  const viewer = useNoteViewer();
  const { showNoteLinks = false, isMindMapMode = false } = noteViews.getNoteViewState(docGuid) ?? {};

  if (isCoEditNote(type)) {
    const toggle = () => noteViews.setNoteViewState(docGuid, { showNoteLinks: !showNoteLinks });
    return (
      <ToolbarButton tipId="toolbar.noteLinks" active={showNoteLinks} onClick={toggle}>
        <NoteLinksIcon />
      </ToolbarButton>
    );
  }
  if (!isOutlineNote(type)) return null;
  return (
    <ToolbarButton
      tipId="toolbar.mindMap"
      active={isMindMapMode}
      onClick={() => viewer?.setMindMapMode?.(!isMindMapMode)}
    >
      <Network />
    </ToolbarButton>
  );
});
