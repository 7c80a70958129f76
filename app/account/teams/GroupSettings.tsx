import { useState } from "react";
import type { KbEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { copyText } from "../../viewkit/clipboard.ts";
import { DialogCancelButton } from "../../uikit/dialogs/dialogKit.tsx";
import { SettingCheckbox } from "../../uikit/dialogs/settingKit.tsx";
import { useConfirmedRequest } from "../../uikit/notices/useRequest.ts";
import { isGroupAdmin, isGroupMember, isTeamAdmin, roleText } from "./Authority.ts";
import type { MemberRow } from "./memberRows.ts";
import { refreshSidebarList } from "./refreshSidebarList.ts";
import { SavedField } from "./SavedField.tsx";
import type { TeamPageProps } from "./TeamAdminDialog.tsx";
import { DangerButton, Field, Line, SettingsForm, Tip } from "./teamControls.tsx";

/** A group's name and flags, the user's place in it, and the ways out of it. */
export function GroupSettings(props: TeamPageProps & { kb: KbEntity; bizUsers: readonly MemberRow[] }) {
  const { biz, kb, onKbChange } = props;
  const store = useAppStore();
  const text = useText();
  const ask = useConfirmedRequest();
  const [{ account, bizApi, kbApi }] = useState(() => store.requireUser());
  const { kbGuid, bizGuid, name = "" } = kb;
  const alias = props.bizUsers.find(({ userGuid }) => userGuid === account.userGuid)?.alias ?? "";

  const forbidOfflineReading = () =>
    ask({ titleId: "group.disable.offlineRead.title", contentId: "group.disable.offlineRead.content" }, async () => {
      await kbApi.updateKbInfo({ kbGuid, offlineRead: 0 });
      refreshSidebarList(store);
    });

  const askAboutGroup = (question: "group.remove" | "group.quite", work: () => Promise<void>) => {
    const content = text(`${question}.content`, { groupName: name });
    ask({ titleId: `${question}.title`, content, dangerousConfirm: true }, async () => {
      await work();
      refreshSidebarList(store);
    });
  };
  /** The group is none of the user's any more. Who administers its team goes on with that. */
  const leaveGroup = () => {
    if (isTeamAdmin(biz)) onKbChange(biz);
    else props.onClose();
  };
  const deleteGroup = () => kbApi.deleteKb(kbGuid).then(leaveGroup);
  const quitGroup = () => kbApi.quitKb(kbGuid).then(leaveGroup);

  return (
    <SettingsForm>
      {isGroupAdmin(kb) ? (
        <SavedField
          labelId="label.group.name"
          saved={name}
          onSave={(kbName) => kbApi.updateKbInfo({ kbGuid, kbName })}
        />
      ) : (
        <Field labelId="label.group.name">{name}</Field>
      )}
      {bizGuid && isGroupMember(kb) && (
        <SavedField
          labelId="label.group.alias"
          saved={alias}
          onSave={(typed) => bizApi.updateBizAlias(bizGuid, account.userGuid, typed)}
        />
      )}
      {isGroupMember(kb) && <Field labelId="label.group.auth">{roleText(text, "group", kb.userGroup)}</Field>}
      {kb.myOrvEmail && (
        <Field labelId="label.group.email">
          <Line>
            {kb.myOrvEmail}
            <DialogCancelButton id="button.copy" onClick={() => copyText(kb.myOrvEmail)} />
          </Line>
        </Field>
      )}
      {bizGuid && (
        <>
          <div>
            <SettingCheckbox
              labelId="label.group.offlineRead"
              value={!kb.offlineRead}
              disabled={!kb.offlineRead || !isGroupAdmin(kb)}
              onChange={forbidOfflineReading}
            />
            <Tip>{text("group.offline.reading")}</Tip>
          </div>
          <div>
            <SettingCheckbox disabled labelId="label.group.encrypt" value={!!kb.isEncrypt} onChange={() => {}} />
            <Tip>{text("group.encrypt.content")}</Tip>
          </div>
        </>
      )}
      <div>
        {kb.isKbOwner && (
          <DangerButton id="group.delete.button" onClick={() => askAboutGroup("group.remove", deleteGroup)} />
        )}
        {!kb.isKbOwner && isGroupMember(kb) && (
          <DialogCancelButton id="group.exit.button" onClick={() => askAboutGroup("group.quite", quitGroup)} />
        )}
      </div>
    </SettingsForm>
  );
}
