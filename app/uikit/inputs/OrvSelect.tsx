import InputBase from "@mui/material/InputBase";
import Select, { type SelectProps } from "@mui/material/Select";
import { styled } from "@mui/material/styles";
import type { ReactNode } from "react";
import { useText } from "../../texts/useText.ts";
import { DropDownIcon } from "../window/windowIcons.tsx";

const Field = styled(InputBase)(({ theme }) => ({
  minWidth: 160,
  height: 40,
  border: `1px solid ${theme.borderColor.orvInput}`,
  borderRadius: 6,
  color: theme.color.baseText,
  backgroundColor: theme.backgroundColor.textArea,
  fontSize: 14,
  "& .MuiSelect-select": { padding: "8px 12px" },
  "& .MuiSelect-icon": { right: 4 },
  "&.Mui-focused": {
    borderRadius: 8,
    outline: `2px solid ${theme.borderColor.orvInputFocus}`,
    outlineOffset: -2,
    backgroundColor: theme.backgroundColor.orvInputFocus,
  },
  "& .MuiSelect-select.Mui-disabled": { WebkitTextFillColor: theme.color.subSettingLabel, cursor: "not-allowed" },
  "&.Mui-disabled .MuiSelect-icon": { color: theme.color.circleButtonDisabled },
}));

const Nothing = styled("li")(({ theme }) => ({
  display: "grid",
  placeItems: "center",
  height: 200,
  color: theme.color.placeholder,
}));

type OrvSelectProps<Option, Value> = SelectProps<Value> & {
  selectList: readonly Option[];
  /** A `MenuItem` with a key and the value that it stands for. */
  renderMenuItem: (option: Option, index: number) => ReactNode;
};

/** The application's drop-down select. */
export function OrvSelect<Option, Value>({
  selectList,
  renderMenuItem,
  MenuProps,
  ...select
}: OrvSelectProps<Option, Value>) {
  const text = useText();
  return (
    <Select
      input={<Field />}
      IconComponent={DropDownIcon}
      MenuProps={{
        anchorOrigin: { vertical: "bottom", horizontal: "left" },
        transformOrigin: { vertical: "top", horizontal: "left" },
        slotProps: { paper: { style: { maxHeight: 250 } } },
        ...MenuProps,
      }}
      {...select}
    >
      {selectList.length > 0 ? (
        selectList.map(renderMenuItem)
      ) : (
        <Nothing aria-disabled>{text("select.noResult")}</Nothing>
      )}
    </Select>
  );
}
