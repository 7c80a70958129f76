import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { KbEntity } from "./KbEntity.ts";
import { type Cursor, type Cursors, KbVersionEntity, LIST_CHANGED } from "./KbVersionEntity.ts";
import { KbVersionRepository } from "./KbVersionRepository.ts";
import { KbVersionServer } from "./KbVersionServer.ts";

/** This device's value beside the server's. */
interface LocalAndServer<Value> {
  local: Value;
  server: Value;
}

/** The cursors that tell a sync what is left to download. */
export class KbVersionService extends BaseInjectClass {
  private readonly kbVersionRepository = this.container.get(KbVersionRepository);
  private readonly kbVersionServer = this.container.get(KbVersionServer);

  /** Of every knowledge base that the server knows, by guid. */
  async getKbVersions(): Promise<LocalAndServer<Map<string, KbVersionEntity>>> {
    const server = await this.kbVersionServer.getKbVersions();
    const local = await Promise.all(server.map(({ kbGuid }) => this.getLocalKbVersion(kbGuid)));
    return { local: byGuid(local), server: byGuid(server) };
  }

  async getKbVersion(kb: KbEntity): Promise<LocalAndServer<KbVersionEntity>> {
    const server = await this.kbVersionServer.getKbVersion(kb);
    return { local: await this.getLocalKbVersion(kb.kbGuid), server };
  }

  /** The stored cursors, which start at 0 on first use. */
  getLocalKbVersion(kbGuid: string): Promise<KbVersionEntity> {
    return this.change(kbGuid, () => ({}));
  }

  async updateKbVersion(kbGuid: string, changes: Cursors): Promise<void> {
    await this.change(kbGuid, () => changes);
  }

  /** Raises the cursors of a list that travels whole, unless the list has been changed here and waits for upload. */
  async advanceListCursors(kbGuid: string, versions: Cursors): Promise<void> {
    const entries = Object.entries(versions) as [Cursor, number][];
    await this.change(kbGuid, (stored) => {
      if (entries.some(([name]) => stored[name] === LIST_CHANGED)) return {};
      return Object.fromEntries(entries.filter(([name, version]) => version > stored[name]));
    });
  }

  private change(kbGuid: string, changesOf: (stored: KbVersionEntity) => Cursors): Promise<KbVersionEntity> {
    return this.kbVersionRepository.transaction(async () => {
      const stored = await this.kbVersionRepository.get(kbGuid);
      const record = stored ?? KbVersionEntity.initial(kbGuid);
      const changes = changesOf(record);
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
