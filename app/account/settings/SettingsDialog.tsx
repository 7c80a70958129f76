import { styled } from "@mui/material/styles";
import Tab from "@mui/material/Tab";
import Tabs from "@mui/material/Tabs";
import { FilePenLine, RefreshCw, ShieldCheck, SlidersHorizontal, UserRound } from "lucide-react";
import type { ComponentType } from "react";
import { useText } from "../../texts/useText.ts";
import { DialogCloseButton, DialogFrame } from "../../uikit/dialogs/DialogFrame.tsx";
import { SettingTitle } from "../../uikit/dialogs/settingKit.tsx";
import { AccountSettings } from "../profile/AccountSettings.tsx";
import { SecuritySettings } from "../security/SecuritySettings.tsx";
import { EditAndReadSection } from "./EditAndReadSection.tsx";
import { PreferenceSection } from "./PreferenceSection.tsx";
import { SettingType } from "./SettingType.ts";
import { AboutSection, FeedbackSection } from "./staticSections.tsx";
import { SyncSettingSection } from "./SyncSettingSection.tsx";

const pages: Record<SettingType, ComponentType> = {
  [SettingType.ACCOUNT]: AccountSettings,
  [SettingType.EDITED_READ]: EditAndReadSection,
  [SettingType.SYNC_SETTING]: SyncSettingSection,
  [SettingType.PREFERENCE]: PreferenceSection,
  [SettingType.SECURITY]: SecuritySettings,
  [SettingType.FEEDBACK]: FeedbackSection,
  [SettingType.ABOUT]: AboutSection,
};

const entries = [
  { type: SettingType.ACCOUNT, Icon: UserRound },
  { type: SettingType.EDITED_READ, Icon: FilePenLine },
  { type: SettingType.SYNC_SETTING, Icon: RefreshCw },
  { type: SettingType.PREFERENCE, Icon: SlidersHorizontal },
  { type: SettingType.SECURITY, Icon: ShieldCheck },
];

/** Too narrow for the sections beside the page: they stand in a row above it. */
const NARROW = "@media (width < 600px)";

const Frame = styled(DialogFrame)({
  "& .MuiDialog-paper": { flexDirection: "row", height: 640, maxHeight: "calc(100% - 32px)", padding: 0 },
  [NARROW]: { "& .MuiDialog-paper": { flexDirection: "column", height: "100%" } },
});

const Sections = styled(Tabs)(({ theme }) => ({
  flex: "none",
  boxSizing: "border-box",
  width: 220,
  padding: "20px 12px",
  backgroundColor: theme.backgroundColor.settingDialogSidebar,
  "& .MuiTabs-indicator": { display: "none" },
  "& .MuiTab-root": {
    justifyContent: "flex-start",
    gap: 4,
    minHeight: 40,
    marginBottom: 4,
    padding: "0 12px",
    borderRadius: 8,
    color: theme.color.baseText,
    fontWeight: 400,
    textAlign: "start",
    textTransform: "none",
    "&:hover": { backgroundColor: theme.backgroundColor.leftPaneDialogButtonActive },
    "&.Mui-selected": { color: theme.color.baseText, backgroundColor: theme.backgroundColor.settingActive },
    "&.Mui-focusVisible": { outline: `2px solid ${theme.borderColor.active}`, outlineOffset: -2 },
  },
  [NARROW]: {
    width: "auto",
    padding: "8px 44px 4px 8px",
    "& .MuiTabs-list": { flexFlow: "row wrap" },
    "& .MuiTab-icon": { display: "none" },
    "& .MuiTab-root": { minWidth: 0 },
  },
}));

const Page = styled("div")({ flex: 1, minWidth: 0, minHeight: 0, display: "flex", flexDirection: "column" });
const Title = styled(SettingTitle)({ padding: "0 40px", [NARROW]: { display: "none" } });
const Scroller = styled("div")({ flex: 1, padding: "0 40px 16px", overflowY: "auto", [NARROW]: { paddingInline: 16 } });

interface SettingsDialogProps {
  open: boolean;
  type: SettingType;
  onTypeChange: (type: SettingType) => void;
  onClose: () => void;
}

/** Frames the page of one section. Each page reads and writes its own settings, and applies a change at once. */
export function SettingsDialog({ open, type, onTypeChange, onClose }: SettingsDialogProps) {
  const text = useText();
  const Section = pages[type];
  return (
    <Frame
      width={1000}
      open={open}
      onClose={onClose}
      slotProps={{ paper: { "aria-label": text("userMenu.settings") } }}
    >
      <Sections
        orientation="vertical"
        selectionFollowsFocus
        value={entries.some((entry) => entry.type === type) && type}
        onChange={(_event, chosen: SettingType) => onTypeChange(chosen)}
      >
        {entries.map(({ type: value, Icon }) => (
          <Tab
            key={value}
            disableRipple
            value={value}
            label={text(`setting.${value}`)}
            icon={<Icon size={18} strokeWidth={1.75} />}
            iconPosition="start"
          />
        ))}
      </Sections>
      <Page role="tabpanel" aria-label={text(`setting.${type}`)}>
        <Title component="h2" id={`setting.${type}`} />
        <Scroller key={type}>
          <Section />
        </Scroller>
      </Page>
      <DialogCloseButton onClick={onClose} />
    </Frame>
  );
}
