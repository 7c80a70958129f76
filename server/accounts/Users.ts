import { randomUUID } from "node:crypto";
import { z } from "zod";
import { ApiError, CODE, EXTERN } from "../http/ApiError.ts";
import type { Database } from "../store/Database.ts";
import type { KnowledgeBases } from "../teams/KnowledgeBases.ts";
import { AttemptLimit } from "./AttemptLimit.ts";
import { type Cost, hashPassword, isPassword } from "./passwords.ts";
import type { RightsWatch } from "./RightsWatch.ts";

export interface User {
  userGuid: string;
  /** What the user signs in with: an e-mail address or a mobile number. */
  userId: string;
  emailVerified: number;
  verifiedMobile: string | null;
  /** The number that the user signed in with before they had an address, and never verified. */
  unverifiedMobile: string | null;
  displayName: string;
  passwordHash: string;
  /** The personal knowledge base. */
  kbGuid: string;
  created: number;
  /** 1 when an unknown device must be verified by a code. */
  secureLogin: number;
  /** Note tokens hold the number that they were made under; raising it ends them all. */
  noteTokenEpoch: number;
  avatarVersion: number;
  avatarHash: string | null;
  avatarType: string | null;
}

const MAX_WRONG_PASSWORDS = 10;

export const userIdField = z
  .string()
  .trim()
  .max(254)
  .regex(/^(?:[^\s@\p{C}]+@[^\s@\p{C}]+|\+?\d{5,20})$/u, "must be an e-mail address or a mobile number");
export const newPasswordField = z.string().min(6, "must have at least 6 characters").max(1024);

export function contactOf(userId: string): { email: string; mobile: string } {
  return userId.includes("@") ? { email: userId, mobile: "" } : { email: "", mobile: userId };
}

/** The accounts of this server. */
export class Users {
  private readonly attempts = new AttemptLimit(MAX_WRONG_PASSWORDS);

  constructor(
    private readonly db: Database,
    private readonly kbs: KnowledgeBases,
    private readonly rights: RightsWatch,
    private readonly passwordCost?: Cost,
  ) {}

  get(userGuid: string): User | undefined {
    return this.db.get("SELECT * FROM users WHERE userGuid = ?", userGuid);
  }

  findById(userId: string): User | undefined {
    return this.db.get("SELECT * FROM users WHERE userId = ?", userId.trim());
  }

  /** Clients name other people by guid in some calls and by sign-in id in others. */
  find(guidOrId: string): User | undefined {
    return this.get(guidOrId) ?? this.findById(guidOrId);
  }

  ensure(guidOrId: string): User {
    const user = this.find(guidOrId);
    if (!user) throw ApiError.missing(`The account ${guidOrId}`);
    return user;
  }

  /** Names all of them that have no account at once, for whoever invites them. */
  ensureAll(people: { userId: string }[]): void {
    const strangers = people.filter(({ userId }) => !this.find(userId)).map(({ userId }) => userId);
    if (strangers.length > 0) throw new ApiError(CODE.missing, strangers.join(", "), EXTERN.noAccount);
  }

  /** Makes the account together with its personal knowledge base. */
  async register(userId: string, password: string, displayName = userId.replace(/@.*/, "")): Promise<User> {
    const passwordHash = await hashPassword(password, this.passwordCost);
    return this.db.transaction(() => {
      if (this.findById(userId)) throw new ApiError(CODE.userIdTaken, "This account already exists");
      const [userGuid, kbGuid] = [randomUUID(), randomUUID()];
      this.db.insert("users", { userGuid, userId, displayName, passwordHash, kbGuid, created: Date.now() });
      const user = this.ensure(userGuid);
      this.kbs.createPersonal(user);
      return user;
    });
  }

  /**
   * @param ip Where the attempt comes from: somebody who guesses elsewhere must not keep the owner out.
   * @throws ApiError wrongPassword, also for an unknown account; tooOften after repeated failures.
   */
  async authenticate(userId: string, password: string, ip: string): Promise<User> {
    const attemptKey = `${userId.trim().toLowerCase()} ${ip}`;
    this.attempts.count(attemptKey);
    const hash = this.findById(userId)?.passwordHash;
    const matches = !!hash && (await isPassword(password, hash));
    const user = this.findById(userId); // The password may have been changed while we computed.
    if (!matches || user?.passwordHash !== hash) throw new ApiError(CODE.wrongPassword, "Invalid account or password");
    this.attempts.forget(attemptKey);
    return user;
  }

  /**
   * Signs the account out everywhere but in the session `keptSessionId`.
   * @throws ApiError wrongPassword when `user` has another password by now.
   */
  async setPassword(user: User, password: string, keptSessionId = ""): Promise<void> {
    const passwordHash = await hashPassword(password, this.passwordCost);
    this.db.transaction(() => {
      const sql = "UPDATE users SET passwordHash = ? WHERE userGuid = ? AND passwordHash = ?";
      if (this.db.run(sql, passwordHash, user.userGuid, user.passwordHash) === 0)
        throw new ApiError(CODE.wrongPassword, "The password has been changed meanwhile");
      this.db.run("DELETE FROM sessions WHERE userGuid = ? AND sessionId != ?", user.userGuid, keptSessionId);
      this.endNoteTokens(user);
    });
  }

  endNoteTokens(user: User): void {
    this.db.run("UPDATE users SET noteTokenEpoch = noteTokenEpoch + 1 WHERE userGuid = ?", user.userGuid);
    this.rights.noteLoss(user.userGuid);
  }

  rename(user: User, displayName: string): void {
    this.db.transaction(() => {
      // An avatar without a picture shows the name's initials.
      const sql =
        "UPDATE users SET displayName = ?, avatarVersion = avatarVersion + (avatarHash IS NULL) WHERE userGuid = ?";
      this.db.run(sql, displayName, user.userGuid);
      for (const kb of this.kbs.of(user)) this.kbs.nextVersion(kb.kbGuid, "userVersion");
    });
  }

  setSecureLogin(user: User, on: boolean): void {
    this.db.run("UPDATE users SET secureLogin = ? WHERE userGuid = ?", Number(on), user.userGuid);
  }

  setAvatar(user: User, hash: string, type: string): void {
    const sql = "UPDATE users SET avatarHash = ?, avatarType = ?, avatarVersion = avatarVersion + 1 WHERE userGuid = ?";
    this.db.run(sql, hash, type, user.userGuid);
  }
}
