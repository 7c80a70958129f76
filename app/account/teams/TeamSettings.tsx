import { useState } from "react";
import { type BizEntity, BizUserRole, OrvSdkError } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { DialogCancelButton } from "../../uikit/dialogs/dialogKit.tsx";
import { Tips } from "../../uikit/feedback/Tips.tsx";
import { useConfirmedRequest } from "../../uikit/notices/useRequest.ts";
import type { MemberRow } from "./memberRows.ts";
import { refreshSidebarList } from "./refreshSidebarList.ts";
import { SavedField } from "./SavedField.tsx";
import { DangerButton, Line, SettingsForm } from "./teamControls.tsx";
import { TransferTeamDialog } from "./TransferTeamDialog.tsx";

const TEAM_HAS_GROUPS = 3216;
/** It names all the groups, which takes a while to read. */
const REASON_MS = 20_000;

interface TeamSettingsProps {
  biz: BizEntity;
  bizUsers: readonly MemberRow[];
  /** The team is gone. */
  onClose: () => void;
}

/** A team's name and address, and what only its owner can do with it. */
export function TeamSettings({ biz, bizUsers, onClose }: TeamSettingsProps) {
  const store = useAppStore();
  const text = useText();
  const ask = useConfirmedRequest();
  const [isTransferring, setTransferring] = useState(false);
  const { bizGuid } = biz;
  const update = (changes: object) => store.requireUser().bizApi.updateBiz({ bizGuid, ...changes });

  const deleteTeam = async () => {
    try {
      await store.requireUser().bizApi.deleteBiz();
      refreshSidebarList(store);
      onClose();
    } catch (error) {
      if (!(error instanceof OrvSdkError) || error.code !== TEAM_HAS_GROUPS) throw error;
      const groups = store.bizKbs.get(bizGuid) ?? [];
      const named = groups.map(({ name, ownerGuid }) => {
        const owner = bizUsers.find(({ userGuid }) => userGuid === ownerGuid);
        return owner ? `${name} (${owner.alias})` : name;
      });
      const reason = [text("error.delete.biz.3216"), named.join(", ")].join(" ");
      void Tips.error(reason, { autoHideDuration: REASON_MS, showCloseButton: true });
    }
  };
  const askToDelete = () =>
    ask({ titleId: "team.remove.title", contentId: "team.remove.content", dangerousConfirm: true }, deleteTeam);

  return (
    <SettingsForm>
      <SavedField labelId="label.team.name" saved={biz.name} onSave={(bizName) => update({ bizName })} />
      <SavedField labelId="label.team.url" saved={biz.url ?? ""} onSave={(url) => update({ url })} />
      {biz.userRole === BizUserRole.OWNER && (
        <Line style={{ justifyContent: "start", marginTop: 8 }}>
          <DialogCancelButton id="team.transfer.button" onClick={() => setTransferring(true)} />
          <DangerButton id="team.delete.button" onClick={askToDelete} />
        </Line>
      )}
      {isTransferring && <TransferTeamDialog bizUsers={bizUsers} onClose={() => setTransferring(false)} />}
    </SettingsForm>
  );
}
