/** The sections of the settings dialog. */
export const SettingType = {
  ACCOUNT: "account",
  EDITED_READ: "editAndRead",
  SYNC_SETTING: "syncSetting",
  PREFERENCE: "preference",
  SECURITY: "security",
  FEEDBACK: "feedback",
  ABOUT: "aboutOrvella",
} as const;
export type SettingType = (typeof SettingType)[keyof typeof SettingType];
