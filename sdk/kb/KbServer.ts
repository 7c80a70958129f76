import type { Plain } from "../core/BaseEntity.ts";
import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { KbEntity } from "./KbEntity.ts";

/** The account server's calls for knowledge bases and invitations to them. */
export class KbServer extends ServerCalls {
  async getKb(kbGuid: string): Promise<KbEntity | undefined> {
    const kb = await this.http.request<Plain | null>({ url: endpoints.as.kb, method: "GET", urlParams: { kbGuid } });
    return kb?.["kbGuid"] ? KbEntity.fromPlain(kb) : undefined;
  }

  /** All but the personal one. */
  async getKbs(): Promise<KbEntity[]> {
    const kbs = await this.http.request({ url: endpoints.as.kbs, method: "GET" });
    return Array.isArray(kbs) ? KbEntity.fromPlainList(kbs) : [];
  }

  updateKb(info: Plain): Promise<unknown> {
    return this.http.request({ url: endpoints.as.kbUpdate, method: "PUT", data: info });
  }

  deleteKb(kbGuid: string): Promise<unknown> {
    return this.http.request({ url: endpoints.as.deleteKb, method: "DELETE", urlParams: { kbGuid } });
  }

  quitKb(kbGuid: string): Promise<unknown> {
    return this.http.request({ url: endpoints.as.quitKb, method: "PUT", data: { kbGuid } });
  }

  inviteKb(kbGuid: string, userRole: number, needAdminPermit: boolean | number): Promise<Plain> {
    return this.http.request({
      url: endpoints.as.kbInvite,
      method: "POST",
      data: { kbGuid, userRole, needAdminPermit },
    });
  }

  getKbInvite(kbGuid: string): Promise<Plain | null> {
    return this.http.request({ url: endpoints.as.getKbInvite, method: "GET", urlParams: { kbGuid } });
  }

  updateKbInvite(id: string | number, changes: Plain): Promise<unknown> {
    return this.http.request({ url: endpoints.as.updateKbInvite, method: "PUT", urlParams: { id }, data: changes });
  }
}
