import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import type { KbEntity } from "./KbEntity.ts";
import { KbRepository } from "./KbRepository.ts";
import { KbServer } from "./KbServer.ts";

/** The user's knowledge bases. Each record that it reads becomes the one that this context's services go by. */
export class KbService extends BaseInjectClass {
  readonly kbServer = this.container.get(KbServer);
  private readonly kbRepository = this.container.get(KbRepository);
  private readonly logger = this.container.get("common.logger");

  /**
   * The stored record, else the server's. With `remote` this is also how a knowledge base that has moved is found
   * again: the context's requests follow the fresh record, while the row waits for the next list.
   */
  async getKb(kbGuid: string, remote = false): Promise<KbEntity | undefined> {
    const stored = await this.kbRepository.get(kbGuid);
    const fetched = stored && !remote ? undefined : await this.kbServer.getKb(kbGuid);
    if (stored && fetched) {
      // Without these the knowledge base would count as never synced, and folder edits would be refused.
      const { lastSync, dataProgress, noteCount } = stored;
      Object.assign(fetched, { lastSync, dataProgress, noteCount });
    }
    const kb = fetched ?? stored;
    if (kb) return this.publish(kb);

    const { length } = await this.kbRepository.all();
    const notes = `local kb exists: false,remote kb exists: false,kbs length: ${length}`;
    this.logger.error(`kbService#getKb: kb not found: ${kbGuid}, ${notes}`);
    return undefined;
  }

  /** Sorted by type, descending, which puts the personal one before groups and those before a team's. */
  async getKbs(remote = false): Promise<KbEntity[]> {
    const { kbGuid } = this.account;
    let kbs = await this.kbRepository.all();
    if (remote || !kbs.some((kb) => !kb.personal || kb.kbGuid === kbGuid)) {
      const [groups, personal] = await Promise.all([this.kbServer.getKbs(), this.kbServer.getKb(kbGuid)]);
      OrvSdkError.assert(personal, "no personal kb");
      await this.kbRepository.reset([personal, ...groups]);
      kbs = await this.kbRepository.all();
    }
    OrvSdkError.assert(kbs.length > 0, "kbService$getKbs: kb length = 0");
    return kbs.sort((a, b) => Number(a.type < b.type) - Number(a.type > b.type)).map((kb) => this.publish(kb));
  }

  /** Changes the stored record only. */
  async updateKb(kbGuid: string, changes: Partial<KbEntity>): Promise<void> {
    await this.kbRepository.update(kbGuid, changes);
    const kb = await this.kbRepository.get(kbGuid);
    OrvSdkError.assert(kb, "update kb, no kb");
    this.publish(kb);
  }

  async isInKb(kbGuid: string): Promise<boolean> {
    return (await this.getKbs()).some((kb) => kb.kbGuid === kbGuid);
  }

  private publish(kb: KbEntity): KbEntity {
    this.checkAccount();
    this.context.setKb(kb);
    return kb;
  }
}
