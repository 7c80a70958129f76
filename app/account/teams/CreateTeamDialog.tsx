import MenuItem from "@mui/material/MenuItem";
import Step from "@mui/material/Step";
import StepLabel from "@mui/material/StepLabel";
import Stepper from "@mui/material/Stepper";
import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { isMessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { copyText } from "../../viewkit/clipboard.ts";
import { OrvInput } from "../../uikit/controls/OrvInput.tsx";
import { DialogButton, DialogCancelButton, DialogFooter } from "../../uikit/dialogs/dialogKit.tsx";
import { SettingDialog } from "../../uikit/dialogs/SettingDialog.tsx";
import { QrCode } from "../../uikit/feedback/QrCode.tsx";
import { OrvSelect } from "../../uikit/inputs/OrvSelect.tsx";
import { useRequest } from "../../uikit/notices/useRequest.ts";
import { ChoiceGrid } from "./ChoiceGrid.tsx";
import { InviteMembersDialog } from "./InviteMembersDialog.tsx";
import { refreshSidebarList } from "./refreshSidebarList.ts";
import { Field, Form, Line, Tip } from "./teamControls.tsx";
import { TeamCreation } from "./TeamCreation.ts";

const Frame = styled(SettingDialog)({ "& .MuiDialog-paper": { width: "max(70vw, 800px)" } });
const Column = styled(Form)({
  alignContent: "start",
  width: "min(400px, 100%)",
  minHeight: 270,
  margin: "32px auto 0",
});

type StepProps = { creation: TeamCreation };

const NameStep = observer(function NameStep({ creation, onEnter }: StepProps & { onEnter: () => void }) {
  const text = useText();
  const { errorField } = creation;
  return (
    <Column>
      <Field
        required
        labelId="label.team.name"
        tipId="label.teamName.tip"
        errorId={errorField === "teamName" && "error.teamName.length"}
      >
        <OrvInput
          autoFocus
          value={creation.name}
          error={errorField === "teamName"}
          inputProps={{ "aria-label": text("label.team.name") }}
          onChange={({ target }) => creation.type({ name: target.value })}
          onEnterInput={onEnter}
        />
      </Field>
      <Field
        required
        labelId="label.team.tel"
        tipId="label.teamTel.tip"
        errorId={errorField === "teamTel" && "error.teamTel"}
      >
        <OrvInput
          value={creation.phone}
          error={errorField === "teamTel"}
          placeholder="+1-5550100"
          inputProps={{ "aria-label": text("label.team.tel") }}
          onChange={({ target }) => creation.type({ phone: target.value })}
          onEnterInput={onEnter}
        />
      </Field>
    </Column>
  );
});

const GroupStep = observer(function GroupStep({ creation }: StepProps) {
  const text = useText();
  const industryName = (key: string) => {
    const id = `label.industry.${key}`;
    return isMessageId(id) ? text(id) : key;
  };
  return (
    <Column>
      <Field required labelId="label.team.industry" tipId="label.teamIndustry.tip">
        <OrvSelect
          fullWidth
          value={creation.industry}
          inputProps={{ "aria-label": text("label.team.industry") }}
          selectList={creation.industries}
          renderMenuItem={(key) => (
            <MenuItem key={key} value={key}>
              {industryName(key)}
            </MenuItem>
          )}
          onChange={({ target }) => creation.chooseIndustry(target.value)}
        />
      </Field>
      <Field labelId="label.team.defaultGroup" tipId="label.defaultGroup.tip">
        <ChoiceGrid>
          {creation.recommended.map(({ key, name }) => (
            <button
              key={key}
              type="button"
              aria-pressed={key === creation.groupKey}
              onClick={() => creation.update({ groupKey: key })}
            >
              {name}
            </button>
          ))}
        </ChoiceGrid>
      </Field>
    </Column>
  );
});

function InviteStep({ creation: { link, bizGuid, kb } }: StepProps) {
  const text = useText();
  const [isInviting, setInviting] = useState(false);
  const close = () => setInviting(false);
  return (
    <Column style={{ justifyItems: "center", textAlign: "center" }}>
      <QrCode text={link} size={128} label={text("team.invite.link")} />
      <Tip>{text("label.inviteQrcode.tip")}</Tip>
      <Line>
        <DialogCancelButton id="group.inviteLink.copy" onClick={() => copyText(link)} />
        <DialogCancelButton id="label.invite.email" onClick={() => setInviting(true)} />
      </Line>
      <InviteMembersDialog open={isInviting} bizGuid={bizGuid} kb={kb} bizUsers={[]} groupUsers={[]} onClose={close} />
    </Column>
  );
}

/** Creates a team with its first group, and invites people. It keeps its step while it is closed. */
export const CreateTeamDialog = observer(function CreateTeamDialog(props: { open: boolean; onClose: () => void }) {
  const store = useAppStore();
  const text = useText();
  const { busy, run } = useRequest();
  const [creation] = useState(() => new TeamCreation(store.requireUser()));
  const { step } = creation;
  const next = () => run(() => creation.next().finally(() => creation.bizGuid && refreshSidebarList(store)));

  return (
    <Frame {...props} disableFooterButton titleId="dialog.create.team.title">
      <Stepper alternativeLabel activeStep={step}>
        {([1, 2, 3] as const).map((number) => (
          <Step key={number}>
            <StepLabel>{text(`label.createTeam.step.${number}`)}</StepLabel>
          </Step>
        ))}
      </Stepper>
      {step === 0 && <NameStep creation={creation} onEnter={next} />}
      {step === 1 && <GroupStep creation={creation} />}
      {step === 2 && <InviteStep creation={creation} />}
      <DialogFooter>
        <DialogCancelButton id="button.cancel" onClick={props.onClose} />
        {step === 2 ? (
          <DialogButton id="button.done" onClick={props.onClose} />
        ) : (
          <DialogButton id="button.next" loading={busy} onClick={next} />
        )}
      </DialogFooter>
    </Frame>
  );
});
