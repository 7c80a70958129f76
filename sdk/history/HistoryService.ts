import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { currentVersion, type HistoryEntity, type VersionData, type VersionEntity } from "./HistoryEntity.ts";

/** Earlier versions of notes. They live on the server only; a reverted note arrives with the next sync. */
export class HistoryService extends ServerCalls {
  async getHistory(kbGuid: string, docGuid: string, objType: string, objGuid: string): Promise<HistoryEntity> {
    const history = await this.http.request<Omit<HistoryEntity, "versionInfos"> & Partial<HistoryEntity>>({
      url: endpoints.ks.history,
      method: "GET",
      urlParams: { kbGuid, docGuid, objType, objGuid },
    });
    const withObject = (version: VersionEntity): VersionEntity => ({
      ...version,
      objGuid: history.objGuid,
      minorVersions: version.minorVersions?.map(withObject),
    });
    return { ...history, versionInfos: (history.versionInfos ?? []).map(withObject) };
  }

  async getVersionData(
    kbGuid: string,
    docGuid: string,
    wanted: VersionEntity,
    isCurrent = false,
  ): Promise<VersionData> {
    const { version, editorGuid, clientType, clientVersion } = isCurrent ? currentVersion(wanted) : wanted;
    const { noteData } = await this.http.request<{ noteData: VersionData }>({
      url: endpoints.ks.historyView,
      method: "GET",
      urlParams: { kbGuid, docGuid, version: version || "", editorGuid, clientType, clientVersion },
    });
    return noteData;
  }

  async revertVersion(kbGuid: string, docGuid: string, version: VersionEntity): Promise<void> {
    await this.http.request({
      url: endpoints.ks.historyRevert,
      method: "POST",
      urlParams: { kbGuid, docGuid },
      data: {
        objGuid: version.objGuid,
        objType: version.objType,
        revertClientType: version.clientType,
        revertClientVersion: version.clientVersion,
        revertEditorGuid: version.editorGuid,
        revertVersion: version.version,
      },
    });
  }
}
