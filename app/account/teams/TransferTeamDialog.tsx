import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { OrvInput } from "../../uikit/controls/OrvInput.tsx";
import { OrvMenuItem } from "../../uikit/controls/OrvMenuItem.tsx";
import { useRequest } from "../../uikit/notices/useRequest.ts";
import { MemberAvatar } from "../../viewkit/MemberAvatar.tsx";
import type { MemberRow } from "./memberRows.ts";
import { refreshSidebarList } from "./refreshSidebarList.ts";
import { TeamDialog, Tip } from "./teamControls.tsx";

/** Hands the user's team to another of its members. */
export function TransferTeamDialog({ bizUsers, onClose }: { bizUsers: readonly MemberRow[]; onClose: () => void }) {
  const store = useAppStore();
  const text = useText();
  const { busy, run } = useRequest();
  /** What is typed, until a member is picked. */
  const [choice, setChoice] = useState<MemberRow | string>("");

  const transfer = async ({ userId }: MemberRow) => {
    await store.requireUser().bizApi.transferBiz(userId);
    refreshSidebarList(store);
    onClose();
  };

  return (
    <TeamDialog
      open
      titleId="team.transfer.title"
      sx={{ "& .MuiDialog-paper": { overflow: "visible" } }}
      loading={busy}
      disabledCommitBtn={typeof choice === "string"}
      onCommit={() => typeof choice !== "string" && run(() => transfer(choice))}
      onClose={onClose}
    >
      <OrvInput
        autoFocus
        autoComplete
        selectable
        placeholder={text("note.searchMemberPlaceholder")}
        value={typeof choice === "string" ? choice : choice.alias}
        selectList={bizUsers.filter(({ userGuid }) => userGuid !== store.user?.account.userGuid)}
        filterMenuItem={({ alias }, typed) => alias.includes(typed)}
        renderMenuItem={(member) => (
          <OrvMenuItem style={{ display: "flex", gap: 8 }} onClick={() => setChoice(member)}>
            <MemberAvatar userGuid={member.userGuid} name={member.alias} size={21} />
            {member.alias} ({member.userId})
          </OrvMenuItem>
        )}
        onSelectItem={setChoice}
        onChange={({ target }) => setChoice(target.value)}
      />
      <Tip>{text("team.transfer.tips")}</Tip>
    </TeamDialog>
  );
}
