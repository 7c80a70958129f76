import { useEffect, useState } from "react";
import { type KbApi, OrvSdkError } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { copyText } from "../../viewkit/clipboard.ts";
import { DialogButton, DialogCancelButton, DialogFooter } from "../../uikit/dialogs/dialogKit.tsx";
import { QrCode } from "../../uikit/feedback/QrCode.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { useRequest } from "../../uikit/notices/useRequest.ts";
import { Authority } from "./Authority.ts";
import { inviteLink, type KbInviteRecord, kbInviteRecord } from "./KbInviteRecord.ts";
import { Form, TeamDialog, GroupRoleSelect, Line, SwitchLine } from "./teamControls.tsx";

const NO_INVITE = 30312;

async function readOrCreate(kbApi: KbApi, kbGuid: string): Promise<KbInviteRecord> {
  try {
    return kbInviteRecord.parse(await kbApi.getKbInvite(kbGuid));
  } catch (error) {
    if (!(error instanceof OrvSdkError) || error.code !== NO_INVITE) throw error;
    return kbInviteRecord.parse(await kbApi.inviteKb(kbGuid, Authority.group.defaultCode, true));
  }
}

/** A group's invitation link. Each change is sent at once, so that the link always does what the dialog shows. */
export function InviteLinkDialog({ kbGuid, onClose }: { kbGuid: string; onClose: () => void }) {
  const store = useAppStore();
  const text = useText();
  const { busy, run } = useRequest();
  const [{ kbApi, account }] = useState(() => store.requireUser());
  const [record, setRecord] = useState<KbInviteRecord>();
  useEffect(() => toastOnError(readOrCreate(kbApi, kbGuid).then(setRecord)), [kbApi, kbGuid]);

  const change = (changes: Partial<KbInviteRecord>) =>
    run(async () => {
      if (!record) return;
      const { id, code, ...terms } = { ...record, ...changes };
      const answer = await kbApi.updateKbInvite(id, { ...terms, refreshCode: false });
      setRecord({ id, ...terms, code: typeof answer === "string" ? answer : code });
    });

  return (
    <TeamDialog open disableFooterButton titleId="group.linkInvite.title" onClose={onClose}>
      {record?.active === false && (
        <Form>
          {text("group.inviteLink.stopped")}
          <DialogButton id="group.openLink.button" loading={busy} onClick={() => change({ active: true })} />
        </Form>
      )}
      {record?.active && (
        <>
          <Line style={{ gap: 24 }}>
            <Form style={{ flex: 1 }}>
              <GroupRoleSelect role={record.userRole} onChange={(userRole) => change({ userRole })} />
              <SwitchLine
                labelId="group.invite.needAdminPermit"
                checked={record.needAdminPermit}
                onChange={(needAdminPermit) => change({ needAdminPermit })}
              />
            </Form>
            <QrCode text={inviteLink(account, record)} size={88} label={text("team.invite.link")} />
          </Line>
          <DialogFooter>
            <DialogCancelButton id="group.inviteLink.stop" loading={busy} onClick={() => change({ active: false })} />
            <DialogButton id="group.inviteLink.copy" onClick={() => copyText(inviteLink(account, record))} />
          </DialogFooter>
        </>
      )}
    </TeamDialog>
  );
}
