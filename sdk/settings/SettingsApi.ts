import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { Action } from "../core/EventMessageEntity.ts";
import { RendererMessageClient } from "../core/RendererMessageClient.ts";
import type { KbEntity } from "../kb/KbEntity.ts";
import type { SettingsEntity } from "./SettingsEntity.ts";
import { type SettingsService, stopDownloadKey } from "./SettingsService.ts";

/** What pages do with the user's settings. */
export class SettingsApi extends BaseInjectClass {
  private readonly kbs = this.container.get("kb.service");
  private readonly messageClient = this.container.get(RendererMessageClient);

  private get settings(): SettingsService {
    this.checkAccount();
    return this.container.get("settings.service");
  }

  /** Writes only what differs from the stored value. Calls take effect in their order, awaited or not. */
  async set(key: string, value: string, category = "default", sync = 0): Promise<void> {
    const { settings } = this;
    const saveIfChanged = async () => {
      if ((await settings.getSettings(key))?.value !== value) await settings.saveSettings(key, value, category, sync);
    };
    await this.container.get("common.repository").executeInTransaction("rw", saveIfChanged, "settings2");
  }

  async get(key: string): Promise<string | undefined> {
    return (await this.settings.getSettings(key))?.value;
  }

  async del(key: string): Promise<void> {
    await this.settings.delSettings(key);
  }

  async getSettings(category: string): Promise<SettingsEntity[]> {
    return this.settings.getCategorySettings(category);
  }

  async getSetting(key: string): Promise<SettingsEntity | undefined> {
    return this.settings.getSettings(key);
  }

  async all(): Promise<SettingsEntity[]> {
    return this.settings.all();
  }

  async getPersonalSyncSettings(): Promise<string> {
    return this.settings.getPersonalSyncSettings();
  }

  async getGroupSyncSettings(): Promise<string> {
    return this.settings.getGroupSyncSettings();
  }

  /** Resolves before the download progress is up to date; "refreshKbList" tells when it is. */
  async setPersonalSyncSettings(value: string): Promise<void> {
    await this.settings.setPersonalSyncSettings(value);
    const kb = await this.kbs.getKb(this.account.kbGuid);
    if (kb) this.updateInBackground(value, [kb]);
  }

  async setGroupSyncSettings(value: string): Promise<void> {
    await this.settings.setGroupSyncSettings(value);
    const groups = (await this.kbs.getKbs()).filter((kb) => !kb.personal);
    this.updateInBackground(value, groups);
  }

  /** Works out how much of the new offline range is at hand, and has the worker start its download afresh. */
  async updateKbProgress(value: string, ...kbs: KbEntity[]): Promise<void> {
    for (const kb of kbs) {
      const docs = this.context.getKbContainer(this.account, kb).get("doc.service");
      await this.kbs.updateKb(kb.kbGuid, { dataProgress: await docs.getDownloadDataProgress(kb.kbGuid, value) });
      await this.settings.saveSettings(stopDownloadKey(kb.kbGuid), "true", "sdk", 0);
    }
    await this.messageClient.send2worker(Action.Worker.StartSync, this.userGuid);
    await this.messageClient.send2renderer(Action.User.RefreshKbList, this.userGuid);
  }

  private updateInBackground(value: string, kbs: KbEntity[]): void {
    this.updateKbProgress(value, ...kbs).catch((err: unknown) => {
      this.container.get("common.logger").error("failed to update kb progress", { class: "SettingsApi", err });
    });
  }
}
