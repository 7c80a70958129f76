import Checkbox from "@mui/material/Checkbox";
import { styled } from "@mui/material/styles";
import { xor } from "es-toolkit";
import { ChevronDown, Trash2 } from "lucide-react";
import { useState } from "react";
import type { MemberEntity, MemberPermission } from "../../../sdk/index.ts";
import { PanelIconButton, PanelMenu, PanelRow } from "../../editorext/toolbarKit/panelParts.tsx";
import { useText } from "../../texts/useText.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { MemberCells, permissionItem, PERMISSIONS } from "./MemberPermissionSelect.tsx";
import { SubPage } from "./SubPage.tsx";
import type { Collaborators } from "./useCollaborators.ts";
import { useMemberSearch } from "./useMemberSearch.tsx";

const BarButton = styled(TextButton)({
  display: "flex",
  alignItems: "center",
  fontSize: 14,
  fontWeight: 400,
  "&:disabled": { opacity: 0.4 },
});

interface EditCollaboratorsPageProps extends Pick<Collaborators, "setPermission" | "remove"> {
  members: MemberEntity[];
  onGoBack: () => void;
}

/** Changes or removes several collaborators at once. */
export function EditCollaboratorsPage({ members, setPermission, remove, onGoBack }: EditCollaboratorsPageProps) {
  const text = useText();
  const { shown, field } = useMemberSearch(members);
  const [ticked, setTicked] = useState<string[]>([]);
  const [menuAnchor, setMenuAnchor] = useState<HTMLElement | null>(null);
  const [lastApplied, setLastApplied] = useState<MemberPermission>();
  const shownIds = shown.map(({ memberId }) => memberId);
  // A row that the search hides is not acted on.
  const checked = shownIds.filter((id) => ticked.includes(id));
  const allChecked = checked.length > 0 && checked.length === shown.length;

  const apply = (memberIds: string[], permission: MemberPermission) => {
    const applying = setPermission(memberIds, permission).then(() => {
      setTicked((before) => before.filter((id) => !memberIds.includes(id)));
      setLastApplied(permission);
    });
    toastOnError(applying, "error.ModifyNoteMemberPermission");
  };

  const bar = (
    <>
      <BarButton onClick={() => setTicked(allChecked ? [] : shownIds)}>
        {text(allChecked ? "note.deselectAll" : "note.selectAll")}
      </BarButton>
      <span />
      <BarButton disabled={checked.length === 0} onClick={(event) => setMenuAnchor(event.currentTarget)}>
        {text("note.permission")}
        <ChevronDown size={14} />
      </BarButton>
      <PanelIconButton
        labelId="note.delete"
        disabled={checked.length === 0}
        onClick={() => toastOnError(remove(checked), "error.DeleteNoteMember")}
      >
        <Trash2 />
      </PanelIconButton>
    </>
  );
  return (
    <SubPage bar={bar} onGoBack={onGoBack}>
      {field}
      {shown.map((member) => (
        <PanelRow key={member.memberId}>
          <Checkbox
            size="small"
            slotProps={{ input: { "aria-label": member.name } }}
            checked={checked.includes(member.memberId)}
            onChange={() => setTicked(xor(ticked, [member.memberId]))}
          />
          <MemberCells member={member} onChangePermission={(id, permission) => apply([id], permission)} />
        </PanelRow>
      ))}
      <PanelMenu anchorEl={menuAnchor} onClose={() => setMenuAnchor(null)}>
        {PERMISSIONS.map((value) => permissionItem(text, value, value === lastApplied, () => apply(checked, value)))}
      </PanelMenu>
    </SubPage>
  );
}
