import type { Plain } from "../core/BaseEntity.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import type { KbMemberEntity } from "./KbMemberEntity.ts";
import type { KbUser } from "./KbMemberServer.ts";

/** What pages do with the members of one knowledge base. */
export class KbMemberApi extends BaseInjectClass {
  private readonly members = this.container.get("kb.member.service");
  private readonly server = this.members.bizKbMemberServer;

  /** The stored members; the server's before the knowledge base's first sync. */
  async getKbMembers(): Promise<KbMemberEntity[]> {
    const { bizGuid, kbGuid, lastSync } = this.kb;
    if (!bizGuid) throw OrvSdkError.forbid("not biz kb");
    return this.members.getKbMembers(bizGuid, kbGuid, !lastSync);
  }

  /** The members with their roles, from the server. */
  getKbUsers(): Promise<Plain[]> {
    return this.server.getKbUsers(this.kbGuid);
  }

  addOrPutKbUser(role: number, users: KbUser[]): Promise<unknown> {
    return this.server.addOrPutKbUser(this.kbGuid, role, users);
  }

  deleteKbUser(userIds: string[]): Promise<unknown> {
    return this.server.deleteKbUser(this.kbGuid, userIds);
  }
}
