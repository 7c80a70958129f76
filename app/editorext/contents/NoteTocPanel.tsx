import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteViewer } from "../../viewkit/NoteViewerHandle.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { EmptyListImage } from "../../uikit/icons/illustrations.tsx";
import { addNoteTocPositionListener, toggleModal, toggleNoteTocOpen } from "../toolbarKit/toolbarBuses.ts";
import { ToolbarModalTitle } from "../toolbarKit/ToolbarModalTitle.tsx";
import { type PanelProps, ToolbarPanel } from "../toolbarKit/ToolbarPanel.tsx";
import { TocTree } from "./TocTree.tsx";

const Empty = styled("div")(({ theme }) => ({
  display: "grid",
  justifyItems: "center",
  gap: 8,
  margin: "auto",
  fontSize: 13,
  color: theme.color.toolbarModalSubTitle,
  "& > :first-of-type": { width: 96, height: 96 },
}));

/** The headings of the note. It follows the reading position, and takes the reader to the heading that they pick. */
export const NoteTocPanel = observer(function NoteTocPanel({ fixed = false, anchorEl, onClose }: PanelProps) {
  const text = useText();
  const { noteViews, tabs } = useAppStore();
  const note = useCurrentNote();
  const viewer = useNoteViewer();
  const { docGuid } = note;
  const items = noteViews.tocMap.get(docGuid) ?? [];
  const isEmpty = items.length === 0;
  const [selectedId, setSelectedId] = useState<string | null>(null);

  useEffect(
    () => addNoteTocPositionListener((guid, { curHeadingId }) => guid === docGuid && setSelectedId(curHeadingId)),
    [docGuid],
  );
  // A pinned panel is there before the editor is, so it asks only once the view has reported headings.
  useEffect(() => {
    if (isEmpty) return undefined;
    toggleNoteTocOpen(docGuid, true);
    return () => toggleNoteTocOpen(docGuid, false);
  }, [docGuid, isEmpty]);

  const togglePin = () => {
    if (fixed) toggleModal(note, "toc");
    else tabs.updateOpenTabExtra(docGuid);
    noteViews.setShowNoteTocAlways(docGuid, !fixed);
    onClose?.();
  };
  const pick = (blockId: string) => {
    setSelectedId(blockId);
    viewer?.scrollToTitle(blockId);
  };

  return (
    <ToolbarPanel fixed={fixed} anchorEl={anchorEl} width={280} label={text("note.tocTree")} onClose={onClose}>
      <ToolbarModalTitle id="note.tocTree" pinned={fixed} onPin={togglePin} />
      {isEmpty ? (
        <Empty>
          <EmptyListImage />
          {text("outline.list.null")}
        </Empty>
      ) : (
        <TocTree items={items} label={text("note.tocTree")} selectedId={selectedId} onPick={pick} />
      )}
    </ToolbarPanel>
  );
});
