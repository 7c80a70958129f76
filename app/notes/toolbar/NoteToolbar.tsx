import { Check, Maximize2, Minimize2, Pencil, PencilOff } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useAppStore } from "../../store/useAppStore.ts";
import { ToolbarButton } from "./ToolbarButton.tsx";
import { useReadEditSwitch } from "./useReadEditSwitch.ts";

const ReadEditButton = observer(function ReadEditButton() {
  const { mode, canEdit, toggle } = useReadEditSwitch();
  if (!canEdit) {
    return (
      <ToolbarButton tipId="toolbar.noEditPermission" disabled>
        <PencilOff />
      </ToolbarButton>
    );
  }
  const isEditing = mode === "readOrWrite";
  return (
    <ToolbarButton
      tipId={isEditing ? "toolbar.read" : "toolbar.edit"}
      shortcut="CtrlOrCmd+E"
      className={isEditing ? "saved" : undefined}
      disabled={!mode}
      onClick={toggle}
    >
      {isEditing ? <Check /> : <Pencil />}
    </ToolbarButton>
  );
});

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
export function NoteToolbar({ className }: { className?: string }) {
  return (
    <div className={className}>
      <ReadEditButton />
      <NoteOnlyButton />
    </div>
  );
}
