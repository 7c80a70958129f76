import type { Container } from "../core/Container.ts";
import { Repository } from "../core/Repository.ts";
import { KbEntity } from "./KbEntity.ts";

/** The user's knowledge bases as the server last listed them, with what this device knows of their sync. */
export class KbRepository extends Repository<KbEntity, [kbGuid: string]> {
  constructor(container: Container) {
    super(container, "kbs", KbEntity, () => ({ noteCount: 0, lastSync: 0, dataProgress: 0 }));
  }

  reset(list: KbEntity[]): Promise<void> {
    return this.replaceRows(this.table.toCollection(), list);
  }
}
