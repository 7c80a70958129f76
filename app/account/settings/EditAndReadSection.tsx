import { range } from "es-toolkit";
import { observer } from "mobx-react-lite";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { NoteTitleType } from "../../store/settings/displaySettings.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { SettingCheckbox } from "../../uikit/dialogs/settingKit.tsx";
import { SettingGroup, SettingLine, SettingSelect } from "./settingControls.tsx";

const SIZES = [
  { name: "textFontSize", options: range(14, 25), unit: "px" },
  { name: "paragraphSpacing", options: range(8, 32), unit: "px" },
  { name: "textIndent", options: range(15), unit: "" },
] as const;

const FULL_WIDTH = "100%";

const TITLE_TEXTS: Record<number, MessageId> = {
  [NoteTitleType.Empty]: "setting.title.empty",
  [NoteTitleType.Date]: "setting.title.date",
  [NoteTitleType.DateWithTime]: "setting.title.dateWithTime",
};

export const EditAndReadSection = observer(function EditAndReadSection() {
  const { display } = useAppStore();
  const text = useText();
  return (
    <>
      <SettingGroup titleId="setting.readNote">
        <SettingCheckbox
          labelId="setting.openNoteInNewTab"
          value={display.openNoteInNewTabAlways}
          onChange={display.setOpenNoteInNewTabAlways}
        />
        <SettingCheckbox
          labelId="setting.showTabAlways"
          value={display.showTabAlways}
          onChange={display.setShowTabAlways}
        />
      </SettingGroup>
      <SettingGroup titleId="setting.editNote">
        <SettingCheckbox
          labelId="setting.doubleClickEditing"
          value={display.doubleClickEditing}
          onChange={display.setDoubleClickEditing}
        />
        <SettingCheckbox
          labelId="setting.showBlockIcon"
          value={display.showBlockIcon}
          onChange={display.setShowBlockIcon}
        />
        <SettingCheckbox
          labelId="setting.hideShiftEnterSymbol"
          value={display.hideShiftEnterSymbol}
          onChange={display.setHideShiftEnterSymbol}
        />
        {SIZES.map(({ name, options, unit }) => (
          <SettingLine key={name}>
            <span className="label">{text(`setting.${name}`)}</span>
            <SettingSelect
              labelId={`setting.${name}`}
              minWidth={96}
              options={options}
              optionText={(size) => `${size}${unit}`}
              value={display.editorStyle[name]}
              onChange={(size) => display.setEditorStyle({ [name]: size })}
            />
          </SettingLine>
        ))}
        <SettingLine>
          <span className="label">{text("setting.editorWidth")}</span>
          <SettingSelect
            labelId="setting.editorWidth"
            minWidth={96}
            options={["800px", "1024px", FULL_WIDTH]}
            optionText={(width) => (width === FULL_WIDTH ? text("setting.fullWidth") : width)}
            value={display.editorStyle.editorWidth}
            onChange={(editorWidth) => display.setEditorStyle({ editorWidth })}
          />
        </SettingLine>
        <SettingLine>
          <span className="label">{text("setting.defaultNoteTitle")}</span>
          <SettingSelect<number>
            labelId="setting.defaultNoteTitle"
            minWidth={120}
            options={Object.values(NoteTitleType)}
            optionText={(type) => text(TITLE_TEXTS[type] ?? "setting.title.empty")}
            value={display.noteTitleType}
            onChange={display.setNoteTitleType}
          />
        </SettingLine>
        <SettingLine role="group" aria-label={text("setting.quickInsertMenuTrigger")}>
          <span className="label">{text("setting.quickInsertMenuTrigger")}</span>
          {["/", "、", "+"].map((character) => (
            <SettingCheckbox
              key={character}
              content={<span style={{ marginRight: 12 }}>{character}</span>}
              value={display.quickInsertMenuTrigger[character] ?? false}
              onChange={(on) => display.setQuickInsertMenuTrigger({ [character]: on })}
            />
          ))}
        </SettingLine>
      </SettingGroup>
    </>
  );
});
