import type { ZodType } from "zod";
import { Locker } from "../../../base/index.ts";
import type { UserServices } from "../../../sdk/index.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { SettingsSnapshot } from "./SettingsSnapshot.ts";

/** Typed access to the settings of one user. Reads and writes take effect in the order of their calls. */
export class UserSettings {
  private readonly order = new Locker();
  /** The latest value of each key that waits to be written; null deletes. A burst of writes stores only that one. */
  private readonly unwritten = new Map<string, string | null>();

  constructor(private readonly user: UserServices) {}

  get userGuid(): string {
    return this.user.account.userGuid;
  }

  get(key: string): Promise<string | undefined> {
    return this.order.run(() => this.user.settingsApi.get(key));
  }

  async getBool(key: string, fallback = false): Promise<boolean> {
    return (await this.snapshotOf(key)).getBool(key, fallback);
  }

  async getInt(key: string, fallback = 0): Promise<number> {
    return (await this.snapshotOf(key)).getInt(key, fallback);
  }

  async getString(key: string, fallback = ""): Promise<string> {
    return (await this.get(key)) ?? fallback;
  }

  async getObject<T>(key: string, schema: ZodType<T>): Promise<T | undefined> {
    return (await this.snapshotOf(key)).getObject(key, schema);
  }

  async all(): Promise<SettingsSnapshot> {
    const records = await this.order.run(() => this.user.settingsApi.all());
    return new SettingsSnapshot(new Map(records.map(({ key, value }) => [key, value])));
  }

  set(key: string, text: string): Promise<void> {
    return this.write(key, text);
  }

  setString(key: string, text: string): Promise<void> {
    return this.write(key, text);
  }

  setBool(key: string, flag: boolean): Promise<void> {
    return this.write(key, flag ? "1" : "0");
  }

  setInt(key: string, value: number): Promise<void> {
    return this.write(key, String(Math.round(value)));
  }

  setObject(key: string, value: object): Promise<void> {
    return this.write(key, JSON.stringify(value));
  }

  del(key: string): void {
    logFailure(this.write(key, null), `Failed to delete setting ${key}`);
  }

  private async snapshotOf(key: string): Promise<SettingsSnapshot> {
    return new SettingsSnapshot(new Map([[key, await this.get(key)]]));
  }

  private write(key: string, text: string | null): Promise<void> {
    this.unwritten.set(key, text);
    return this.order.run(async () => {
      const latest = this.unwritten.get(key);
      if (latest === undefined) return;
      if (latest === null) await this.user.settingsApi.del(key);
      else await this.user.settingsApi.set(key, latest, "default", 0);
      // Only now: after a failure, the next call of the burst must try again instead of reporting success.
      if (this.unwritten.get(key) === latest) this.unwritten.delete(key);
    });
  }
}
