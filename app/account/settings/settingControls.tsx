import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import { Check } from "lucide-react";
import { type ReactNode, useId } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { OrvSelect } from "../../uikit/inputs/OrvSelect.tsx";

const Group = styled("section")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  alignItems: "flex-start",
  gap: 4,
  padding: "16px 0 20px",
  borderTop: `1px solid ${theme.borderColor.settingDivider}`,
  "& > header": { display: "flex", alignItems: "center", gap: 8, minHeight: 32 },
  "& h3": { margin: 0, fontSize: 15, fontWeight: 600 },
}));

interface SettingGroupProps {
  titleId: MessageId;
  /** Stands right of the title. */
  beside?: ReactNode;
  children: ReactNode;
}

/** Settings that belong together, under a heading. */
export function SettingGroup({ titleId, beside, children }: SettingGroupProps) {
  const text = useText();
  const headingId = useId();
  return (
    <Group aria-labelledby={headingId}>
      <header>
        <h3 id={headingId}>{text(titleId)}</h3>
        {beside}
      </header>
      {children}
    </Group>
  );
}

/** Texts and controls side by side. A child of the class "label" lines up with those of the other lines. */
export const SettingLine = styled("div")(({ theme }) => ({
  display: "flex",
  flexWrap: "wrap",
  alignItems: "center",
  alignSelf: "stretch",
  gap: "0 12px",
  minHeight: 36,
  fontSize: 14,
  "& > .label": { flex: "none", width: theme.isMobile ? 110 : 200 },
}));

/** An action that looks like a link. */
export const LinkButton = styled(TextButton)(({ theme }) => ({
  color: theme.color.primaryActive,
  "&:hover:enabled": { textDecoration: "underline" },
  "&:disabled": { color: theme.color.infoText },
}));

const Choice = styled(MenuItem)({ justifyContent: "space-between", gap: 12, fontSize: 14 });

interface SettingSelectProps<Value> {
  /** The spoken name. */
  labelId: MessageId;
  options: readonly Value[];
  optionText: (option: Value) => string;
  value: Value;
  minWidth: number;
  disabled?: boolean;
  onChange: (value: Value) => void;
}

export function SettingSelect<Value extends string | number>(props: SettingSelectProps<Value>) {
  const { options, optionText, value } = props;
  const text = useText();
  return (
    <OrvSelect<Value, Value>
      value={value}
      disabled={props.disabled}
      style={{ minWidth: props.minWidth, height: 32 }}
      inputProps={{ "aria-label": text(props.labelId) }}
      selectList={options}
      renderValue={optionText}
      renderMenuItem={(option) => (
        <Choice key={option} value={option}>
          {optionText(option)}
          {option === value && <Check size={16} />}
        </Choice>
      )}
      onChange={({ target }) => props.onChange(target.value as Value)}
    />
  );
}
