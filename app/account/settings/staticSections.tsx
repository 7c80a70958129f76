import { CircleCheck } from "lucide-react";
import { useState } from "react";
import { getOsInfo } from "../security/deviceInfo.ts";
import { useText } from "../../texts/useText.ts";
import { OrvInput } from "../../uikit/controls/OrvInput.tsx";
import { SettingButton, SettingCheckbox, SettingInfo, SettingText } from "../../uikit/dialogs/settingKit.tsx";
import { FormField } from "../../uikit/dialogs/FormDialog.tsx";
import { SettingGroup, SettingLine } from "./settingControls.tsx";

// Two pages without actions, to which no entry of the dialog leads. What works of them is in the About dialog.

export function FeedbackSection() {
  const text = useText();
  const [email, setEmail] = useState("");
  const [description, setDescription] = useState("");
  const [reportLog, setReportLog] = useState(false);
  return (
    <>
      <SettingGroup titleId="setting.runLog" beside={<SettingButton id="setting.saveAs" />}>
        <OrvInput multiline disabled value="" placeholder={text("setting.runLog")} inputProps={{ minRows: 6 }} />
      </SettingGroup>
      <SettingGroup titleId="setting.EmailFeedback">
        <FormField labelId="setting.Email" value={email} onChange={setEmail} />
        <OrvInput
          multiline
          value={description}
          placeholder={text("setting.EmailFeedbackPlaceholder")}
          inputProps={{ minRows: 4 }}
          onChange={({ target }) => setDescription(target.value)}
        />
        <SettingLine>
          <SettingCheckbox labelId="setting.reportLog" value={reportLog} onChange={setReportLog} />
          <SettingInfo content={`${window.orvApp.version} ${getOsInfo()}`} />
        </SettingLine>
        <SettingButton id="setting.send" disabled={!reportLog} />
      </SettingGroup>
    </>
  );
}

export function AboutSection() {
  return (
    <>
      <SettingLine>
        <CircleCheck size={18} />
        <SettingText id="setting.latestVersion" />
        <SettingButton id="setting.updating" />
      </SettingLine>
      <SettingCheckbox disabled value labelId="setting.autoUpdated" onChange={() => {}} />
      <SettingLine>
        <SettingText content={window.orvApp.version} />
        <SettingInfo id="setting.latestVersionLabel" />
      </SettingLine>
      <SettingGroup titleId="setting.openSourceProtocol">
        <SettingInfo id="aboutDialog.copyright" />
      </SettingGroup>
    </>
  );
}
