import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { SettingsEntity } from "./SettingsEntity.ts";
import { SettingsRepository } from "./SettingsRepository.ts";

/**
 * Which note bodies are kept for offline use: "title" (none), "oneDay", "oneWeek", "oneMonth", "threeMonth" (those
 * changed within that span) or "all".
 */
const SyncPersonalKey = "sync.personal.settings";
const SyncGroupKey = "sync.group.settings";
const DEFAULT_OFFLINE_RANGE = "title";

/** While this setting is "true", the offline download of the knowledge base stops at its next step. */
export function stopDownloadKey(kbGuid: string): string {
  return `sync.kb.data.stop.${kbGuid}`;
}

/** Named settings, stored as text. */
export class SettingsService extends BaseInjectClass {
  private readonly settingsRepository = this.container.get(SettingsRepository);

  async saveSettings(key: string, value: string, category: string, sync: number): Promise<SettingsEntity> {
    const row = SettingsEntity.fromPlain({ key, value, category, sync });
    await this.settingsRepository.putDirect(row);
    return row;
  }

  getSettings(key: string): Promise<SettingsEntity | undefined> {
    return this.settingsRepository.get(key);
  }

  delSettings(key: string): Promise<void> {
    return this.settingsRepository.delete(key);
  }

  getCategorySettings(category: string): Promise<SettingsEntity[]> {
    return this.settingsRepository.query(category);
  }

  all(): Promise<SettingsEntity[]> {
    return this.settingsRepository.all();
  }

  async getPersonalSyncSettings(): Promise<string> {
    return (await this.getSettings(SyncPersonalKey))?.value || DEFAULT_OFFLINE_RANGE;
  }

  async setPersonalSyncSettings(value: string): Promise<void> {
    await this.saveSettings(SyncPersonalKey, value, "sdk", 0);
  }

  async getGroupSyncSettings(): Promise<string> {
    return (await this.getSettings(SyncGroupKey))?.value || DEFAULT_OFFLINE_RANGE;
  }

  async setGroupSyncSettings(value: string): Promise<void> {
    await this.saveSettings(SyncGroupKey, value, "sdk", 0);
  }

  /** Runs a step once for each version. A step that fails is tried again next time. */
  async upgrade(key: string, version: number, step: () => unknown): Promise<void> {
    if (Number.parseInt((await this.getSettings(key))?.value ?? "", 10) === version) return;
    await step();
    await this.saveSettings(key, String(version), "sdk", 0);
  }
}
