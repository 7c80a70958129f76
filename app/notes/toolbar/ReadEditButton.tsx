import { Check, Pencil, PencilOff } from "lucide-react";
import { observer } from "mobx-react-lite";
import { ToolbarButton } from "./ToolbarButton.tsx";
import { useReadEditSwitch } from "./useReadEditSwitch.ts";

export const ReadEditButton = observer(function ReadEditButton() {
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
