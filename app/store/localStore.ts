import { type KEY_APP_LOCKED, type KEY_OPEN_DESKTOP_ALWAYS, Logger } from "../../base/index.ts";

/** This installation's device id, from a device verification. */
export const KEY_ORV_DEVICE_ID = "orv_device_id";
/** Guids of the users whose app lock is on. */
export const KEY_ORV_APP_LOCKER = "orv_device_locker";
/** "kbGuid:docGuid" of the notes whose records have yet to say that they were edited. */
export const KEY_UNREPORTED_NOTES = "unreportedNotes";
/** Followed by the docGuid of such a note: when it was last edited. */
export const KEY_EDITED = "edited:";
/** Titles that a closing window could no longer write into their notes' records. */
export const KEY_UNWRITTEN_TITLES = "unwrittenTitles";
/** Mentions whose members have yet to be told. */
export const KEY_UNSENT_MENTIONS = "unsentMentions";
/** "kbGuid:docGuid" of the protected notes that may have a readable copy on this device. */
export const KEY_UNLOCKED_NOTES = "unlockedNotes";
/** Followed by "kbGuid:docGuid": the body that a closing window could no longer store. */
export const KEY_UNWRITTEN_BODY = "unwrittenBody:";
/** Followed by the same and the time: a body that was sealed with a password which is no longer known. */
export const KEY_UNREADABLE_BODY = "unreadableBody:";
/** Followed by the docGuid of a note with custom styles: up to which version the server called it the user's alone. */
export const KEY_OWN_VERSION = "ownVersion:";
/** Guids of the notes that a window is opening, or was when it ended. */
export const KEY_OPENING_NOTES = "openingNotes";
/** When a window last closed. Writing it tells the others. */
export const KEY_WINDOW_CLOSED = "windowClosed";
/** Guid of the user who was signed out because their password or address is another one now. */
export const KEY_LOGIN_AGAIN = "loginAgain";

/** Who was last signed out, and when. Writing it tells the other tabs. */
export const KEY_SIGNED_OUT = "signedOut";
/** The same of who last signed in. */
export const KEY_SIGNED_IN = "signedIn";

/** Readable, or sealed with a key that is wrapped for the certificate. Earlier releases made one from the password. */
export type LeftText = { json: string } | { wrappedKey: string; sealed: string } | { salt: string; sealed: string };

export interface UnsentMention {
  /** Of the user who has mentioned somebody. */
  userGuid: string;
  kbGuid: string;
  docGuid: string;
  /** The mention box's id. */
  boxId: string;
  /** User id or guid of whom it names. */
  memberId: string;
  /** A `MessageType`. */
  messageType: number;
  /** Until when the user may call the message off. */
  dueMs: number;
}

interface LocalValues {
  [KEY_WINDOW_CLOSED]: number;
  [KEY_OPENING_NOTES]: string[];
  [KEY_UNLOCKED_NOTES]: string[];
  [body: `${typeof KEY_UNWRITTEN_BODY}${string}`]: LeftText;
  [body: `${typeof KEY_UNREADABLE_BODY}${string}`]: LeftText;
  [version: `${typeof KEY_OWN_VERSION}${string}`]: number;
  [time: `${typeof KEY_EDITED}${string}`]: number;
  [KEY_UNWRITTEN_TITLES]: { kbGuid: string; docGuid: string; title: string }[];
  [KEY_UNREPORTED_NOTES]: string[];
  [KEY_UNSENT_MENTIONS]: UnsentMention[];
  [KEY_OPEN_DESKTOP_ALWAYS]: boolean;
  [KEY_ORV_DEVICE_ID]: string;
  [KEY_ORV_APP_LOCKER]: string[];
  [KEY_APP_LOCKED]: true;
  [KEY_LOGIN_AGAIN]: string;
  [KEY_SIGNED_OUT]: { userGuid: string; time: number };
  [KEY_SIGNED_IN]: { userGuid: string; time: number };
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

  /** @returns Whether it is stored now. */
  set<Key extends keyof LocalValues>(key: Key, value: LocalValues[Key]): boolean {
    try {
      localStorage.setItem(key, JSON.stringify(value));
      return true;
    } catch (err) {
      Logger.error(`storage set value failed, key: ${key}`, { err });
      return false;
    }
  },

  remove(key: keyof LocalValues): void {
    localStorage.removeItem(key);
  },
};
