import { MessageSquare } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteViewer } from "../../viewkit/NoteViewerHandle.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { ToolbarButton } from "./ToolbarButton.tsx";

interface CommentButtonProps {
  isPopoverOpen: boolean;
  onTogglePopover: () => void;
}

/** Shows and hides the comments in the note's editor. Where that has none, it opens the comment popover. */
export const CommentButton = observer(function CommentButton({ isPopoverOpen, onTogglePopover }: CommentButtonProps) {
  const { docGuid, type } = useCurrentNote();
  const viewer = useNoteViewer();
  const { docApi } = useNoteKbServices();
  const isPanelOpen = useAppStore().noteViews.getNoteViewState(docGuid)?.showComment ?? false;
  const [count, setCount] = useState(0);
  useEffect(() => {
    // Without a network, or before the server has the note, there is no number to show.
    if (!isCoEditNote(type)) docApi.getCommentCount(docGuid).then(setCount, () => {});
  }, [docApi, docGuid, type, isPopoverOpen]);

  const active = isPopoverOpen || isPanelOpen;
  const toggle = () =>
    !isPopoverOpen && viewer?.getComments().length ? viewer.setCommentsVisible(!isPanelOpen) : onTogglePopover();
  return (
    <ToolbarButton
      tipId={active ? "toolbar.hideComment" : "toolbar.showComment"}
      active={active}
      count={count}
      onClick={toggle}
    >
      <MessageSquare />
    </ToolbarButton>
  );
});
