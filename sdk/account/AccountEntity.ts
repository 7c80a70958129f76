import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

/** The domain of the hosted service, a build setting. Private servers don't ask for a verified mobile number. */
const SERVICE_DOMAIN: string = import.meta.env?.VITE_SERVICE_DOMAIN || "orvella.example";

const verifiedFlag = z
  .unknown()
  .optional()
  .transform((value): number => (value === "verified" || value === 1 ? 1 : 0));

const autoLoginParam = z.object({ userId: z.string().min(1), key: z.string().min(1) });

/** An account that has signed in on this installation: a row of "accounts". Times are ms since 1970. */
export class AccountEntity extends entity("AccountEntity", {
  userId: z.string(),
  /** One of the three markers, or the credential for signing in again, encrypted by `CredentialVault`. */
  password: z.string(),
  /** 1 while signed in. */
  current: z.number(),
  serverUrl: z.string(),
  userGuid: z.string(),
  email: field.optional(z.string()),
  mobile: field.optional(z.string()),
  displayName: z.string(),
  lang: field.optional(z.string()),
  /** The interface language at sign-in. */
  frontLang: field.optional(z.string()),
  emailVerify: verifiedFlag,
  mobileVerify: verifiedFlag,
  created: z.number(),
  userState: z.number(),
  userType: z.string(),
  gmtOffset: field.optional(z.number()),
  /** The personal knowledge base. */
  kbGuid: z.string(),
  kbServer: z.string(),
  token: z.string(),
  /** The server's own address templates by name, as it sent them. */
  endpoint: z.record(z.string(), z.unknown()),
  logLevel: field.or(z.string(), "info"),
  lastLogin: field.or(z.number(), Date.now),
  /** The end of the last full sync on this device; 0 before the first. */
  lastSync: field.or(z.number(), 0),
  /** The end of the last sync with the account server. While it is 0, lists are read from the server. */
  lastAsSync: field.or(z.number(), 0),
  /** The cursor of the message centre. */
  messageVersion: field.or(z.number(), 0),
  myorvEmail: field.optional(z.string()),
  avatarVersion: field.or(z.number(), 0),
}) {
  /** In place of a credential: signed in by token. */
  static readonly OrvTokenLoginPassword = "fvl_qeflv_xekwd_jwhdbdgk";
  /** In place of a credential: signed in by the server's cookie. */
  static readonly OrvAutoLoginPassword = "qyb_nbah_vjfkh_zlpeiqqq";
  /** In place of a credential: signed out. */
  static readonly OrvLogoutPassword = "bzc_xbwqdy_ixkpyqzw";
  static readonly OrvAutoLoginHeader = "orv-auto-login-param";

  /** Whether the text is what a server hands out to be sent instead of the password. */
  static isAutoLoginPassword(text: string): boolean {
    try {
      return autoLoginParam.safeParse(JSON.parse(text)).success;
    } catch {
      return false;
    }
  }

  static canUsePasswordLogin(text: string): boolean {
    const { OrvTokenLoginPassword, OrvAutoLoginPassword, OrvLogoutPassword } = AccountEntity;
    return !["", OrvTokenLoginPassword, OrvAutoLoginPassword, OrvLogoutPassword].includes(text);
  }

  get isOrvServer(): boolean {
    return this.serverUrl.includes(SERVICE_DOMAIN);
  }

  /** Whether the account may make notes public. */
  get verified(): boolean {
    return !this.isOrvServer || (Boolean(this.mobile) && this.mobileVerify === 1);
  }
}

/** What the verification of a new device gives. */
export interface AccountDeviceEntity {
  account: AccountEntity;
  deviceId: string;
}
