import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { KbEntity } from "./KbEntity.ts";
import { type Cursors, cursorValues, KbVersionEntity, type VersionRange } from "./KbVersionEntity.ts";
import { KbVersionRepository } from "./KbVersionRepository.ts";
import { KbVersionServer } from "./KbVersionServer.ts";

/** This device's value beside the server's. */
interface LocalAndServer<Value> {
  local: Value;
  server: Value;
}

type Changes = Cursors & Partial<Pick<KbVersionEntity, "exchanged" | "lost" | "unknown" | "mayLackFiles">>;

/** The cursors that tell a sync what is left to download. */
export class KbVersionService extends BaseInjectClass {
  private readonly kbVersionRepository = this.container.get(KbVersionRepository);
  private readonly kbVersionServer = this.container.get(KbVersionServer);

  /** Of every knowledge base that the server knows, by guid. */
  async getKbVersions(): Promise<LocalAndServer<Map<string, KbVersionEntity>>> {
    const server = await this.kbVersionServer.getKbVersions(await this.highestSeen());
    await this.noteLost(server[0]?.unknown);
    const local = await Promise.all(server.map(({ kbGuid }) => this.getLocalKbVersion(kbGuid)));
    return { local: byGuid(local), server: byGuid(server) };
  }

  async getKbVersion(kb: KbEntity): Promise<LocalAndServer<KbVersionEntity>> {
    const server = await this.kbVersionServer.getKbVersion(kb, await this.highestSeen());
    await this.noteLost(server.unknown);
    return { local: await this.getLocalKbVersion(kb.kbGuid), server };
  }

  /** The stored cursors, which start at 0 on first use. */
  getLocalKbVersion(kbGuid: string): Promise<KbVersionEntity> {
    return this.change(kbGuid, () => ({}));
  }

  async updateKbVersion(kbGuid: string, changes: Changes): Promise<void> {
    await this.change(kbGuid, () => changes);
  }

  private async highestSeen(): Promise<number> {
    const stored = await this.kbVersionRepository.all();
    return Math.max(0, ...stored.flatMap(cursorValues));
  }

  /**
   * Marks every knowledge base that this concerns at once: as soon as one of them has been synced, this device has seen
   * newer versions, and the server doesn't say it again.
   */
  private async noteLost(range: VersionRange | undefined): Promise<void> {
    if (!range) return;
    const isLost = (seen: number) => seen > range.after && seen < range.before;
    await this.kbVersionRepository.transaction(async () => {
      const concerned = (await this.kbVersionRepository.all()).filter((stored) => cursorValues(stored).some(isLost));
      await this.kbVersionRepository.putDirect(concerned.map((stored) => Object.assign(stored, { lost: range })));
    });
  }

  private change(kbGuid: string, changesOf: () => Changes): Promise<KbVersionEntity> {
    return this.kbVersionRepository.transaction(async () => {
      const stored = await this.kbVersionRepository.get(kbGuid);
      const record = stored ?? KbVersionEntity.initial(kbGuid);
      const changes = changesOf();
      if (!stored || Object.keys(changes).length > 0) {
        await this.kbVersionRepository.putDirect(Object.assign(record, changes));
      }
      return record;
    });
  }
}

function byGuid(records: KbVersionEntity[]): Map<string, KbVersionEntity> {
  return new Map(records.map((record) => [record.kbGuid, record]));
}
