import MenuItem from "@mui/material/MenuItem";
import { Ellipsis, UserPlus } from "lucide-react";
import { useState } from "react";
import type { MemberEntity, MemberPermission } from "../../../sdk/index.ts";
import { PanelIconButton, PanelMenu, PanelNote, PanelRow } from "../../editorext/toolbarKit/panelParts.tsx";
import { useText } from "../../texts/useText.ts";
import { LoadingSpinner } from "../../uikit/feedback/LoadingSpinner.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { useConfirmedRequest } from "../../uikit/notices/useRequest.ts";
import { EditCollaboratorsPage } from "./EditCollaboratorsPage.tsx";
import { InviteCollaboratorsPage } from "./InviteCollaboratorsPage.tsx";
import { MemberCells } from "./MemberPermissionSelect.tsx";
import { SubPage } from "./SubPage.tsx";
import { useCollaborators } from "./useCollaborators.ts";
import { useMemberSearch } from "./useMemberSearch.tsx";

const idsOf = (members: MemberEntity[]) => members.map(({ memberId }) => memberId);

/** The collaborators of the page's note, and the way to the pages that add them and change several. */
export function CollaboratorListPage({ onGoBack }: { onGoBack: () => void }) {
  const text = useText();
  const ask = useConfirmedRequest();
  const collaborators = useCollaborators();
  const { members, failure } = collaborators;
  const { shown, field, reset } = useMemberSearch(members ?? []);
  const [menuAnchor, setMenuAnchor] = useState<HTMLElement | null>(null);
  const [page, setPage] = useState<"add" | { editedIds: string[] }>();

  const back = () => {
    if (page === "add") collaborators.reload();
    setPage(undefined);
    reset();
  };
  if (page === "add") return <InviteCollaboratorsPage onGoBack={back} />;
  if (page) {
    const edited = members?.filter(({ memberId }) => page.editedIds.includes(memberId)) ?? [];
    return <EditCollaboratorsPage {...collaborators} members={edited} onGoBack={back} />;
  }

  const edit = (only?: MemberPermission) =>
    setPage({ editedIds: idsOf(shown.filter(({ permission }) => !only || permission === only)) });
  const askToDeleteAll = () =>
    ask(
      { titleId: "app.name", contentId: "dialog.confirmDeleteAllCollaborators" },
      () => collaborators.remove(idsOf(shown)),
      "error.DeleteAllNoteMember",
    );
  const changePermission = (memberId: string, permission: MemberPermission) =>
    toastOnError(collaborators.setPermission([memberId], permission), "error.ModifyNoteMemberPermission");

  const bar = (
    <>
      <span>{text("note.collaborateMemberText")}</span>
      <PanelIconButton labelId="note.inviteCollaborator" onClick={() => setPage("add")}>
        <UserPlus />
      </PanelIconButton>
      <PanelIconButton labelId="common.more" onClick={(event) => setMenuAnchor(event.currentTarget)}>
        <Ellipsis />
      </PanelIconButton>
    </>
  );
  return (
    <SubPage bar={bar} onGoBack={onGoBack}>
      {field}
      {!members && (failure ? <PanelNote role="alert">{failure}</PanelNote> : <LoadingSpinner />)}
      {members?.length === 0 && <PanelNote>{text("note.noMembers")}</PanelNote>}
      {shown.map((member) => (
        <PanelRow key={member.memberId}>
          <MemberCells member={member} onChangePermission={changePermission} />
        </PanelRow>
      ))}
      <PanelMenu anchorEl={menuAnchor} onClose={() => setMenuAnchor(null)}>
        <MenuItem disabled={shown.length === 0} onClick={() => edit()}>
          {text("note.menuMultiple")}
        </MenuItem>
        <MenuItem onClick={() => edit("r")}>{text("note.filterRead")}</MenuItem>
        <MenuItem onClick={() => edit("w")}>{text("note.filterEdit")}</MenuItem>
        <MenuItem className="dangerous" disabled={shown.length === 0} onClick={askToDeleteAll}>
          {text("note.menuDeleteAll")}
        </MenuItem>
      </PanelMenu>
    </SubPage>
  );
}
