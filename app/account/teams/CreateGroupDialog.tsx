import { useRef, useState } from "react";
import { KbEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { OrvInput } from "../../uikit/controls/OrvInput.tsx";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { useRequest } from "../../uikit/notices/useRequest.ts";
import { GroupCertDialog } from "./GroupCertDialog.tsx";
import type { GroupCertValues } from "./groupCertRules.ts";
import { refreshSidebarList } from "./refreshSidebarList.ts";
import { Field, Form, TeamDialog, Line, SwitchLine, Tip } from "./teamControls.tsx";

interface CreateGroupDialogProps {
  bizGuid: string;
  onCreated: (group: KbEntity) => void;
  onClose: () => void;
}

/** Creates a group in a team. An encrypted one needs the team's certificate, which is made here the first time. */
export function CreateGroupDialog({ bizGuid, onCreated, onClose }: CreateGroupDialogProps) {
  const store = useAppStore();
  const text = useText();
  const request = useRequest();
  const { busy, run } = request;
  const [{ bizApi }] = useState(() => store.requireUser());
  const [name, setName] = useState("");
  const nameField = useRef<HTMLInputElement>(null);
  const [offlineRead, setOfflineRead] = useState(true);
  const [isEncrypt, setEncrypt] = useState(false);
  const [hasCert, setHasCert] = useState(false);
  const [asksPassword, setAsksPassword] = useState(false);

  const switchEncryption = async (on: boolean) => {
    if (on && !hasCert && !(await bizApi.getBizCert(bizGuid))) return setAsksPassword(true);
    if (on) setHasCert(true);
    setEncrypt(on);
  };

  const savePassword = async ({ oldPassword, password, hint }: GroupCertValues) => {
    if (hasCert) await bizApi.updateBizCert(bizGuid, oldPassword, password, hint);
    else await bizApi.createBizCert(bizGuid, password, hint);
    setHasCert(true);
    setEncrypt(true);
  };

  const create = async () => {
    if (!name.trim()) return;
    const group = KbEntity.fromPlain(await bizApi.createKb(bizGuid, name, offlineRead, isEncrypt, {}));
    refreshSidebarList(store);
    // Whoever has closed the dialog meanwhile is elsewhere.
    if (!nameField.current) return;
    onCreated(group);
    onClose();
  };

  return (
    <TeamDialog
      open
      titleId="group.create.title"
      loading={busy}
      disabledCommitBtn={!name.trim()}
      onCommit={() => run(create)}
      onClose={onClose}
    >
      <Form>
        <Field labelId="label.group.name">
          <OrvInput
            autoFocus
            inputRef={nameField}
            value={name}
            inputProps={{ "aria-label": text("label.group.name") }}
            onChange={({ target }) => setName(target.value)}
            onEnterInput={() => run(create)}
          />
        </Field>
        <div>
          <SwitchLine labelId="label.group.offlineRead" checked={!offlineRead} onChange={(on) => setOfflineRead(!on)} />
          <Tip>{text("group.offline.reading")}</Tip>
        </div>
        <div>
          <SwitchLine
            labelId="label.group.encrypt"
            checked={isEncrypt}
            onChange={(on) => run(() => switchEncryption(on))}
          />
          <Tip>{text("group.encrypt.content")}</Tip>
        </div>
        {isEncrypt && (
          <Line>
            {text("label.group.encrypted")}
            <TextButton sx={(theme) => ({ color: theme.color.primaryActive })} onClick={() => setAsksPassword(true)}>
              {text("button.modify")}
            </TextButton>
          </Line>
        )}
      </Form>
      {asksPassword && (
        <GroupCertDialog
          isInit={!hasCert}
          request={request}
          onSubmit={savePassword}
          onClose={() => setAsksPassword(false)}
        />
      )}
    </TeamDialog>
  );
}
