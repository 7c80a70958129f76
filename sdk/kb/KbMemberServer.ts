import type { Plain } from "../core/BaseEntity.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { endpoints } from "../core/endpoints.ts";
import { KbMemberEntity } from "./KbMemberEntity.ts";

/** Somebody to add to a knowledge base, or whose role or alias is to change. */
export interface KbUser {
  userId: string;
  alias?: string;
}

/** The account server's calls for the members of a knowledge base. */
export class KbMemberServer extends BaseInjectClass {
  private readonly http = this.container.get("common.http");
  private readonly logger = this.container.get("common.logger");

  /** A malformed entry is left out, so that it doesn't cost the whole list. */
  async getKbMembers(bizGuid: string, kbGuid: string): Promise<KbMemberEntity[]> {
    const urlParams = { bizGuid, kbGuid };
    const entries = await this.http.request<Plain[]>({ url: endpoints.as.kbMembers, method: "GET", urlParams });
    return entries.flatMap((entry) => {
      const plain = { ...entry, bizGuid, kbGuid };
      try {
        return KbMemberEntity.fromRow(Object.assign(plain, KbMemberEntity.fromPlain(plain)));
      } catch (err) {
        this.logger.error(`failed to validate kb member: ${JSON.stringify(entry)}`, { err });
        return [];
      }
    });
  }

  getKbUsers(kbGuid: string): Promise<Plain[]> {
    return this.http.request({ url: endpoints.as.kbGetUser, method: "GET", urlParams: { kbGuid } });
  }

  addOrPutKbUser(kbGuid: string, userGroup: number, users: KbUser[]): Promise<unknown> {
    const data = { kbGuid, users: users.map(({ userId, alias }) => ({ userId, userGroup, alias })) };
    return this.http.request({ url: endpoints.as.kbAddOrPutUser, method: "POST", data, noLog: true });
  }

  deleteKbUser(kbGuid: string, userIds: string[]): Promise<unknown> {
    const data = { kbGuid, users: userIds.map((userId) => ({ userId, type: "id" })) };
    return this.http.request({ url: endpoints.as.KbDelUser, method: "POST", data, noLog: true });
  }
}
