import { randomInt } from "node:crypto";
import { ApiError, CODE, EXTERN } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import type { PageTexts } from "../pages/pageTexts.ts";
import type { Services } from "../Services.ts";
import { AttemptLimit } from "./AttemptLimit.ts";
import { contactOf, type User } from "./Users.ts";

const CODE_LIFE_MS = 15 * 60_000;
const LINK_LIFE_MS = 24 * 60 * 60_000;
const MAX_MESSAGES = 10;
const MAX_WRONG_CODES = 10;

export const VERIFY_EMAIL_PATH = "/as/users/verify_email";

/** How the user can be reached. The sign-in id is one of the two, the address whenever there is one. */
export function contactsOf(user: User): { email: string; mobile: string } {
  const { email, mobile } = contactOf(user.userId);
  return { email, mobile: user.verifiedMobile ?? (mobile || user.unverifiedMobile || "") };
}

/** Changes and verifies the e-mail addresses and mobile numbers of accounts. */
export class Contacts {
  private readonly codes = new Map<string, { mobile: string; code: string; expires: number }>();
  private readonly messages = new AttemptLimit(MAX_MESSAGES);
  private readonly attempts = new AttemptLimit(MAX_WRONG_CODES);

  constructor(private readonly services: Services) {}

  /** The address becomes the sign-in id, and has yet to be verified. */
  changeEmail(user: User, email: string): void {
    const { db } = this.services;
    db.transaction(() => {
      const sql = "UPDATE users SET emailVerified = 0, unverifiedMobile = ? WHERE userGuid = ?";
      db.run(sql, user.verifiedMobile ? null : contactsOf(user).mobile, user.userGuid);
      this.changeUserId(user, email);
    });
  }

  async sendEmailLink(user: User, { origin, ip }: Call, texts: PageTexts): Promise<void> {
    const { signer, outbox } = this.services;
    const { email } = contactsOf(user);
    if (!email) throw ApiError.missing("The e-mail address");
    this.messages.count(user.userGuid);
    const key = signer.sign("verifyEmail", { userGuid: user.userGuid, email, expires: Date.now() + LINK_LIFE_MS });
    // The address need not be the user's own, so no mail leads where only the user says.
    const ownOrigin = outbox.placeFor(email) === "mail" ? outbox.address : origin;
    const value = `${ownOrigin}${VERIFY_EMAIL_PATH}?key=${key}`;
    await outbox.send(email, { kind: "emailLink", value }, texts, ip);
  }

  /** A link is good only for the address that it was sent to. */
  verifyEmail(key: string): void {
    const { db, signer } = this.services;
    const link = signer.verify("verifyEmail", key) as { userGuid: string; email: string; expires: number } | undefined;
    const sql = "UPDATE users SET emailVerified = 1 WHERE userGuid = ? AND userId = ?";
    if (!link || link.expires < Date.now() || db.run(sql, link.userGuid, link.email) === 0)
      throw new ApiError(CODE.tokenExpired, "The link has expired");
  }

  sendMobileCode(user: User, mobile: string): void {
    if (!/^\+?\d[\d-]{4,19}$/.test(mobile)) throw new ApiError(CODE.invalidMobile, "This is no mobile number");
    this.messages.count(user.userGuid);
    const code = String(randomInt(1_000_000)).padStart(6, "0");
    this.codes.set(user.userGuid, { mobile, code, expires: Date.now() + CODE_LIFE_MS });
    this.services.log.info(`verification code for ${mobile}: ${code}`);
  }

  /** Makes the number the account's, and its sign-in id where the old number was that. A code is good once. */
  verifyMobile(user: User, mobile: string, code: string): void {
    const { db } = this.services;
    this.attempts.count(user.userGuid);
    if (this.codes.get(user.userGuid)?.mobile !== mobile || this.lastCode(user) !== code)
      throw new ApiError(CODE.wrongSmsCode, "Invalid code", EXTERN.invalidCaptcha);
    db.transaction(() => {
      this.setVerifiedMobile(user, mobile);
      if (!contactsOf(user).email) this.changeUserId(user, mobile);
    });
    this.attempts.forget(user.userGuid);
    this.codes.delete(user.userGuid);
  }

  lastCode(user: User): string | undefined {
    const sent = this.codes.get(user.userGuid);
    return sent && sent.expires > Date.now() ? sent.code : undefined;
  }

  removeMobile(user: User): void {
    if (!contactsOf(user).email) throw new ApiError(CODE.invalidMobile, "The account has no e-mail address");
    this.setVerifiedMobile(user, null);
  }

  private setVerifiedMobile({ userGuid }: User, mobile: string | null): void {
    const sql = "UPDATE users SET verifiedMobile = ?, unverifiedMobile = NULL WHERE userGuid = ?";
    this.services.db.run(sql, mobile, userGuid);
  }

  private changeUserId(user: User, userId: string): void {
    const { db, users, kbs, notes, shares, invites } = this.services;
    const holder = users.findById(userId);
    if (holder && holder.userGuid !== user.userGuid)
      throw new ApiError(CODE.userIdTaken, "This account already exists");
    db.run("UPDATE users SET userId = ? WHERE userGuid = ?", userId, user.userGuid);
    // Notes are shared with a sign-in id: they follow the user, and never pass to whoever takes the old one.
    db.run("UPDATE OR REPLACE noteMembers SET memberId = ? WHERE memberId = ?", userId, user.userId);
    shares.renameFriend(user.userId, userId);
    // The administrators' messages name the old id, so these could never be answered, nor made again.
    invites.removeRequestsOf(user.userGuid);
    for (const { kbGuid, type } of kbs.of(user)) {
      kbs.nextVersion(kbGuid, "userVersion");
      if (type !== "person") notes.announceOwnedBy(user, kbGuid);
    }
  }
}
