import Checkbox from "@mui/material/Checkbox";
import FormControlLabel, { type FormControlLabelProps } from "@mui/material/FormControlLabel";
import { styled } from "@mui/material/styles";
import type { ElementType, ReactNode } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import type { MessageValues } from "../../texts/intl.ts";
import { Message } from "../../texts/Message.tsx";
import { buttonColors, DialogButton, type DialogButtonProps } from "./dialogKit.tsx";

interface SettingTextProps {
  id?: MessageId;
  /** The message's values. */
  value?: MessageValues;
  content?: ReactNode;
  children?: ReactNode;
  className?: string;
  component?: ElementType;
}

function PlainText({ id, value, content, children, className, component: Element = "p" }: SettingTextProps) {
  return <Element className={className}>{children ?? content ?? (id && <Message id={id} values={value} />)}</Element>;
}

export const SettingText = styled(PlainText)(({ theme }) => ({
  margin: 0,
  color: theme.color.baseText,
  fontSize: 14,
  lineHeight: "32px",
}));

export const SettingLabel = styled(SettingText)({ fontWeight: 500 });
export const SubSettingLabel = styled(SettingText)({ fontSize: 12, letterSpacing: 0.5, fontWeight: 500 });
export const SettingTitle = styled(SettingText)({ fontSize: 20, fontWeight: 500, lineHeight: "64px" });
export const SubSettingTitle = styled(SettingText)({ fontSize: 16, fontWeight: 500 });

export const SettingInfo = styled(SettingText)(({ theme }) => ({
  color: theme.color.infoSettingText,
  lineHeight: "20px",
  letterSpacing: 0.5,
}));

export const DialogSettingInfo = styled(SettingText)(({ theme }) => ({
  color: theme.color.subSettingLabel,
  fontSize: 12,
}));

const ColoredButton = styled(DialogButton)(({ theme }) => ({
  ...buttonColors(theme.color.normalButton, theme.backgroundColor.normalButton),
  "&.Mui-disabled": {
    color: theme.color.settingDisabledButton,
    backgroundColor: theme.backgroundColor.settingDisabledButton,
  },
  ...(theme.isMobile ? { height: 40, borderRadius: 8 } : { minWidth: 0 }),
}));

export function SettingButton(props: DialogButtonProps) {
  return <ColoredButton fullWidth={window.orvApp.isMobile} {...props} />;
}

const CheckboxRow = styled(FormControlLabel)(({ theme }) => ({
  gap: 8,
  minHeight: 32,
  margin: 0,
  "& .MuiFormControlLabel-label, & .MuiFormControlLabel-label.Mui-disabled": {
    color: theme.color.baseText,
    fontSize: 14,
  },
  "& .MuiCheckbox-root.Mui-disabled": { color: theme.color.circleButtonTextDisabled, opacity: 0.5 },
}));

interface SettingCheckboxProps extends Pick<FormControlLabelProps, "className" | "classes" | "disabled"> {
  labelId?: MessageId;
  labelValues?: MessageValues;
  content?: ReactNode;
  value: boolean;
  onChange: (checked: boolean) => void;
}

export function SettingCheckbox({ labelId, labelValues, content, value, onChange, ...row }: SettingCheckboxProps) {
  return (
    <CheckboxRow
      {...row}
      label={content ?? (labelId && <Message id={labelId} values={labelValues} />)}
      control={<Checkbox size="small" checked={value} onChange={(_event, checked) => onChange(checked)} />}
    />
  );
}
