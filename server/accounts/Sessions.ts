import { createHash, randomBytes, randomUUID } from "node:crypto";
import { ApiError, CODE } from "../http/ApiError.ts";
import type { Call } from "../http/Call.ts";
import type { Database } from "../store/Database.ts";
import type { Signer } from "../store/Signer.ts";
import { describeAgent } from "./describeAgent.ts";
import type { RightsWatch } from "./RightsWatch.ts";
import type { User, Users } from "./Users.ts";

const DAY_MS = 86_400_000;
const SESSION_IDLE_MS = 365 * DAY_MS;
const TOKEN_LIFE_MS = { access: 7 * DAY_MS, temporary: 30 * 60_000 };

/** An access token signs calls; a temporary one travels in addresses and signs a web page in. */
type TokenKind = keyof typeof TOKEN_LIFE_MS;

/** One sign-in on one device. It outlives its tokens: its auto-login key fetches new ones. */
export interface Session {
  sessionId: string;
  user: User;
  deviceId: string;
}

/** Sign-ins and their tokens. Only the hash of a token is stored. */
export class Sessions {
  constructor(
    private readonly db: Database,
    private readonly users: Users,
    private readonly signer: Signer,
    private readonly rights: RightsWatch,
  ) {}

  open(user: User, deviceId: string, call: Call): Session {
    const sessionId = randomUUID();
    const lastLoginTime = Date.now();
    const origin = { deviceName: describeAgent(call.header("user-agent")), ip: call.ip, lastLoginTime };
    const expires = lastLoginTime + SESSION_IDLE_MS;
    this.db.insert("sessions", { sessionId, userGuid: user.userGuid, deviceId, expires, ...origin });
    return { sessionId, user, deviceId };
  }

  issueToken({ sessionId }: Session, kind: TokenKind): string {
    const token = randomBytes(24).toString("hex");
    this.db.transaction(() => {
      this.db.insert("tokens", { hash: digest(token), kind, sessionId, expires: Date.now() + TOKEN_LIFE_MS[kind] });
      this.db.run("UPDATE sessions SET expires = ? WHERE sessionId = ?", Date.now() + SESSION_IDLE_MS, sessionId);
    });
    return token;
  }

  autoLoginKey(session: Session): string {
    return this.signer.sign("autoLogin", session.sessionId);
  }

  /** What a client stores in place of the password. It comes back in a header, so it holds only ASCII. */
  autoLoginParameter(session: Session): string {
    const userId = session.user.userId.replaceAll(/[^ -~]+/g, encodeURIComponent);
    return JSON.stringify({ userId, key: this.autoLoginKey(session) });
  }

  findByAutoLoginKey(key: string): Session | undefined {
    const sessionId = this.signer.verify("autoLogin", key);
    return typeof sessionId === "string" ? this.find(sessionId) : undefined;
  }

  /** @throws ApiError tokenExpired, also for a token that never was. */
  byToken(token: string, kind: TokenKind = "access"): Session {
    const row = this.tokenRow(token, kind);
    const session = row && row.expires > Date.now() ? this.find(row.sessionId) : undefined;
    if (!session) throw new ApiError(CODE.tokenExpired, "The token has expired");
    return session;
  }

  /** Also finds the session of an expired token, which may still sign out. */
  findByOldToken(token: string): Session | undefined {
    const row = this.tokenRow(token, "access");
    return row && this.find(row.sessionId);
  }

  of(call: Call): Session {
    return this.byToken(tokenOf(call));
  }

  user(call: Call): User {
    return this.of(call).user;
  }

  bindToDevice(session: Session, deviceId: string): void {
    this.db.run("UPDATE sessions SET deviceId = ? WHERE sessionId = ?", deviceId, session.sessionId);
  }

  end(session: Session): void {
    this.db.run("DELETE FROM sessions WHERE sessionId = ?", session.sessionId);
    this.rights.noteLoss(session.user.userGuid);
  }

  isOpen(sessionId: string): boolean {
    return this.db.number("SELECT 1 AS n FROM sessions WHERE sessionId = ?", sessionId) === 1;
  }

  /** A temporary token has been in an address, which others may find. So it opens a session of its own only once. */
  exchange(temporaryToken: string, call: Call): Session {
    const { user, deviceId } = this.byToken(temporaryToken, "temporary");
    this.db.run("DELETE FROM tokens WHERE hash = ?", digest(temporaryToken));
    return this.open(user, deviceId, call);
  }

  endOnDevice(user: User, deviceId: string, keptSessionId: string): void {
    const sql = "DELETE FROM sessions WHERE userGuid = ? AND ? IN (deviceId, sessionId) AND sessionId != ?";
    this.db.run(sql, user.userGuid, deviceId, keptSessionId);
    this.rights.noteLoss(user.userGuid);
  }

  expireTokens(user: User): void {
    const sql = "UPDATE tokens SET expires = ? WHERE sessionId IN (SELECT sessionId FROM sessions WHERE userGuid = ?)";
    this.db.run(sql, Date.now() - 1, user.userGuid);
  }

  dropExpired(): void {
    this.db.run("DELETE FROM sessions WHERE expires < ?", Date.now());
    this.db.run("DELETE FROM tokens WHERE expires < ?", Date.now() - 30 * DAY_MS);
  }

  private tokenRow(token: string, kind: TokenKind): { sessionId: string; expires: number } | undefined {
    return this.db.get("SELECT sessionId, expires FROM tokens WHERE hash = ? AND kind = ?", digest(token), kind);
  }

  private find(sessionId: string): Session | undefined {
    const sql = "SELECT userGuid, deviceId FROM sessions WHERE sessionId = ? AND expires > ?";
    const row = this.db.get<{ userGuid: string; deviceId: string }>(sql, sessionId, Date.now());
    const user = row && this.users.get(row.userGuid);
    return user && { sessionId, user, deviceId: row.deviceId };
  }
}

/** Calls made before an account is current carry their token in the address. */
export function tokenOf(call: Call): string {
  return call.query("token") || call.header("x-orv-token");
}

function digest(token: string): string {
  return createHash("sha256").update(token).digest("hex");
}
