import type { Plain } from "../core/BaseEntity.ts";
import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { DeletedEntity, type DeletedType } from "./DeletedEntity.ts";

const UPLOAD_MS_PER_ENTRY = 150;

/** The knowledge server's calls about deletions and the trash. */
export class DeletedServer extends ServerCalls {
  async getDeleted(kbGuid: string, objType: DeletedType): Promise<DeletedEntity[]> {
    const urlParams = { kbGuid, objType };
    const list = await this.http.request<Plain[]>({ url: endpoints.ks.getTypedDeleted, method: "GET", urlParams });
    return list.map((entry) => DeletedEntity.fromPlain({ ...entry, kbGuid, type: objType }));
  }

  async getDeletedByVersion(kbGuid: string, version: number, count: number): Promise<DeletedEntity[]> {
    const urlParams = { kbGuid, version, count };
    const list = await this.http.request<Plain[]>({ url: endpoints.ks.getDeleted, method: "GET", urlParams });
    return list.map((entry) => DeletedEntity.fromPlain({ ...entry, kbGuid }));
  }

  async uploadDeleted(kbGuid: string, entries: DeletedEntity[]): Promise<void> {
    await this.http.request({
      url: endpoints.ks.uploadDeleted,
      method: "POST",
      urlParams: { kbGuid },
      data: entries.map((entry) => entry.toPlain()),
      timeout: entries.length * UPLOAD_MS_PER_ENTRY,
    });
  }

  async recoverDeleted(kbGuid: string, guids: string[]): Promise<void> {
    await this.http.request({ url: endpoints.ks.recoverDeleted, method: "POST", urlParams: { kbGuid }, data: guids });
  }

  async deleteDeleted(kbGuid: string, guids: string[]): Promise<void> {
    await this.http.request({ url: endpoints.ks.deleteDeleted, method: "DELETE", urlParams: { kbGuid }, data: guids });
  }

  async clearDeleted(kbGuid: string): Promise<void> {
    await this.http.request({ url: endpoints.ks.clearDeleted, method: "DELETE", urlParams: { kbGuid } });
  }
}
