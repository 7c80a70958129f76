import { Logger } from "../../base/index.ts";

/** The desktop layout was chosen on a mobile device. */
export const KEY_OPEN_DESKTOP_ALWAYS = "openDesktopAlways";
/** This installation's device id, from a device verification. */
export const KEY_ORV_DEVICE_ID = "orv_device_id";
/** Guids of the users whose app lock is on. */
export const KEY_ORV_APP_LOCKER = "orv_device_locker";
/** "kbGuid:docGuid" of the notes whose records have yet to say that they were edited. */
export const KEY_UNREPORTED_NOTES = "unreportedNotes";
/** Titles that a closing window could no longer write into their notes' records. */
export const KEY_UNWRITTEN_TITLES = "unwrittenTitles";

interface LocalValues {
  [KEY_UNWRITTEN_TITLES]: { kbGuid: string; docGuid: string; title: string }[];
  [KEY_UNREPORTED_NOTES]: string[];
  [KEY_OPEN_DESKTOP_ALWAYS]: boolean;
  [KEY_ORV_DEVICE_ID]: string;
  [KEY_ORV_APP_LOCKER]: string[];
  lastLogin: { userId: string; userName: string };
  [extraPaneWidth: `tab.extra.${string}.width`]: number;
}

/** The window's local storage, with values as JSON. Never throws: a damaged value or a full storage is logged. */
export const LocalStore = {
  get<Key extends keyof LocalValues>(key: Key): LocalValues[Key] | null {
    try {
      const text = localStorage.getItem(key);
      return text ? (JSON.parse(text) as LocalValues[Key]) : null;
    } catch (err) {
      Logger.error(`storage get value failed, key: ${key}`, { err });
      return null;
    }
  },

  set<Key extends keyof LocalValues>(key: Key, value: LocalValues[Key]): void {
    try {
      localStorage.setItem(key, JSON.stringify(value));
    } catch (err) {
      Logger.error(`storage set value failed, key: ${key}`, { err });
    }
  },

  remove(key: keyof LocalValues): void {
    localStorage.removeItem(key);
  },
};
