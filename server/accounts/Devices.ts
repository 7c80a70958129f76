import { randomInt, randomUUID } from "node:crypto";
import { ApiError, CODE, EXTERN } from "../http/ApiError.ts";
import type { Outbox } from "../mail/Outbox.ts";
import { pageTexts } from "../pages/pageTexts.ts";
import type { Database } from "../store/Database.ts";
import { AttemptLimit } from "./AttemptLimit.ts";
import type { User } from "./Users.ts";

const CHALLENGE_MS = 15 * 60_000;
const MAX_WRONG_CODES = 10;

interface Device {
  /** A number, or the session's id where nobody has made a device of it. */
  id: number | string;
  deviceId: string;
  deviceName: string;
  deviceType: string;
  ip: string;
  lastLoginTime: number;
}

type DeviceDescription = Pick<Device, "deviceId" | "deviceName" | "deviceType">;

interface Challenge {
  expires: number;
  passwordHash: string;
  /** Of the login form. */
  language: string;
  code?: string;
}

/** The devices on which an account is signed in, those that it trusts, and the codes by which a new one joins them. */
export class Devices {
  private readonly challenges = new Map<string, Challenge>();
  private readonly attempts = new AttemptLimit(MAX_WRONG_CODES);

  constructor(
    private readonly db: Database,
    private readonly outbox: Outbox,
  ) {}

  of(user: User): Device[] {
    const sql = `SELECT id, deviceId, deviceName, deviceType, ip, lastLoginTime FROM devices WHERE userGuid = ?1
      UNION ALL SELECT sessionId, sessionId, deviceName, '', ip, lastLoginTime FROM sessions
        WHERE userGuid = ?1 AND expires > ?2 AND deviceId NOT IN (SELECT deviceId FROM devices WHERE userGuid = ?1)
      ORDER BY lastLoginTime DESC`;
    return this.db.all(sql, user.userGuid, Date.now());
  }

  ensure(user: User, id: string): Device {
    const device = this.of(user).find((candidate) => String(candidate.id) === id);
    if (!device) throw ApiError.missing("The device");
    return device;
  }

  /** @returns the device's id, which we choose when the device has none yet. */
  trust(user: User, { deviceId: givenId, deviceName, deviceType }: DeviceDescription, ip: string): string {
    const deviceId = givenId || randomUUID();
    const { userGuid } = user;
    this.db.upsert("devices", { userGuid, deviceId, deviceName, deviceType, ip, lastLoginTime: Date.now() });
    return deviceId;
  }

  /** @returns whether the account trusts this device. */
  noteSignIn(user: User, deviceId: string, ip: string): boolean {
    const sql = "UPDATE devices SET ip = ?, lastLoginTime = ? WHERE userGuid = ? AND deviceId = ?";
    return this.db.run(sql, ip, Date.now(), user.userGuid, deviceId) > 0;
  }

  rename({ id }: Device, deviceName: string): void {
    this.db.run("UPDATE devices SET deviceName = ? WHERE id = ?", deviceName, id);
    this.db.run("UPDATE sessions SET deviceName = ? WHERE sessionId = ?", deviceName, id);
  }

  remove(device: Device): void {
    this.db.run("DELETE FROM devices WHERE id = ?", device.id);
  }

  /** Call after the right password. The verifying calls carry none, so without this a code alone would sign in. */
  challenge({ userGuid, passwordHash }: User, language: string): void {
    this.challenges.set(userGuid, { expires: Date.now() + CHALLENGE_MS, passwordHash, language });
  }

  async sendCode(user: User, ip: string): Promise<void> {
    const challenge = this.openChallenge(user);
    if (!challenge) throw new ApiError(CODE.noRight, "Sign in with your password first");
    const value = (challenge.code = String(randomInt(1_000_000)).padStart(6, "0"));
    await this.outbox.send(user.userId, { kind: "code", value }, pageTexts(challenge.language), ip);
  }

  /** A code is good once. */
  checkCode(user: User, code: string): void {
    const challenge = this.openChallenge(user);
    if (challenge) this.attempts.count(user.userGuid);
    if (challenge?.code !== code) throw new ApiError(CODE.wrongSmsCode, "Invalid code", EXTERN.invalidCaptcha);
    this.attempts.forget(user.userGuid);
    this.challenges.delete(user.userGuid);
  }

  lastCode(user: User): string | undefined {
    return this.openChallenge(user)?.code;
  }

  private openChallenge(user: User): Challenge | undefined {
    const challenge = this.challenges.get(user.userGuid);
    const isOpen = challenge && challenge.expires > Date.now() && challenge.passwordHash === user.passwordHash;
    return isOpen ? challenge : undefined;
  }
}
