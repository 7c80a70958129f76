import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { HistoryEntity, VersionData, VersionEntity } from "./HistoryEntity.ts";

/** The note versions of one knowledge base, for pages. */
export class HistoryApi extends BaseInjectClass {
  private readonly history = this.container.get("history.service");

  /** For a note's own history `objGuid` is its guid and `objType` is "document". */
  getHistory(docGuid: string, objGuid: string, objType: string): Promise<HistoryEntity> {
    return this.history.getHistory(this.kbGuid, docGuid, objType, objGuid);
  }

  /** @param isCurrent For the first entry of the list, which this call turns into the marker of the live note. */
  getVersionData(docGuid: string, version: VersionEntity, isCurrent = false): Promise<VersionData> {
    return this.history.getVersionData(this.kbGuid, docGuid, version, isCurrent);
  }

  revertVersion(docGuid: string, version: VersionEntity): Promise<void> {
    return this.history.revertVersion(this.kbGuid, docGuid, version);
  }
}
