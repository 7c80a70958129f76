import { styled } from "@mui/material/styles";
import { LayoutTemplate } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { KEY_OPEN_DESKTOP_ALWAYS } from "../../../base/index.ts";
import { showTemplatesSettings } from "../../store/eventBus.ts";
import { useText } from "../../texts/useText.ts";
import { LocalStore } from "../../store/localStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { SettingButton, SettingCheckbox, SettingInfo } from "../../uikit/dialogs/settingKit.tsx";
import { AutoThemeImage, DarkThemeImage, LightThemeImage } from "../../uikit/icons/illustrations.tsx";
import { LinkButton, SettingGroup, SettingLine } from "./settingControls.tsx";

const PREVIEW_KEY = "previewFiles";

const THEMES = [
  { mode: "light", labelId: "setting.themeLight", Picture: LightThemeImage },
  { mode: "dark", labelId: "setting.themeDark", Picture: DarkThemeImage },
  { mode: "auto", labelId: "setting.themeSystemAuto", Picture: AutoThemeImage },
] as const;

const ThemeButton = styled(TextButton)(({ theme }) => ({
  display: "grid",
  justifyItems: "center",
  gap: 8,
  padding: 4,
  fontSize: 13,
  "& svg": { width: 108, height: 72, borderRadius: 8, outline: `1px solid ${theme.borderColor.settingDivider}` },
  "&[aria-pressed=true] svg": { outline: `2px solid ${theme.borderColor.active}`, outlineOffset: 2 },
}));

const ManagerButton = styled(LinkButton)({
  display: "flex",
  alignItems: "center",
  gap: 4,
  marginLeft: 8,
  fontSize: 14,
});

/** The one setting of this page that the store doesn't hold: it is read when a file is opened. */
function PreviewCheckbox() {
  const store = useAppStore();
  const [preview, setPreview] = useState(true);
  useEffect(
    () => logFailure(store.requireSettings().getBool(PREVIEW_KEY, true).then(setPreview), "loadUserSettings"),
    [store],
  );

  const change = (on: boolean) => {
    setPreview(on);
    logFailure(store.requireSettings().setBool(PREVIEW_KEY, on), `Failed to store setting ${PREVIEW_KEY}`);
  };
  return <SettingCheckbox labelId="setting.previewFiles" value={preview} onChange={change} />;
}

/** A browser chooses the layout as the page starts. */
function LayoutSwitch() {
  const isDesktop = LocalStore.get(KEY_OPEN_DESKTOP_ALWAYS) === true || !window.orvApp.isMobile;
  const change = () => {
    LocalStore.set(KEY_OPEN_DESKTOP_ALWAYS, !isDesktop);
    location.reload();
  };
  return (
    <SettingGroup titleId="setting.switchUI">
      <SettingInfo id="setting.switchUIInfo" />
      <SettingButton id={isDesktop ? "setting.toMobile" : "setting.toDesktop"} onClick={change} />
    </SettingGroup>
  );
}

export const PreferenceSection = observer(function PreferenceSection() {
  const { display } = useAppStore();
  const text = useText();
  const { isDesktopApp, isMobile, platform } = window.orvApp;
  return (
    <>
      <SettingGroup titleId="setting.theme">
        <SettingLine>
          {THEMES.map(({ mode, labelId, Picture }) => (
            <ThemeButton key={mode} aria-pressed={display.theme === mode} onClick={() => display.setTheme(mode)}>
              <Picture />
              {text(labelId)}
            </ThemeButton>
          ))}
        </SettingLine>
      </SettingGroup>
      {!isDesktopApp && <LayoutSwitch />}
      <SettingGroup titleId="setting.category">
        <SettingCheckbox
          labelId="setting.showNotesCount"
          value={display.showNotesCount}
          onChange={display.setShowNotesCount}
        />
        <SettingCheckbox
          labelId="setting.showSubfolderNotes"
          value={display.showSubfolderNotes}
          onChange={display.setShowSubfolderNotes}
        />
      </SettingGroup>
      <SettingGroup titleId="setting.preview">
        <PreviewCheckbox />
      </SettingGroup>
      <SettingGroup
        titleId="setting.templates"
        beside={
          <ManagerButton onClick={() => showTemplatesSettings()}>
            <LayoutTemplate size={16} />
            {text("templates.all")}
          </ManagerButton>
        }
      >
        {!isMobile && (
          <SettingCheckbox
            labelId="setting.templatesInfo"
            value={!display.hideTemplates}
            onChange={(shown) => display.setHideTemplates(!shown)}
          />
        )}
      </SettingGroup>
      {isDesktopApp && platform.isMac && (
        <SettingGroup titleId="setting.general">
          <SettingCheckbox
            labelId="setting.autoUpdateNotify"
            value={display.closeAutoUpdateNotify}
            onChange={display.setCloseAutoUpdateNotify}
          />
        </SettingGroup>
      )}
    </>
  );
});
