import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import type { ReactNode } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { buttonColors, DialogButton } from "../../uikit/dialogs/dialogKit.tsx";
import { SettingDialog } from "../../uikit/dialogs/SettingDialog.tsx";
import { FieldError } from "../../uikit/inputs/FieldError.tsx";
import { OrvSelect } from "../../uikit/inputs/OrvSelect.tsx";
import { StyledSwitch } from "../../uikit/inputs/StyledSwitch.tsx";
import { Authority, roleText } from "./Authority.ts";

export const TeamDialog = styled(SettingDialog)({ "& .MuiDialog-paper": { width: 440 } });

export const Form = styled("div")({ display: "grid", gridTemplateColumns: "100%", gap: 16, fontSize: 14 });

/** On a phone it leaves room for the buttons that a `SavedField` has on its right. */
export const SettingsForm = styled(Form)({ maxWidth: "min(400px, 100% - 46px)" });

export const Line = styled("div")({ display: "flex", alignItems: "center", justifyContent: "space-between", gap: 12 });

export const Tip = styled("p")(({ theme }) => ({
  margin: "4px 0 0",
  color: theme.color.infoSettingText,
  fontSize: 12,
  lineHeight: "18px",
  whiteSpace: "pre-line",
}));

export const DangerButton = styled(DialogButton)(({ theme }) =>
  buttonColors(theme.color.dialogMainButton, theme.backgroundColor.dialogDeleteButton),
);

const Label = styled("div")(({ theme }) => ({
  marginBottom: 6,
  fontWeight: 500,
  "& span": { color: theme.color.error },
}));

interface FieldProps {
  labelId: MessageId;
  required?: boolean;
  tipId?: MessageId;
  /** Stands in place of the tip. */
  errorId?: MessageId | false;
  children: ReactNode;
}

/** A control or a value under its label. */
export function Field({ labelId, required, tipId, errorId, children }: FieldProps) {
  const text = useText();
  return (
    <div>
      <Label>
        {text(labelId)}
        {required && <span aria-hidden> *</span>}
      </Label>
      {children}
      {errorId ? <FieldError role="alert">{text(errorId)}</FieldError> : tipId && <Tip>{text(tipId)}</Tip>}
    </div>
  );
}

export function SwitchLine(props: { labelId: MessageId; checked: boolean; onChange: (on: boolean) => void }) {
  const label = useText()(props.labelId);
  return (
    <Line>
      {label}
      <StyledSwitch
        size="small"
        slotProps={{ input: { role: "switch", "aria-label": label } }}
        checked={props.checked}
        onChange={(_event, on) => props.onChange(on)}
      />
    </Line>
  );
}

/** The role that newcomers to a group get. */
export function GroupRoleSelect({ role, onChange }: { role: number; onChange: (role: number) => void }) {
  const text = useText();
  const label = text("group.invite.addAs");
  return (
    <Line>
      {label}
      <OrvSelect
        value={role}
        inputProps={{ "aria-label": label }}
        selectList={Authority.group.codeList}
        renderMenuItem={(code) => (
          <MenuItem key={code} value={code}>
            {roleText(text, "group", code)}
          </MenuItem>
        )}
        onChange={({ target }) => onChange(target.value)}
      />
    </Line>
  );
}
